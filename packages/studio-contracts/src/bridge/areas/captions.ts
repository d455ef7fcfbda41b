import type { Folder, ProjectPath } from '../../units.ts';
import { call } from '../entry.ts';

export interface CaptionLook {
  id: string;
  title: string;
  /** In words. */
  looks: string;
  tags: string[];
  facets: Record<string, unknown>;
  /** Colours as CSS writes them, the name of a font, and the characters that it has, where they are known. */
  own: { text: string; highlight: string; font: string; characters?: string };
  /** The words "a light on", as they look, on nothing; an address for pictures. */
  picture: string | null;
}

/** What captions take from a website. */
export interface WebsiteLook {
  domain: string;
  /** A font that films can have. */
  family: string;
  /** Reads over the dark ground of the captions. */
  accent: string;
  colors: string[];
  /** The page's own. */
  fonts: string[];
  /** What had to be adapted; may be empty. */
  note: string;
}

/** `answer` is a sentence for the person. Without an entry nothing has changed. */
export type CaptionsApplied =
  | { applied: { title: string; layers: number; lines: number }; historyEntryId: string | null }
  | { answer: string };

/** Texts that differ from those that were asked about. Nothing is written yet: they go through one guarded write. */
export interface CaptionsFollowed {
  html: string;
  files: Record<ProjectPath, string>;
  /** Sentences for the person. */
  told: string[];
}

export const captionsBridge = {
  'captions:library': call<() => { entries: CaptionLook[]; offline: boolean }>({ tab: true }),
  /** All recordings in one step of the history. */
  'captions:apply': call<(project: Folder, style: string, recordings: ProjectPath[]) => CaptionsApplied>({ tab: true }),
  /** The film's captions after an edit of its clips: `html` is its page then, `files` are scenes that the edit changes. */
  'captions:follow': call<(project: Folder, html: string, files: Record<ProjectPath, string>) => CaptionsFollowed>({
    tab: true,
  }),
  'captions:layer': call<(project: Folder, composition: ProjectPath) => { style: string; src: ProjectPath } | null>({
    tab: true,
  }),
  /** The look joins the library under its `id`. */
  'captions:readWebsite': call<(address: string) => WebsiteLook & { id: string }>({ tab: true }),
};
