import type { Epoch, Folder } from '../units.ts';
import type { RecordingSeconds } from './clocks.ts';
import type { EpisodeRecord, ShowNotes } from './episode.ts';
import type { CameraLabels, CameraRow, Seat } from './recordingSession.ts';

export type PodcastRunKind = 'cameras' | 'transcribe' | 'episode' | 'podcast-grade';

/** How far a long step is. */
export interface PodcastProgress {
  step: string;
  done: number;
  total: number;
  /** What is worked on just now. */
  label?: string;
  /** Share of the file that is done, from 0 to 1. */
  part?: number;
  /** The picture that a copy has reached. */
  frame?: string;
  /** By camera, a share from 0 to 1. */
  cameras?: Record<string, number>;
  working?: string;
  about?: { seconds: number; fps: number; syncMs?: number; ppm?: number };
  since?: Epoch;
}

export type BlendState =
  | { state: 'blending'; progress: PodcastProgress | null; entryId: string | null }
  | {
      state: 'done';
      entryId: string | null;
      blended: number;
      /** Cuts within one camera that stay hard. */
      hardSame: number;
      /** Of these, where somebody moves. */
      hardMoved?: number;
      joinNote?: string;
      /** Of what kind the first failure was, where blends could not be made. */
      failure?: string;
      /** It can be tried again as it is. */
      again?: true;
    };

export type NoiseState =
  | { state: 'cleaning'; progress: PodcastProgress | null; entryId: string | null }
  | { state: 'done'; windows: number; reused: number; entryId: string | null; noiseEntryId?: string }
  | { state: 'failed'; note: string; entryId: string | null }
  | { state: 'stopped'; entryId: string | null };

/** What a person must give before the work can go on. */
export type PodcastNeed = 'key' | 'new_key' | 'credits' | 'wallet' | 'vna_usage' | 'sign_in' | 'transcriber';

/** Why an act was refused, where a page does more than say the sentence. */
export type PodcastRefusalCode = 'has-cut' | 'stopped' | 'planning' | 'voices' | 'edited' | 'busy';

/** `error` is a sentence for the person. */
export interface PodcastRefused {
  ok: false;
  error: string;
  code?: PodcastRefusalCode;
}

export type PodcastAnswer<Result = unknown> = ({ ok: true } & Result) | PodcastRefused;

/** What is known of the project's recording and of the cut made from it. */
export type PodcastStatus = { workflow?: 'edit-footage' } & (
  | { state: 'none' }
  | { state: 'running'; run: PodcastRunKind; progress: PodcastProgress | null }
  | { state: 'failed'; folder: Folder; error: string }
  | { state: 'interrupted'; folder: Folder }
  | PodcastDone
);

export interface PodcastDone extends Pick<CameraLabels, 'people' | 'captionPick' | 'captionStyles' | 'captionColors'> {
  state: 'done';
  folder: Folder;
  rows: CameraRow[];
  mics: number;
  micNames: string[];
  /** Of one sound that all cameras share. */
  voices?: { count: number; seconds: number[]; seats?: (Seat | null)[]; offCamera?: string[] };
  /** The words of this recording are written out. */
  transcript?: true;
  /** Who is told by name in the recording, and when. */
  introductions?: { name: string; at: RecordingSeconds }[];
  transcribeError?: string;
  transcribeNeed?: PodcastNeed;
  reference?: string;
  /** The camera that shows everybody is made from the others' pictures. */
  madeWide?: true;
  /** What this version of the project is made for. */
  format?: string;
  /** The clip that this version is. */
  clip?: { id: string; title: string };
  /** The page with all cameras, one below the other. */
  lanes?: string;
  /** Length of the whole recording. */
  recording: RecordingSeconds;
  episode?: EpisodeRecord;
  notes?: ShowNotes;
  blend?: BlendState;
  noise?: NoiseState;
}
