import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { fileName, isPage } from './fileWords.ts';

export interface ChatFile {
  path: ProjectPath;
  label?: string | undefined;
  sizeBytes?: number | undefined;
  /** Tells one writing of the file from the next, so that none is shown from a cache. */
  version?: number | undefined;
}

export function typeOf(path: ProjectPath): 'image' | 'video' | 'audio' | 'page' | 'file' {
  const kind = kindOf(path);
  return kind === 'font' || kind === 'other' ? (isPage(path) ? 'page' : 'file') : kind;
}

export const labelOf = ({ label, path }: ChatFile): string => label || fileName(path);

/** A text that the viewer reads out; others are shown where they lie. */
export const textTypeOf = (path: ProjectPath): 'markdown' | 'json' | undefined =>
  /\.(?:md|markdown)$/i.test(path) ? 'markdown' : /\.json$/i.test(path) ? 'json' : undefined;

/** Any other text, which is shown as it is written. */
export const isCode = (path: ProjectPath): boolean => /\.(?:css|m?js|ts|txt|srt|vtt|csv|ya?ml|xml)$/i.test(path);

/** Whether the viewer has more to show of it than its name. */
export const canView = (path: ProjectPath): boolean =>
  kindOf(path) !== 'other' || isPage(path) || textTypeOf(path) !== undefined || isCode(path);
