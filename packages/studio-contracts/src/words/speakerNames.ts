import type { ProjectPath } from '../units.ts';

/** By recording, then by the transcript's speaker label. */
export interface SpeakerNames {
  names: Record<ProjectPath, Record<string, string>>;
  /** Labels that are one person with another label. */
  into: Record<ProjectPath, Record<string, string>>;
}
