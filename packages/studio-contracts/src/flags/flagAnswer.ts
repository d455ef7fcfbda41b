import type { FlagValues } from './flags.ts';

export interface LaunchBanner {
  id: string;
  title: string;
  [field: string]: unknown;
}

export interface ReferenceExample {
  id: string;
  [field: string]: unknown;
}

/** What pages hear of flags. */
export interface FlagAnswer {
  flags: FlagValues;
  launchBanners: LaunchBanner[];
  referenceExamples: ReferenceExample[];
  /** Arm by experiment. */
  experiments: Record<string, string | null>;
}
