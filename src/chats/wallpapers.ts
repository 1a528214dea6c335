import { NO_WALLPAPER, usePrefsStore, wallpaperIdFor } from "../foundation/prefs";
import { type Wallpaper, wallpaperFor } from "../ui/art";

/** What lies behind the messages of a chat; null for the plain background. */
export function useChatWallpaper(conversationId: string): Wallpaper | null {
  return wallpaperFor(usePrefsStore((prefs) => wallpaperIdFor(prefs, conversationId)));
}

interface WallpaperChoice {
  /** Null for none. */
  currentId: string | null;
  /** Other chats show the same one, and it changes for all of them. */
  isForAll: boolean;
  pick(id: string | null): void;
  setForAll(isForAll: boolean): void;
}

/** The choice for one chat, or for all of them when there is no `conversationId`. */
export function useWallpaperChoice(conversationId: string | null): WallpaperChoice {
  const { defaultWallpaper, set, setWallpaper } = usePrefsStore();
  const own = usePrefsStore(({ wallpapers }) => (conversationId ? wallpapers[conversationId] : undefined));
  const shown = usePrefsStore((prefs) => (conversationId ? wallpaperIdFor(prefs, conversationId) : null));

  if (conversationId === null) {
    return {
      currentId: defaultWallpaper,
      isForAll: true,
      pick: (id) => set({ defaultWallpaper: id }),
      setForAll() {},
    };
  }
  const isForAll = shown !== null && shown === defaultWallpaper && own === undefined;
  return {
    currentId: shown,
    isForAll,
    pick(id) {
      if (isForAll) set({ defaultWallpaper: id });
      else setWallpaper(conversationId, id ?? (defaultWallpaper === null ? null : NO_WALLPAPER));
    },
    setForAll(becomesForAll) {
      set({ defaultWallpaper: becomesForAll ? shown : null });
      setWallpaper(conversationId, becomesForAll ? null : shown);
    },
  };
}
