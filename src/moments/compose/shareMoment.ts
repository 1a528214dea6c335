import type { MomentContent } from "../../crypto/momentContent";
import { keepOwnMoment, planMoment, sealNewMoment, shareMomentKey } from "../../crypto/sealedMoments";
import { e2eeSession } from "../../crypto/session";
import type { AppDatabase } from "../../db/handle";
import { accountInUse } from "../../foundation/accountInUse";
import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { ourAnswer } from "../../foundation/ourAnswer";
import type { PickedMedia } from "../../media-pipeline/pickedMedia";
import { SEALED_MIME } from "../../media-pipeline/sealedFile";
import { keepOpened, sealFile } from "../../media-pipeline/sealedMedia";
import { releaseStaged } from "../../media-pipeline/staging";
import { uploadFile } from "../../media-pipeline/transfer";
import { uuidv7 } from "../../model/ids";
import { LIMITS } from "../../model/limits";
import type { CreateMomentRequest, MomentAudience, MomentBackground, MomentView } from "../../model/moments";
import { applyMoment } from "../../sync/incoming/applyMoments";
import { endDoubt, letGo, noteDoubt, takeBack, takeBackDoubtful } from "./doubtfulMoments";

type Photo = Pick<PickedMedia, "uri" | "mime" | "width" | "height">;

export type MomentInput = { audience: MomentAudience } & (
  | { kind: "photo"; photo: Photo; caption: string | null }
  | { kind: "text"; text: string; background: MomentBackground }
);

export type AudiencePlan = Awaited<ReturnType<typeof planMoment>>;

interface ShareOptions {
  /** The person was told that nobody else can read it, or not that somebody could. */
  isPromisedSealed: boolean;
  onProgress?: (fraction: number) => void;
}

/** Somebody in the audience can't open sealed moments any more, which the person must see before deciding. */
export class NotSealableError extends Error {
  constructor(readonly plan: AudiencePlan) {
    super("The audience can no longer open sealed moments");
  }
}

interface Post {
  /** What it was made from, and for whom. Null once it was refused: then the next try begins anew. */
  subject: string | null;
  body: CreateMomentRequest & { id: string };
  /** Writes what only this device knows of it, once its row is there. */
  keep: (tx: AppDatabase, view: MomentView) => void;
  /** What follows once that is written. */
  finish: () => void;
}

const TRY_AGAIN_MS = 1500;

/**
 * Posts the moments of one composer. What got no answer may have been posted all the same, so the same moment goes
 * out under the same id again, and another one only after the first was taken back.
 */
export class MomentSharing {
  private unanswered: Post | null = null;

  constructor(private readonly db: AppDatabase) {}

  async shareMoment(
    input: MomentInput,
    options: ShareOptions,
  ): Promise<{ moment: MomentView; sealed: boolean }> {
    const account = accountInUse();
    const subject = await subjectOf(input);
    if (this.unanswered && !isSame(this.unanswered, subject, options)) {
      await takeBack(this.db, this.unanswered.body.id);
      this.unanswered = null;
    }
    const post = this.unanswered ?? { subject, ...(await this.prepare(input, options)) };
    const moment = await this.create(post);
    if (account.isCurrent()) {
      // Where that fails, the moment is as good as unanswered: without its key here, nobody could delete it.
      this.db.transaction((tx) => {
        applyMoment(tx, moment);
        post.keep(tx, moment);
        endDoubt(tx, moment.id);
      });
      post.finish();
    }
    this.unanswered = null;
    return { moment, sealed: post.body.sealed !== undefined };
  }

  /** The person leaves, and was told that it could not be shared. */
  async giveUp() {
    if (!this.unanswered) return;
    letGo(this.unanswered.body.id);
    this.unanswered = null;
    await takeBackDoubtful(this.db);
  }

