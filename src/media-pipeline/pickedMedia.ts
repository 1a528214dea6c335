/** A photo or video that the person chose or took, ready to be edited and sent. */
export interface PickedMedia {
  kind: "image" | "video";
  /** For a photo a new JPEG, for what moves the file as it was picked. */
  uri: string;
  mime: string;
  width: number | null;
  height: number | null;
  /** With the camera just now: it is in no gallery. */
  isTaken?: boolean;
  /** A GIF, for example. It goes as it is: whatever is made of it stands still. */
  isMoving?: boolean;
  /** Of a video. */
  durationMs?: number | null;
  thumbUri?: string | null;
  thumbWidth?: number | null;
  thumbHeight?: number | null;
  /** The photo as it was picked, when that is larger: for sending in HD. */
  original?: { uri: string; width: number; height: number };
}

export interface MediaToSend extends PickedMedia {
  viewOnce?: boolean;
  /** A round video message. */
  round?: boolean;
}
