/*
 * Lets a person draw on a photo and put text and emoji on it, and hands back one new picture. All
 * edits gather in `drawing`, which `DrawnPhoto` shows on the stage. The mode decides who gets the
 * finger: in pen mode an area above the photo takes it for strokes, in move mode the stickers do.
 * Done only sets `isBusy`; that mounts `DrawnPicture`, which renders the same drawing at its final
 * size and reports the result or an error.
 */
import { useRef, useState } from "react";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { containSize } from "../../media-pipeline/photoEdit";
import { DragArea } from "../../platform/DragArea";
import type { MadePicture } from "../../platform/fileContracts";
import { tell } from "../../ui/ask";
import { IconButton } from "../../ui/IconButton";
import { Spinner } from "../../ui/Spinner";
import { Spacing, useTheme } from "../../ui/theme";
import { EditorFrame, OnBlack, TextButton } from "../EditorFrame";
import { DrawnPhoto } from "./DrawnPhoto";
import { DrawnPicture } from "./DrawnPicture";
import { ColorRow, EmojiStrip, ToolRow } from "./DrawTools";
import { type Drawing, PEN_COLORS, PEN_SIZES, undoLast } from "./drawing";
import { TextEntry } from "./TextEntry";
import { usePen } from "./usePen";

interface DrawEditorProps {
  /** As it will be sent. */
  photo: MadePicture;
  /** Of the picture that comes out. */
  maxEdge: number;
  /**
   * Also called by Done when nothing was drawn, since the photo is then unchanged.
   */
  onCancel: () => void;
  onDone: (drawn: MadePicture) => void;
}

/** The finger draws, or it moves what is written. */
export type DrawMode = "pen" | "move";
/**
 * What is open besides the tools. It is separate from the mode, so a panel can be open in either
 * one.
 */
export type DrawPanel = "text" | "emoji" | null;

const MARGIN = 16;