  private async create(post: Post): Promise<MomentView> {
    const send = async () => {
      const isFirst = this.unanswered !== post;
      this.unanswered = post;
      noteDoubt(this.db, post.body.id);
      try {
        return ourAnswer(await api.moments.create(post.body), "createdAt");
      } catch (error) {
        if (isRefusal(error)) {
          post.subject = null;
          // An earlier try may have got through.
          if (isFirst) {
            this.unanswered = null;
            endDoubt(this.db, post.body.id);
          }
        }
        throw error;
      }
    };
    return send().catch(async (error) => {
      if (isRefusal(error)) throw error;
      await new Promise((resolve) => setTimeout(resolve, TRY_AGAIN_MS));
      return send();
    });
  }

  private async prepare(
    input: MomentInput,
    { isPromisedSealed, onProgress }: ShareOptions,
  ): Promise<Omit<Post, "subject">> {
    // Asked anew: people may have signed in with an old app since the composer opened.
    const plan = await planMoment(this.db, input.audience);
    const session = e2eeSession();
    if (!plan.sealed || !session) {
      if (isPromisedSealed) throw new NotSealableError(plan);
      const body = { id: uuidv7(), ...(await clearBody(input, onProgress)) };
      return { body, keep() {}, finish() {} };
    }

    const file = input.kind === "photo" ? await sealPhoto(input.photo, onProgress) : null;
    const content = contentOf(input, file);
    const sealed = sealNewMoment(session, plan, content);
    const { id, item, keys } = sealed;
    const { kind, audience } = input;
    const firstKeys = keys.slice(0, LIMITS.MAX_KEY_SHARES);
    return {
      body: { id, kind, audience, ...(file && { blobId: file.blobId }), sealed: { item, keys: firstKeys } },
      keep: (tx, view) => keepOwnMoment(tx, view, sealed, content),
      finish: () => {
        if (file && input.kind === "photo") keepOpened(file.blobId, input.photo.mime, input.photo.uri);
        // Whoever is still without one asks for it.
        if (keys.length > firstKeys.length) shareMomentKey(this.db, id).catch(() => {});
      },
    };
  }
}

/** Who was on the list of close friends when a moment came sees it, so another list needs another moment. */
async function subjectOf(input: MomentInput): Promise<string> {
  if (input.audience === "everyone") return JSON.stringify(input);
  const { userIds } = ourAnswer(await api.moments.closeFriends(), "userIds");
  return JSON.stringify([input, [...userIds].sort()]);
}

function isSame(post: Post, subject: string, { isPromisedSealed }: ShareOptions): boolean {
  const keepsPromise = post.body.sealed !== undefined || !isPromisedSealed;
  return post.subject === subject && keepsPromise;
}

/** Then this try posted nothing. Without an answer, nobody knows. */
function isRefusal(error: unknown): boolean {
  return error instanceof ApiError && error.status >= 400 && error.status < 500;
}

async function clearBody(
  input: MomentInput,
  onProgress: ShareOptions["onProgress"],
): Promise<CreateMomentRequest> {
  const { audience } = input;
  if (input.kind === "text") {
    const { kind, text, background } = input;
    return { kind, text, background, audience };
  }
  const { uri, mime, width, height } = input.photo;
  const { id: blobId } = await uploadFile({ uri, mime, purpose: "moment", width, height }, onProgress);
  return { kind: "photo", blobId, audience, ...(input.caption && { caption: input.caption }) };
}

async function sealPhoto({ uri, mime }: Photo, onProgress: ShareOptions["onProgress"]) {
  const sealed = await sealFile(uri, `moment-${Date.now()}`);
  try {
    const upload = { uri: sealed.uri, mime: SEALED_MIME, purpose: "attachment" } as const;
    const { id: blobId } = await uploadFile(upload, onProgress);
    return { blobId, key: sealed.key, nonce: sealed.nonce, mime };
  } finally {
    releaseStaged(sealed.uri);
  }
}

function contentOf(
  input: MomentInput,
  file: { key: string; nonce: string; mime: string } | null,
): MomentContent {
  const nothing = { caption: null, text: null, background: null, width: null, height: null, file: null };
  if (input.kind === "text") {
    return { ...nothing, kind: "text", text: input.text, background: input.background };
  }
  const { width, height } = input.photo;
  const { key, nonce, mime } = file!;
  return {
    ...{ ...nothing, kind: "photo", caption: input.caption },
    ...{ width: width || null, height: height || null, file: { key, nonce, mime } },
  };
}
