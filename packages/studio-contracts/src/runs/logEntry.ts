import type { ProposedSelection } from '../media/pictureSelection.ts';
import type { Box, Epoch, ProjectPath, Seconds } from '../units.ts';

interface Call {
  id: string;
  endedAt?: Epoch;
  failed?: true;
  blocked?: string;
  declined?: true;
  output?: string;
  outputCut?: true;
  exitCode?: number;
}

/** Where an element lies on the timeline. `held`: it is no clip itself, and lies where the clip around it does. */
export interface ClipPlace {
  start: Seconds;
  duration: Seconds;
  track: number;
  held?: true;
}

/** Null: it was not there. */
type EditSide = ClipPlace | null;

/** Something that cost credits. */
export interface PaidItem {
  /** Of the order: asked for again, it is the same one. */
  id?: string;
  what?: string;
  how?: string;
  credits?: number;
  files?: ProjectPath[];
}

/** One entry of a run's log. Readers skip a `kind` they do not know. */
export type LogEntry = { at?: Epoch } & (
  | { kind: 'text' | 'thinking'; text: string }
  | (Call & { kind: 'step'; name: string; target: string; file?: ProjectPath; startedAt: Epoch })
  | (Call & { kind: 'command'; command: string; description?: string; startedAt: Epoch })
  | {
      kind: 'write';
      path: ProjectPath;
      times?: Epoch[];
      movedFrom?: ProjectPath;
      created?: true;
      /** Seen on disk only: no event of the agent told of it. */
      unheard?: true;
    }
  | {
      kind: 'edit';
      key: string;
      before: EditSide;
      after: EditSide;
      /** Time of the write that the edit was read from. */
      write?: Epoch;
      label?: string;
      range?: [start: Seconds, end: Seconds];
      frame?: { selector: string };
      section?: { key: string };
    }
  | { kind: 'stage'; row: StageRow; write?: Epoch }
  | { kind: 'accessLimited' | 'imageRemoved' | 'compacted' }
  | {
      kind: 'still';
      /** The key of the edits that it shows: that of their scene, else their own. */
      key: string;
      was: ProjectPath;
      after: ProjectPath;
      /** The part of the frame that both show, in its pixels. */
      rect: Box;
      /** For each edit, as shares of that part. */
      boxes: { was?: Box; after?: Box }[];
    }
  /** Its frames are "after-0.jpg" and on in `dir`. */
  | { kind: 'strip'; key: string; dir: ProjectPath; start: Seconds; fps: number; frames: number }
  | {
      kind: 'picture';
      verb: string;
      /** What was made. */
      asset: ProjectPath;
      /** In words, as "Cut out the gull". */
      label: string;
      /** Of which picture, what was chosen in it, and the element that shows it: the person can go on from there. */
      from?: ProjectPath;
      selection?: ProposedSelection;
      shownBy?: { vnaId: string; file: ProjectPath };
    }
  | {
      kind: 'zentrikKey';
      need: string;
      key?: string;
      stopped?: boolean;
      makes?: string;
      prompt?: string;
      model?: string;
    }
  | { kind: 'brandKit'; kitId: string; name: string; colors: string[] }
  | { kind: 'credits'; used: number; paid?: PaidItem[] }
);

export interface StageRow {
  key: string;
  id?: string;
  kind: string;
  label: string;
  from?: Seconds;
  to?: Seconds;
}
