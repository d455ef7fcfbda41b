import type { Seconds, Span } from '../units.ts';

/** Somebody who is heard in a recording. Times are seconds of it. */
export interface HeardSpeaker {
  speaker: string;
  /** By these the words name them: one person may have been heard as several voices. */
  labels: string[];
  /** How long they talk. */
  seconds: Seconds;
  /** A stretch in which they speak, and their words there. */
  clip: Span;
  says: string;
}
