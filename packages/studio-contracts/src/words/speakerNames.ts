import type { ProjectPath, Seconds } from '../units.ts';

/** By recording, then by the transcript's speaker label. */
export interface SpeakerNames {
  names: Record<ProjectPath, Record<string, string>>;
  /** Labels that are one person with another label. */
  into: Record<ProjectPath, Record<string, string>>;
}

/** A name that a speaker has given themselves, as an agent has heard it. The person is asked. */
export interface SpeakerHint {
  name: string;
  /** The words that tell it, and when they are said in the recording. */
  heard: string;
  at: Seconds;
}
