import { createStore } from "zustand";
import { inOrder } from "../../foundation/inOrder";
import {
  type CropRect,
  isEdited,
  NO_EDIT,
  type PhotoEdit,
  turnClockwise,
} from "../../media-pipeline/photoEdit";
import type { PickedMedia } from "../../media-pipeline/pickedMedia";
import { renderEdit, STANDARD_IMAGE_EDGE } from "../../media-pipeline/prepareImage";
import { dropTemp } from "../../media-pipeline/staging";
import type { MadePicture } from "../../platform/fileContracts";
import {
  type ComposeDraft,
  draftsFor,
  dropDraftFiles,
  type PhotoDraft,
  type Render,
  shownPhoto,
} from "./drafts";

/** Hands over one item after the other as it gets ready. */
export type Arrival = (onReady: (item: PickedMedia) => void) => Promise<void>;

/**
 * The drafts of one composer, and what the person does to them. It owns their files: each is deleted as soon as no
 * draft needs it.
 *
 * An edit counts at once, its picture comes later. A picture is kept only while its edit is still the newest of its
 * photo, whatever has happened meanwhile.
 */
export class DraftEdits {
  readonly store;
  /** How many picked photos and videos still get ready. */
  readonly coming = createStore<number>(() => 0);
  /** From the tap on, unless it fails. What is picked now would be dropped with them. */
  isSending = false;
  private isClosed = false;
  private taken = 0;
  /** One after the other: each decoded photo takes tens of megabytes. */
  private readonly inTurn = inOrder();

  constructor(private readonly render: Render = renderEdit) {
    this.store = createStore<readonly ComposeDraft[]>(() => []);
  }

  /** So many more were picked. */
  async take(count: number, arrive: Arrival) {
    let left = count;
    const settle = (number: number) => {
      left -= number;
      this.coming.setState(this.coming.getState() - number);
    };
    this.coming.setState(this.coming.getState() + count);
    try {
      await arrive((item) => {
        this.add(item);
        settle(1);
      });
    } finally {
      settle(left); // they can't be read
    }
  }

  /** Fails when there can be no such picture; the photo then looks as it did before. */
  turn(key: string): Promise<void> {
    return this.edit(key, turnClockwise);
  }

  /** `crop` is a part of the turned photo, or null for all of it. Fails like `turn`. */
  crop(key: string, crop: CropRect | null): Promise<void> {
    return this.edit(key, ({ rotation }) => ({ rotation, crop }));
  }

  /** The photo as it will be sent, as soon as it can be seen. Null when it is gone. */
  async finishedPhoto(key: string): Promise<MadePicture | null> {
    await this.inTurn(async () => {});
    const draft = this.photo(key);
    return draft ? shownPhoto(draft) : null;
  }

  toggleViewOnce(key: string) {
    this.update(key, (draft) => ({ ...draft, viewOnce: !draft.viewOnce }));
  }

  /** In place of what was picked: a photo that was drawn on, with its edits in it, or a part of a video. */
  replace(key: string, picked: PickedMedia) {
    const before = this.store.getState().find((draft) => draft.key === key);
    const [after] = draftsFor([picked]);
    if (!before) return dropDraftFiles([after]);
    this.update(key, ({ viewOnce }) => ({ ...after, key, viewOnce }));
    dropDraftFiles([before]);
  }

  remove(key: string) {
    const drafts = this.store.getState();
    this.store.setState(
      drafts.filter((draft) => draft.key !== key),
      true,
    );
    dropDraftFiles(drafts.filter((draft) => draft.key === key));
  }

  /** When the composer closes. What is still being made finds no draft then, and goes too. */
  removeAll() {
    this.isClosed = true;
    const drafts = this.store.getState();
    this.store.setState([], true);
    dropDraftFiles(drafts);
  }

  private add(item: PickedMedia) {
    const [draft] = draftsFor([item], this.taken++);
    if (this.isClosed) dropDraftFiles([draft]);
    else this.store.setState([...this.store.getState(), draft], true);
  }

  private async edit(key: string, change: (edit: PhotoEdit) => PhotoEdit) {
    const draft = this.photo(key);
    if (!draft) return;
    const edit = change(draft.edit);
    this.updatePhoto(key, { edit });
    if (!isEdited(edit)) return this.keep(key, null);

    const isNewest = () => this.photo(key)?.edit === edit;
    try {
      const photo = await this.inTurn(async () =>
        isNewest() ? this.render(draft.picked.uri, edit, STANDARD_IMAGE_EDGE) : null,
      );
      if (photo && isNewest()) this.keep(key, { edit, photo });
      else if (photo) dropTemp(photo.uri);
    } catch (error) {
      if (!isNewest()) return;
      // The one before may never have been drawn either.
      this.updatePhoto(key, { edit: this.photo(key)?.rendered?.edit ?? NO_EDIT });
      throw error;
    }
  }

  private keep(key: string, rendered: PhotoDraft["rendered"]) {
    const older = this.photo(key)?.rendered;
    this.updatePhoto(key, { rendered });
    if (older) dropTemp(older.photo.uri);
  }

  private photo(key: string): PhotoDraft | undefined {
    return this.store.getState().find((draft) => draft.kind === "image" && draft.key === key) as PhotoDraft;
  }

  private updatePhoto(key: string, changes: Partial<Pick<PhotoDraft, "edit" | "rendered">>) {
    this.update(key, (draft) => (draft.kind === "image" ? { ...draft, ...changes } : draft));
  }

  private update(key: string, change: (draft: ComposeDraft) => ComposeDraft) {
    this.store.setState(
      this.store.getState().map((draft) => (draft.key === key ? change(draft) : draft)),
      true,
    );
  }
}
