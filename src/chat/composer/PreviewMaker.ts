import { createStore } from "zustand";
import type { StagedImage } from "../../media-pipeline/previewImage";
import type { fetchLinkPreview } from "./linkPreview";

/** What goes along with a text about its first link. */
export interface ReadyPreview {
  url: string;
  title?: string;
  description?: string;
  siteName?: string;
  image: StagedImage | null;
}

interface Services {
  fetchPreview: typeof fetchLinkPreview;
  stageImage(address: string): Promise<StagedImage | null>;
  releaseImage(uri: string): void;
}

/** People type a link letter by letter. */
const PAUSE_MS = 600;
/** A message can't hold a longer one. */
const MAX_LINK_CHARS = 2048;

/** Follows the first link of the text being written. Its pictures lie staged until they are sent or given up. */
export class PreviewMaker {
  readonly ready = createStore<ReadyPreview | null>(() => null);
  /** Being prepared or shown. */
  private link: string | null = null;
  private dismissedLink: string | null = null;
  private work = new AbortController();
  private pause: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly services: Services) {}

  follow(link: string | null) {
    if (link === this.link) return;
    this.drop();
    if (link === null || link === this.dismissedLink || link.length > MAX_LINK_CHARS) return;
    this.link = link;
    this.work = new AbortController();
    const { signal } = this.work;
    this.pause = setTimeout(() => void this.prepare(link, signal), PAUSE_MS);
  }

  /** The same link gets no preview again in this message. */
  dismiss() {
    const { link } = this;
    this.drop();
    this.dismissedLink = link;
  }

  /** For the message that is sent now: its picture stays staged. */
  take(): ReadyPreview | null {
    const preview = this.ready.getState();
    this.ready.setState(null, true);
    this.forget();
    return preview;
  }

  /** The text went another way, or the composer closes. */
  forget() {
    this.drop();
    this.dismissedLink = null;
  }

  private drop() {
    clearTimeout(this.pause);
    this.work.abort();
    this.link = null;
    const image = this.ready.getState()?.image;
    if (image) this.services.releaseImage(image.uri);
    this.ready.setState(null, true);
  }

  private async prepare(link: string, signal: AbortSignal) {
    const { fetchPreview, stageImage, releaseImage } = this.services;
    const page = await fetchPreview(link, { signal });
    if (!page || signal.aborted) return;
    const { imageUrl, ...texts } = page;
    const image = imageUrl ? await stageImage(imageUrl) : null;
    if (!signal.aborted) this.ready.setState({ ...texts, url: link, image }, true);
    else if (image) releaseImage(image.uri);
  }
}
