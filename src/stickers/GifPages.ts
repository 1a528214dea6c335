import { createStore } from "zustand";
import { api } from "../foundation/endpoints";
import { language } from "../foundation/i18n";
import type { GifsResponse } from "../model/media";
import { useGifsStore } from "./gifs";

interface GifPagesState {
  /** All that was loaded for the search, with the `next` of its last page. */
  page: GifsResponse | null;
  isLoading: boolean;
  hasFailed: boolean;
}

const PAUSE_IN_TYPING_MS = 400;

/** The GIFs of a search, page by page. What is shown stays until the answer to a new search takes its place. */
export class GifPages {
  readonly state = createStore<GifPagesState>(() => ({
    page: useGifsStore.getState().trending,
    isLoading: false,
    hasFailed: false,
  }));
  private query = "";
  /** False while the page is still that of the search before. */
  private isOfQuery = true;
  /** Only the answer to the last request counts. */
  private request = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  search(typed: string) {
    const query = typed.trim();
    if (query === this.query && this.state.getState().page) return;
    this.stop();
    this.query = query;
    const { trending } = useGifsStore.getState();
    this.isOfQuery = query === "" && trending !== null;
    if (this.isOfQuery) this.state.setState({ page: trending, isLoading: false, hasFailed: false });
    else {
      this.state.setState({ isLoading: false, hasFailed: false });
      this.timer = setTimeout(() => void this.load(0), query ? PAUSE_IN_TYPING_MS : 0);
    }
  }

  /** When the end comes into sight. */
  async loadMore() {
    const { page, isLoading, hasFailed } = this.state.getState();
    if (this.isOfQuery && page?.next && !isLoading && !hasFailed) await this.load(page.next);
  }

  async retry() {
    await this.load((this.isOfQuery && this.state.getState().page?.next) || 0);
  }

  /** When nobody looks any more. */
  stop() {
    clearTimeout(this.timer);
    this.request++;
  }

  private async load(offset: number) {
    const request = ++this.request;
    this.state.setState({ isLoading: true, hasFailed: false });
    const answer = await api.gifs.list({ q: this.query, offset, lang: language() }).catch(() => null);
    if (request !== this.request) return;
    if (!answer) {
      this.state.setState({ isLoading: false, hasFailed: true });
      return;
    }
    const shown = offset > 0 ? (this.state.getState().page?.gifs ?? []) : [];
    this.isOfQuery = true;
    this.state.setState({ page: { ...answer, gifs: [...shown, ...answer.gifs] }, isLoading: false });
  }
}
