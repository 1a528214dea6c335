import { type ComponentType, lazy, useState } from "react";

/**
 * React's `lazy`, and how to load it before it is needed. Then it is drawn at once: after a fallback, however short, React
 * would hold it back for 300 ms.
 */
export function lazyAhead<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  let loaded: ComponentType<Props> | undefined;
  const loadAhead = async () => {
    const module = await load();
    loaded = module.default;
    return module;
  };
  const Later = lazy(loadAhead);
  // biome-ignore lint/correctness/noComponentHookFactories: made once for each module, not while drawing
  function Part(props: Props) {
    const [Content] = useState<ComponentType<Props>>(() => loaded ?? Later);
    return <Content {...props} />;
  }
  return [Part, loadAhead] as const;
}
