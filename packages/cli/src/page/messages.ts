import type { Lane, LanePoint } from '@vantora/core/lanes/automation.ts';
import type { Rate } from '@vantora/core/lanes/rateLane.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';

/** Stands in the place of a video, and holds a canvas that is given the video's pictures. */
export const FOOTAGE_TAG = 'vna-footage';
/** Stands in the place of a sound, which is mixed without the browser. */
export const SOUND_TAG = 'vna-sound';
/** The address of the file, on both. */
export const SOURCE_ATTR = 'data-vna-source';
/** The canvas that holds and draws all that the page shows. */
export const CAPTURE_ID = 'vna-capture';
/** On what the canvas holds, while the page is hidden. */
export const HIDDEN_ATTR = 'data-vna-hidden';

/** A piece of a media file on the film's clock. Seconds. */
export interface Clip {
  /** As the page names it, resolved. */
  source: string;
  start: number;
  end: number;
  /** Second of the file that it begins with. */
  mediaStart: number;
  rate: Rate;
  loops: boolean;
  /** For a loop: the seconds of its file that it has behind it when it begins. It turns round to `mediaStart`. */
  looped?: number;
}

export interface FootageClip extends Clip {
  /** Position among the page's footage. */
  index: number;
  /** The size that its pictures are needed in, in the proportions of the file. */
  width: number;
  height: number;
  /** The part of them that is ever seen, where that is not all. In fractions of their sides; the size is then its. */
  crop?: { left: number; top: number; width: number; height: number };
}

/** How the footage's pictures reach the pages: small, unless they can be seen through. */
export interface FootagePixels {
  index: number;
  width: number;
  height: number;
  pixels: 'yuv420p' | 'rgba';
}

export const footageBytes = ({ width, height, pixels }: Omit<FootagePixels, 'index'>) =>
  width * height * (pixels === 'yuv420p' ? 1.5 : 4);

export interface Level {
  gain: number;
  lanes: Lane[];
  /** The JSON of its effects. */
  effects: string | null;
}

export interface SoundClip extends Clip, Level {
  fadeIn: number;
  fadeOut: number;
  /** What the film's own script makes of its volume, over the clip's time; null where it leaves it alone. */
  fader: LanePoint[] | null;
  group: (Level & { id: string }) | null;
}

export interface FilmFacts {
  seconds: number;
  footage: FootageClip[];
  sounds: SoundClip[];
  /** Pictures that did not load, and when they would be seen. */
  lostPictures: { address: string; start: number }[];
  lostFonts: string[];
  /** A script has made media of its own, which the mix knows nothing of. */
  addsSound: boolean;
  /** Nothing lies behind the film. */
  isOpen: boolean;
  /** This browser can draw a page into a canvas. */
  canDraw: boolean;
  /**
   * Any moment can be shown at once. Else something moves by itself, from one frame to the next: each page has to go
   * through the whole film, and the one that was asked is spent.
   */
  isFree: boolean;
}

/** What a page that draws frames and its worker hand each other. Buffers move back and forth and are used again. */
export interface FrameRequest {
  frame: number;
  /** Where the picture goes in the page's file. */
  slot: number;
  footage: FootagePicture[];
}

export interface FootagePicture {
  /** Position among the page's footage. */
  index: number;
  pixels: ArrayBuffer;
}

export interface FrameAnswer {
  frame: number;
  slot: number;
  /** Missing when the page looks as it did in its previous frame. */
  pixels?: ArrayBuffer;
  /** What a script of the film threw, when it was put to the frame's moment. */
  failure?: string;
  /** Used up. */
  footage: FootagePicture[];
}

/** What encoders of films take, and all that the browser knows, for the others. */
export type Pixels = 'yuv420p' | 'bgr0';

export const pictureBytes = ({ width, height }: { width: number; height: number }, pixels: Pixels) =>
  width * height * (pixels === 'yuv420p' ? 1.5 : 4);

export interface FramePageSetup {
  width: number;
  height: number;
  rate: FrameRate;
  /** Address of the worker's script, and of the socket on which it is asked for frames. */
  worker: string;
  socket: string;
  /** Name of the page's own file, which begins with it. */
  file: string;
  slots: number;
  /** See `FilmFacts`. */
  isFree: boolean;
  /** How the pixels are handed over; null: the page only shows its frames, and the renderer takes pictures of it. */
  pixels: Pixels | null;
  /** The file with the footage's pictures, and the size that each clip has there. */
  footage?: { file: string; clips: FootagePixels[] };
}

/** Bytes at the start of a private file, where its name stands. */
export const MARK_BYTES = 4096;

/** What the playing page asks for again and again, beside itself. */
export const PLAYED_FILM = 'film.json';

export interface PlayedFilm {
  name: string;
  /** Grows with every change. */
  version: number;
  width: number;
  height: number;
  /** What keeps the film from playing whole. */
  problems: string[];
}

/** What a film about a website is made from. */
export interface SiteFacts {
  title: string;
  description: string;
  /** The most used first. */
  fonts: { family: string; weights: number[] }[];
  /** As "#rrggbb", the most seen first. */
  colors: string[];
  headings: string[];
  buttons: string[];
  text: string;
  /** Logos and the page's own preview first, then by size. */
  pictures: string[];
  /** Logos that are drawn in the page, as SVG. */
  drawings: string[];
  height: number;
}
