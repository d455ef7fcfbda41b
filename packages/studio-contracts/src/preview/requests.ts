import type { DomEditChange } from '../edits/domEditChange.ts';
import type { ActDraw, StageAct, StageNote } from '../stage/stageElement.ts';
import type { Points } from '../stage/stageMark.ts';
import type { Box, Point, ProjectPath, Seconds, Size } from '../units.ts';
import type { Handle } from './handle.ts';

export interface Place {
  handle: Handle;
  rect: Box;
  /** As the layout has it, before anything scales or turns it. */
  layout: Size;
  visible: boolean;
  clipPath?: string;
  /** Of a box that does not stand upright: its degrees, clockwise, and how large it is seen. */
  angle?: number;
  size?: Size;
}

export interface ElementDescription {
  handle: Handle;
  selector: string;
  tag: string;
  attributes: [name: string, value: string][];
  rect: Box;
  text: string;
  children: ({ handle: Handle } | { text: string })[];
  /** How many elements of each file match the selector before this one; null: not counted. */
  matchesBefore: { source: ProjectPath; count: number }[] | null;
  truncated: boolean;
}

export type GestureMode = 'path-offset' | 'box-size' | 'rotation' | 'crop' | 'caption';

export interface GestureChange {
  x?: number;
  y?: number;
  width?: number;
  height?: number;
  angle?: number;
  insets?: { top: number; right: number; bottom: number; left: number };
  scale?: number;
}

export interface GestureStart {
  token: string;
  elements: {
    layout: Record<string, unknown>;
    move: Record<string, unknown>;
    /** The animation script moves or turns the element. */
    gsap: boolean;
    gsapRotation: boolean;
  }[];
  snap: Box[];
  /** Why the hand cannot be followed, in a sentence; then nothing is held. */
  refusal?: string;
}

export interface LayerMotion {
  /** On the clock of the element's composition. */
  time: Seconds;
  tweens: LiveTween[];
  /** Its place, angle and size now, and all else that tweens change, by the script's names. Lengths are pixels. */
  values: Record<string, number>;
  /** As the layout has it. */
  size: Size;
  /** The animation library writes its `transform`, now or at some time. */
  ownsTransform: boolean;
}

/** What a gesture has left on one element. */
export interface GestureEnd {
  handle: Handle;
  changes: DomEditChange[];
  /** How far it was moved, in pixels of what it lies in, turned, in degrees, and grown, in pixels of its own. */
  by: Record<'x' | 'y' | 'angle' | 'width' | 'height', number>;
}

export interface SoftReload {
  script: string;
  time: Seconds;
  /** Inline properties that the old script has set for good, by selector. */
  sets: Record<string, string[]>;
  /** Every element's `style` as its file has it, by edit id. */
  authored: Record<string, string>;
  /** What stands in elements that hold no others with an edit id, by theirs. */
  inside: Record<string, string>;
  /** The file of a mounted scene, its script as it runs now, and what that is to read from the scene's data script. */
  scene?: { file: ProjectPath; was: string; data?: string };
}

/** Children that have come into an element and gone from it. A template is named by the element that lies in it. */
export interface ChildrenChange {
  /** Edit ids. */
  gone: string[];
  /** Each stands before the child with that edit id; null: behind all others. */
  come: { html: string; before: string | null }[];
}

/** What has become of a page. All of it is shown in one picture: half of a cut is none. */
export interface PageEdit {
  file: ProjectPath;
  elements: (Partial<ChildrenChange> & {
    vnaId: string;
    styles: [property: string, value: string | null][];
    attributes: [name: string, value: string | null][];
    html?: string;
  })[];
  /** Selectors of the page's own sheets, as they were and as they are. */
  selectors: [was: string, now: string][];
}

/** A tween that begins at another time or lasts longer than before. Seconds on its timeline's clock. */
export interface RetimedTween {
  selector: string;
  wasStart: Seconds;
  wasDuration: Seconds;
  start: Seconds;
  duration: Seconds;
}

/** A tween of one element, as it runs. */
export interface LiveTween {
  /** Seconds on the clock of the timeline that it stands on. */
  start: Seconds;
  duration: Seconds;
  /** When its last repetition is over. */
  end: Seconds;
  /** Null: a curve without a name. */
  ease: string | null;
  /** How much of its way is behind it now, in per cent of its keyframes; null before its start and after its end. */
  at: number | null;
  /** What it changes, with the values at its ends where they are known numbers. */
  properties: string[];
  from: Record<string, number>;
  to: Record<string, number>;
}

