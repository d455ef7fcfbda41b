import type { Seconds } from '../units.ts';
import type { FlagName, FlagValues } from './flags.ts';

/** A small page of the maker's about something that the app can do. */
export interface LaunchBanner {
  /** What it is about, and its name in counts. It shows where that is on. */
  featureFlag: FlagName;
  /** A stranger's: it is shown in a sealed frame alone. */
  html: string;
  /** For who cannot see it. */
  label: string;
  /** What a press on it begins. */
  prefill?: BannerPrefill;
  /** Where it stands, if not on Home's first page. */
  tab?: string;
}

export interface BannerPrefill {
  /** Id of a tool. */
  ability: string;
  duration?: Seconds;
  /** The banner's own words. */
  text?: string;
  /** It needs a picture of a person. */
  photo?: boolean;
}

export interface ReferenceExample {
  id: string;
  name: string;
  /** "series", or that of a single video. */
  kind?: string;
  template?: unknown;
  views?: unknown;
  [field: string]: unknown;
}

/** What pages hear of flags. */
export interface FlagAnswer {
  flags: FlagValues;
  launchBanners: LaunchBanner[];
  /** The hosts from which banners may show pictures. */
  bannerHosts: string[];
  referenceExamples: ReferenceExample[];
  /** Arm by experiment. */
  experiments: Record<string, string | null>;
}