export function DrawEditor({ photo, maxEdge, onCancel, onDone }: DrawEditorProps) {
  const theme = useTheme("dark");
  // Both lists are in the order in which things were added. Stickers are painted above all
  // strokes, whichever came first.
  const [drawing, setDrawing] = useState<Drawing>({ strokes: [], stickers: [] });
  const [color, setColor] = useState<string>(PEN_COLORS[2].color);
  // A place in `PEN_SIZES`, not a width.
  const [penSize, setPenSize] = useState(1);
  const [mode, setMode] = useState<DrawMode>("pen");
  const [panel, setPanel] = useState<DrawPanel>(null);
  // While true, `DrawnPicture` is mounted and the bar is disabled. Only a failure sets it back
  // here; after a success `onDone` has the picture.
  const [isBusy, setBusy] = useState(false);
  const window = useWindowDimensions();
  const [stage, setStage] = useState({ width: window.width, height: window.height * 0.6 });
  // Shared by strokes and stickers, so an id is unique across both lists and a higher one was made
  // later.
  const lastId = useRef(0);

  const shown = containSize(
    photo.width,
    photo.height,
    Math.max(1, stage.width - 2 * MARGIN),
    Math.max(1, stage.height - 2 * MARGIN),
  );
  // Adds a stroke to the latest drawing. Until then it is not part of `drawing` and is shown
  // through `pen.stroke`.
  const pen = usePen(photo, shown.width, (stroke) =>
    setDrawing(({ strokes, stickers }) => ({ strokes: [...strokes, stroke], stickers })),
  );
  const beginStroke = (x: number, y: number) => {
    // In pixels of the photo, which are the units in which `DrawnPhoto` draws its paths. A size of
    // 0.01 on 4000 by 3000 would give 40, seen as 4 points when the photo is shown 400 wide.
    // Taking the longer side makes the pen equally thick on upright and wide photos.
    const width = PEN_SIZES[penSize] * Math.max(photo.width, photo.height);
    pen.begin(x, y, { id: ++lastId.current, color, width });
  };
  const isEmpty = drawing.strokes.length + drawing.stickers.length === 0;

  // Puts a new sticker near the middle of the photo. An empty value only closes the panel and
  // leaves the mode as it was.
  const place = (kind: "text" | "emoji", value: string) => {
    setPanel(null);
    if (!value) return;
    // The place is a fraction of the photo, so it holds at every size. The colour is stored for
    // both kinds, but only text is shown in it.
    const sticker = { id: ++lastId.current, kind, value, color, x: 0.5, y: 0.45 };
    setDrawing(({ strokes, stickers }) => ({ strokes, stickers: [...stickers, sticker] }));
    // In pen mode the drawing area lies above the stickers, so the new one could not be dragged.
    setMode("move");
  };
  // The place arrives already limited by `StickerView`. Other stickers keep their objects, and
  // `strokes` stays the same array, which spares the memoised strokes in `DrawnPhoto` a render.
  const moveSticker = (id: number, x: number, y: number) =>
    setDrawing(({ strokes, stickers }) => ({
      strokes,
      stickers: stickers.map((sticker) => (sticker.id === id ? { ...sticker, x, y } : sticker)),
    }));

  // Picking a tool also closes an open panel, so that the photo is free to work on.
  const choose = (next: DrawMode) => {
    setMode(next);
    setPanel(null);
  };
  // Goes back one step at a time: an open panel closes first, and only the next call leaves the
  // editor.
  const goBack = () => {
    if (panel) setPanel(null);
    // What comes of the drawing takes the photo's place, so nobody may be gone by then.
    else if (!isBusy) onCancel();
  };

  return (
    <>
      {isBusy && (
        <DrawnPicture
          photo={photo}
          drawing={drawing}
          maxEdge={maxEdge}
          onMade={onDone}
          onFailed={(error) => {
            // Unmounts `DrawnPicture` but keeps the drawing, so pressing Done again starts a fresh
            // attempt.
            setBusy(false);
            void tell(t("Could not edit the photo"), errorMessage(error));
          }}
        />
      )}
      <EditorFrame
        label={t("Draw on the photo")}
        onBack={goBack}
        isWorkedOn={!isEmpty && !isBusy && panel === null}
        bar={
          <>
            <TextButton label={t("Cancel")} disabled={isBusy} onPress={onCancel} />
            <IconButton
              icon="arrow-undo"
              variant="plain"
              color={OnBlack.ink}
              haptic="selection"
              accessibilityLabel={t("Undo")}
              disabled={isEmpty || isBusy}
              onPress={() => setDrawing(undoLast)}
            />
            <TextButton
              label={t("Done")}
              color={theme.accent}
              disabled={isBusy}
              onPress={() => (isEmpty ? onCancel() : setBusy(true))}
            />
          </>
        }
      >
        <View style={styles.stage} onLayout={({ nativeEvent }) => setStage(nativeEvent.layout)}>
          <View style={shown}>
            {mode === "pen" && (
              <DragArea
                accessible
                role="img"
                aria-label={t("Photo to draw on")}
                accessibilityHint={t("Draw with one finger")}
                onStart={beginStroke}
                onMove={pen.goOn}
                onEnd={pen.end}
                style={[StyleSheet.absoluteFill, styles.above]}
              />
            )}
            <DrawnPhoto
              photo={photo}
              drawing={drawing}
              stroke={pen.stroke}
              width={shown.width}
              onMoveSticker={mode === "move" ? moveSticker : undefined}
            />
          </View>
          {isBusy && (
            <Spinner color={OnBlack.ink} size="large" style={[StyleSheet.absoluteFill, styles.above]} />
          )}
        </View>
        {panel === "emoji" && <EmojiStrip onChoose={(emoji) => place("emoji", emoji)} />}
        {/* Side by side where there is room, as on a phone that lies on its side. */}
        <View style={styles.tools}>
          <ColorRow color={color} onChoose={setColor} />
          <ToolRow
            mode={mode}
            panel={panel}
            color={color}
            penSize={penSize}
            onMode={choose}
            onPenSize={() => setPenSize((penSize + 1) % PEN_SIZES.length)}
            onPanel={setPanel}
          />
        </View>
        {panel === "text" && (
          <TextEntry
            color={color}
            onWritten={(text) => place("text", text)}
            onCancel={() => setPanel(null)}
          />
        )}
      </EditorFrame>
    </>
  );
}

/**
 * `above` is needed because the drawing area comes before the photo in the tree and would
 * otherwise lie below it.
 */
const styles = StyleSheet.create({
  stage: { alignItems: "center", flex: 1, justifyContent: "center", minHeight: 0, overflow: "hidden" },
  above: { zIndex: 1 },
  tools: { columnGap: Spacing.two, flexDirection: "row", flexWrap: "wrap", justifyContent: "center" },
});
