import { FILM_PAGE } from '../studio/clipKey.ts';
import { readProjectFile } from '../studio/saves/projectFiles.ts';

/** The typefaces that the film brings along. */
export async function readFontFamilies(projectId: string): Promise<string[]> {
  const page = await readProjectFile(projectId, FILM_PAGE).catch(() => '');
  const faces = page.matchAll(/@font-face\s*\{[^}]*?font-family\s*:\s*(["']?)([^"';}]+)\1/gi);
  return [...new Set([...faces].map((face) => face[2]!.trim()))].sort((one, other) => one.localeCompare(other));
}
