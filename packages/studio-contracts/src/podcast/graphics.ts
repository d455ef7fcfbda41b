import type { ProjectPath, Seconds } from '../units.ts';
import type { EpisodeSeconds } from './clocks.ts';
import type { GraphicKind, GraphicRegister } from './graphicKinds.data.ts';

/** Where a graphic's picture comes from; exactly one key is there. */
export interface GraphicSource {
  catalog?: { item: string; vars?: Record<string, unknown> };
  moment?: { id: string };
  custom?: { file: ProjectPath; moment?: string };
  /** The app's own template for the kind. */
  drawn?: Record<string, never>;
  picture?: { path?: ProjectPath; wanted?: string };
  /** Words behind the person: the video of the person alone, the stretch that it was cut from, and where in it that begins. */
  matte?: { file?: ProjectPath; of?: string; at?: Seconds; sent?: true };
}

export interface Graphic {
  id: string;
  kind: GraphicKind;
  /** The first and the last word that it belongs to. */
  from: string;
  to: string;
  text?: string;
  label?: string;
  items?: string[];
  figures?: { label: string; value: number }[];
  source: GraphicSource;
  status: 'proposed' | 'approved';
  /** Why it was not built, in a sentence. */
  failed?: string;
  /** Kept, so that it is not proposed again. */
  removed?: true;
  /** Its number on the storyboard. */
  frame?: number;
  why?: string;
}

export interface GraphicsList {
  stage: 'proposed' | 'built';
  /** None while only the footage says how fast graphics come and go. */
  register?: GraphicRegister;
  accent?: string;
  items: Graphic[];
  /** What else the list holds, such as kinds of graphics that a later version knows: it stays as it is. */
  others?: unknown[];
  /** The person has gone on: without graphics, or with them as they are. */
  settled?: 'skipped' | 'done';
  /** What they were drawn in last: a brand that cannot be read just now is still the brand. */
  look?: GraphicsLook & { fonts: { family: string; weight: number; file: ProjectPath }[] };
}

export interface GraphicsLook {
  panel: string;
  text: string;
  accent: string;
  display: string;
  body: string;
}

/** A graphic as pages and agents see it: `start` and `end` are null while its words are cut out. */
export interface PlacedGraphic extends Graphic {
  start: EpisodeSeconds | null;
  end: EpisodeSeconds | null;
  /** As pages call it. */
  title: string;
  /** Whose Moment it borrows. */
  credit?: string;
  /** A picture must be made or chosen before it can be built. */
  needsPicture?: true;
  note?: string;
}

export interface GraphicsView {
  stage: 'proposed' | 'built';
  /** A list was written: it may be empty. */
  saved: boolean;
  settled?: 'skipped' | 'done';
  register: GraphicRegister | null;
  palette: Pick<GraphicsLook, 'panel' | 'text' | 'accent'> | null;
  look: GraphicsLook | null;
  items: PlacedGraphic[];
  people: string[];
  duration: EpisodeSeconds;
  /** People who are still to be cut out of their pictures: which graphics, and how many seconds of video in all. */
  toCut?: { seconds: EpisodeSeconds; ids: string[] };
  note?: string;
}

/** What has become of a build. */
export interface GraphicsBuilt {
  built: string[];
  failed: { id: string; why: string }[];
  /** An agent has to make graphics of the Moments that were fetched. */
  run?: 'build';
  note?: string;
}

export interface GraphicsBuild {
  jobs: { id: string; kind: 'cutout' | 'moment'; state: 'waiting' | 'now' | 'done' | 'failed' }[];
  cutting?: { name: string; at: number; of: number };
  porting?: string;
}
