import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readdir } from 'node:fs/promises';

/** One of these beside `index.html` makes a folder a project; the first that is there is its manifest. */
export const PROJECT_MARKER_FILES = ['vantora.json', 'meta.json', 'project.json'] as const;

/** Lies beside the films that ship with the app. */
export const FILMS_MANIFEST = 'films.json';

export function isCompositionFolder(names: readonly string[]): boolean {
  return names.includes(FILM_PAGE);
}

export function isVantoraProject(names: readonly string[]): boolean {
  return isCompositionFolder(names) && PROJECT_MARKER_FILES.some((marker) => names.includes(marker));
}

/** Empty for what is no folder, or gone. */
export async function namesIn(folder: string): Promise<string[]> {
  return unlessMissing(readdir(folder), []);
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
