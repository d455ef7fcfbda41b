/** Seconds of the film, unless the field names another clock. */
export type Seconds = number;

/** Milliseconds since 1970. */
export type Epoch = number;

/** An absolute folder on this computer. A project is known to the bridge by its folder. */
export type Folder = string;

/** A path relative to the project, with "/" between its parts, in Unicode form NFC. */
export type ProjectPath = string;

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Box extends Point, Size {}

/** A part of a screen or a picture, from its top left corner. */
export interface Bounds extends Size {
  left: number;
  top: number;
}

/** `end` is never before `start`. */
export interface Span {
  start: Seconds;
  end: Seconds;
}
