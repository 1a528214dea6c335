/*
 * Puts the composer's screen together: header, swipeable pages, strip of drafts, status, caption
 * row, and over them the editor that is open. All state lives in useComposer, and the parts get it
 * handed down. An open editor makes everything beneath it inert; its result goes back to the
 * composer under the key of the draft it was opened for.
 */
import { StyleSheet, Text, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { SendGuardSheet } from "../../chat/security/SendGuardSheet";
import { t } from "../../foundation/i18n";
import { STANDARD_IMAGE_EDGE } from "../../media-pipeline/prepareImage";
import { useFocusReturn } from "../../platform/focusReturn";
import { InertView } from "../../platform/InertView";
import { KeyboardSpacer } from "../../ui/keyboard";
import { useAreScreensHidden } from "../../ui/layers";
import { useBottomSpace } from "../../ui/layout";
import { Spinner } from "../../ui/Spinner";
import { SwipePages } from "../../ui/SwipePages";
import { Fonts, Spacing } from "../../ui/theme";
import { useBack } from "../../ui/useBack";
import type { ComposeSession } from "../composeSession";
import { CropEditor } from "../crop/CropEditor";
import { DrawEditor } from "../draw/DrawEditor";
import { OnBlack } from "../EditorFrame";
import { TrimEditor } from "../trim/TrimEditor";
import { CaptionRow } from "./CaptionRow";
import { ComposeHeader } from "./ComposeHeader";
import { OnceChip, PhotoPage, VideoPage } from "./ComposePages";
import { DraftStrip } from "./DraftStrip";
import type { ComposeDraft } from "./drafts";
import { type ComposerState, useComposer } from "./useComposer";

interface ComposerProps {
  session: ComposeSession;
  /** Nobody may see it for now. */
  isCovered: boolean;
  onLeave: () => void;
}

export function Composer({ session, isCovered, onLeave }: ComposerProps) {
  const composer = useComposer(session, onLeave);
  const { drafts, coming, place, editor, turnTo } = composer;
  // The composer's own status goes first; the text about items still being prepared shows only
  // when there is none.
  const status = composer.status ?? comingText(drafts.length, coming);
  const { top } = useSafeAreaInsets();
  const bottom = useBottomSpace();
  // An open editor also makes the page in sight inactive, so a video gives up its player while it
  // is being trimmed, for example.
  const isEditing = editor !== null;
  // Without its player, a video is silent.
  const isHidden = useAreScreensHidden() || isCovered;
  // Back closes the composer only while it is on top: not under an editor, and not while it is
  // covered.
  useBack(composer.close, !isEditing && !isCovered);
  useFocusReturn(!isEditing);
  // Drafts still on their way keep the screen up even if none is ready yet. This return has to
  // stay below the hooks, which React needs in the same order on every render.
  if (drafts.length + coming === 0) return null;

  return (
    <>
      <InertView isInert={isEditing} style={[styles.fill, { paddingTop: top + Spacing.two }]}>
        <ComposeHeader composer={composer} conversationId={session.conversationId} />
        <SwipePages
          keys={drafts.map(({ key }) => key)}
          current={place}
          onTurn={turnTo}
          renderPage={(page) => (
            <Page
              draft={drafts[page]}
              label={draftLabel(drafts, page)}
              isActive={page === place && !isEditing && !isHidden}
            />
          )}
        />
        <View style={[styles.foot, { paddingBottom: bottom }]}>
          {drafts.length > 1 && (
            <DraftStrip drafts={drafts} place={place} labelOf={draftLabel} onTurn={turnTo} />
          )}
          {status !== null && (
            <View style={styles.status}>
              <Spinner aria-hidden color={OnBlack.ink} />
              <Text accessibilityLiveRegion="polite" style={styles.statusText}>
                {status}
              </Text>
            </View>
          )}
          <CaptionRow composer={composer} />
        </View>
        <KeyboardSpacer />
      </InertView>
      <Editor composer={composer} />
      <SendGuardSheet held={composer.heldSend} />
    </>
  );
}

/**
 * Names the item being worked on, not those finished: with 2 ready and 3 coming it says 3 of 5. A
 * single item gets no numbers, and null means that nothing is awaited.
 */
function comingText(ready: number, coming: number): string | null {
  if (coming === 0) return null;
  const total = ready + coming;
  return total > 1 ? t("Preparing {done} of {total}…", { done: ready + 1, total }) : t("Preparing…");
}

function Page({ draft, label, isActive }: { draft: ComposeDraft; label: string; isActive: boolean }) {
  return (
    <>
      {draft.kind === "image" ? (
        <PhotoPage draft={draft} label={label} />
      ) : (
        <VideoPage draft={draft} label={label} active={isActive} />
      )}
      {draft.viewOnce && <OnceChip />}
    </>
  );
}

/**
 * Looks the draft up by key and not by place, as places shift when a draft is removed. If the
 * draft is gone, no editor is shown.
 */
function Editor({ composer }: { composer: ComposerState }) {
  const { drafts, editor, closeEditor, finishCrop, finishWith } = composer;
  const draft = drafts.find(({ key }) => key === editor?.key);
  if (!editor || !draft) return null;
  const { key } = draft;
  // Drawing is decided first, as it depends on the editor's kind and brings its own photo. The
  // result replaces the draft's file as a JPEG.
  if (editor.kind === "draw") {
    return (
      <DrawEditor
        photo={editor.photo}
        maxEdge={STANDARD_IMAGE_EDGE}
        onCancel={closeEditor}
        onDone={(drawn) => finishWith(key, { kind: "image", mime: "image/jpeg", ...drawn })}
      />
    );
  }
  if (draft.kind === "image") {
    // Cropping starts from the picked photo together with the edit so far, not from the rendered
    // picture, so an earlier crop can be widened again.
    const { rotation, crop } = draft.edit;
    return (
      <CropEditor
        photo={draft.picked}
        rotation={rotation}
        initial={crop}
        onCancel={closeEditor}
        onDone={(next) => finishCrop(key, next)}
      />
    );
  }
  // Only videos get here, since photos have returned above.
  return <TrimEditor video={draft.picked} onCancel={closeEditor} onDone={(part) => finishWith(key, part)} />;
}

/**
 * The place must be that of an existing draft. Photos and videos are counted together: a video
 * after one photo is "Video 2 of 2".
 */
function draftLabel(drafts: readonly ComposeDraft[], place: number): string {
  const position = { index: place + 1, count: drafts.length };
  return drafts[place].kind === "video"
    ? t("Video {index} of {count}", position)
    : t("Photo {index} of {count}", position);
}

const styles = StyleSheet.create({
  fill: { flex: 1, gap: Spacing.two },
  foot: { gap: Spacing.two },
  status: { alignItems: "center", flexDirection: "row", gap: Spacing.two, justifyContent: "center" },
  statusText: { color: OnBlack.ink, fontFamily: Fonts.medium, fontSize: 14 },
});