/**
 * What a page asks the sealed frame of a composition; null as an answer says that the frame could not. Boxes and
 * points are pixels of the composition's declared size. Answers are outside input: check them before use.
 */
export interface PreviewRequests {
  'assets-loading'(): boolean;
  presented(): true;
  'soft-reload'(change: SoftReload): { status: string };
  /** Moves and stretches tweens of the film's own timeline, without running its script again. */
  'retime-tweens'(tweens: RetimedTween[]): { applied: boolean };

  query(selector: string): { matches: { handle: Handle; source: ProjectPath }[]; truncated: boolean };
  describe(handles: Handle[]): ElementDescription[];
  /** Nearest first, one list for each handle. */
  ancestors(handles: Handle[]): Handle[][];
  /** The layers of the film, or of one element of it. */
  layers(within?: Handle): Handle[];
  /** Topmost first, one list for each point. */
  at(points: Points): Handle[][];
  probe(handles: Handle[], selection?: Handle): { elements: Place[]; children: Place[] };
  'computed-styles'(handle: Handle, properties: string[]): Record<string, string>;
  'z-family'(handle: Handle): { family: { handle: Handle; zIndex: number }[]; locked: boolean };
  scenes(): { id: string; label: string; start: Seconds; duration: Seconds }[];
  'live-values'(handle: Handle, properties: string[]): Record<string, number>;
  'layer-motion'(handle: Handle): LayerMotion;
  /** The matrix that takes the `x` and `y` of a script to where they put the element's middle in the film. */
  'path-frame'(handle: Handle): { a: number; b: number; c: number; d: number; e: number; f: number };

  /**
   * Before a change: what the stage shows. From then on a changed thing stays on the screen as it was, until it is acted or
   * let go. `gone`: edit ids that the next text has no more.
   */
  'act-note'(gone: string[]): true;
  /** What has been noted, for the film that takes this one's place; null when it is over. */
  'act-noted'(): StageNote | null;
  /** What has changed since, held as it was. `before`: what the film before this one has noted. */
  'act-begin'(before: StageNote | null): StageAct[];
  /** One for each act. */
  'act-draw'(draws: ActDraw[]): true;
  /** Everything is as its files say. */
  'act-end'(): true;

  /** Answers once it is shown. Not applied: the page must be loaded anew. */
  'edit-page'(edit: PageEdit): { applied: boolean };
  /** A null value removes. A later restyle of a property keeps the value from before the first one. */
  'edit-element'(edit: {
    handle: Handle;
    styles?: [property: string, value: string | null][];
    attributes?: [name: string, value: string | null][];
    html?: string;
  }): { applied: boolean; before: Record<string, unknown> };
  'gesture-begin'(handles: Handle[], mode: GestureMode): GestureStart;
  'gesture-move'(token: string, to: GestureChange): true;
  'gesture-end'(token: string, keep: boolean): GestureEnd[];
  /** `at`: where the person has pressed. */
  'text-begin'(handle: Handle, at?: Point): true;
  /** Words that were typed before the text could take them. */
  'text-ahead'(words: string): true;
  'text-format'(styles: Record<string, string>): true;
  'text-end'(keep: boolean): { html: string };
  reveal(handle: Handle): { token: string };
  release(token: string): true;
  /** Marks all that the selectors find for a moment. */
  flash(selectors: string[], milliseconds: number): true;

  'assign-audio-group'(change: {
    members: { handle: Handle; group: string | null }[];
    element: { id: string; label: string | null; present: boolean } | null;
  }): { previous: (string | null)[]; changed: boolean };
  /** Of the captions that are shown now. */
  'caption-words'(): { boxes: Box[] };
  levels(): { groups: Record<string, number>; master: number };
  capture(handle?: Handle): ImageBitmap;
  grade(handle: Handle, grade: Record<string, unknown> | null, effect?: string): true;
}

/** What the page takes of one answer at most; the frame says `truncated` when it had more. */
export const MOST_HANDLES = 256;
export const MOST_MATCHES_BEFORE = 64;
