/** The words of a film as the Script shows them: read from transcripts, clips and what cuts have left in the film's files. */
import type { ProjectPath, Seconds, Span } from '../units.ts';
import type { SpeakerNames } from './speakerNames.ts';
import type { ScriptWord, TranscriptWord } from './transcript.ts';
import type { WordClip } from './wordSpans.ts';
import type { WordStretch } from './wordStretch.ts';

/** What is known of a recording's words. */
export interface SpokenTranscript {
  src: ProjectPath;
  engine: string;
  words: readonly TranscriptWord[];
  detectedLanguage?: string;
  /** It kept the sounds that people make while they think. */
  fillerPrompt?: unknown;
  unreadable?: 'damaged' | 'newer';
}

/** A clip as the Script needs it; the timeline's elements are some. */
export interface SpeakingClip extends Pick<Span, 'start'> {
  key: string;
  duration: Seconds;
  track: number;
  tag: string;
  label: string;
  /** As the clip's file writes it. */
  src?: string;
  sourceFile?: ProjectPath;
  playbackStart?: Seconds;
  playbackRate?: number;
  speed?: WordClip['speed'];
  hasAudio?: boolean;
  vnaId?: string;
  domId?: string;
}

/** Seconds of the recording. */
export interface CutStretch {
  from: Seconds;
  to: Seconds;
  by: 'agent' | 'person';
}

export interface FilmMarks {
  /** What word cuts took from the beginning and the end of a clip, by its key. */
  cuts: ReadonlyMap<string, readonly CutStretch[]>;
  /** Clips whose words are all cut, at the moment of the film at which they were. */
  gone: readonly (SpeakingClip & { cuts: readonly CutStretch[] })[];
  /** The keys of silenced clips. */
  muted: ReadonlySet<string>;
  /** The keys of clips that are silent because new words are spoken over them. */
  replaced: ReadonlySet<string>;
  /** Clips that speak new words, by their keys, with the family of what they are spoken over. */
  newWords: ReadonlyMap<string, string>;
  /** Clip key to "FILE#FAMILY", the `take` of a stretch, for clips that were cut. */
  families: ReadonlyMap<string, string>;
  /** By how much word cuts have made the film shorter. */
  seconds: Seconds;
  speakers: SpeakerNames;
}

/** One clip's words. */
export interface ScriptBlock extends Span {
  key: string;
  /** The clip's own key where it was never cut. */
  family: string;
  /** For new words: the family in whose text they stand. */
  within?: string;
  src: ProjectPath;
  /** From 1. */
  n: number;
  words: readonly ScriptWord[];
  /** It opens a paragraph. */
  para: boolean;
  engine: string;
  label: string;
  clip: SpeakingClip;
  language?: string;
  fillerPrompt?: unknown;
  unreadable?: 'damaged' | 'newer';
}

/** What the person has taught by keeping what was offered to be cut. */
export interface CutRules {
  /** Shorter ones stay. */
  pauseFloor: Seconds;
  /** Words and phrases that stay, as they are compared. */
  kept: readonly string[];
}

/** A cut that the person is likely to make next. `start` and `end` are seconds of the film. */
export interface PlannedCut extends Span {
  id: string;
  /** The key of the clip that it lies in. */
  clip: string;
  stretch: WordStretch;
  /** How long nobody speaks there; missing for words. */
  pause?: Seconds;
  why: string;
  /** An agent expects it. */
  agent?: true;
}

/** A line that was said more than once. */
export interface RetakeGroup {
  /** In the order spoken. */
  takes: readonly (readonly ScriptWord[])[];
  stretches: readonly WordStretch[];
  /** The words of the last take's line. */
  line: readonly ScriptWord[];
}
