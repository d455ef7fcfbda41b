import { hideTokens } from '@vantora/diagnostics/hideTokens.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { readdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';

/** What the film is written in, and how its media was made. */
const rootFiles = ['index.html', 'storyboard.md', 'boards/storyboard.md', '.media/manifest.jsonl'];
/** A drawing or a program in one line. */
const longestLine = 2000;
/** A model reads no more at once; what is left out of a film so large is named. */
const mostLetters = 400_000;
const assetFolder = /^(?:asset|audio|font|image|media|music|video)s?$/i;

export interface StyleListing {
  text: string;
  /** Lines of these files, as the model has read them. Nothing else of the project is evidence. */
  files: ReadonlyMap<ProjectPath, readonly string[]>;
}

const namesIn = (folder: string) => readdir(folder, { withFileTypes: true }).catch(() => []);

/** The finished film for a model: its pages and records whole, of its media the names. */
export async function listProjectForStyle(project: Folder): Promise<StyleListing> {
  const scenes = (await namesIn(join(project, 'compositions')))
    .flatMap(({ name }) => (name.endsWith('.html') ? [`compositions/${name}`] : []))
    .toSorted();
  const files = new Map<ProjectPath, readonly string[]>();
  const leftOut: ProjectPath[] = [];
  let letters = 0;
  for (const path of [...rootFiles, ...scenes]) {
    const text = await readInside(project, path).then(String, () => undefined);
    if (text === undefined) continue;
    const lines = hideTokens(withoutData(text)).split('\n').map(cutLine);
    const size = lines.reduce((sum, line) => sum + line.length, 0);
    if (letters + size > mostLetters) leftOut.push(path);
    else {
      files.set(path, lines);
      letters += size;
    }
  }
  const folders = (await namesIn(project)).filter((entry) => entry.isDirectory() && assetFolder.test(entry.name));
  const assets = await Promise.all(
    folders.map(async ({ name }) => {
      const entries = await readdir(join(project, name), { recursive: true, withFileTypes: true }).catch(() => []);
      const found = entries.filter((entry) => entry.isFile());
      return found.map((entry) => relative(project, join(entry.parentPath, entry.name)).split(sep).join('/'));
    }),
  );
  const blocks = [...files].map(([path, lines]) => `=== ${path} ===\n${lines.map(numbered).join('\n')}`);
  if (leftOut.length) blocks.push(`=== too long to be shown: ${leftOut.join(', ')} ===`);
  const text = [...blocks, '=== asset files (names only) ===', ...assets.flat().toSorted(), ''].join('\n');
  return { text, files };
}

/** As a claim cites it. */
export const numbered = (text: string, index: number): string => `${String(index + 1).padStart(5)}| ${text}`;

const cutLine = (line: string) => (line.length > longestLine ? `${line.slice(0, longestLine)}…` : line);

/** Pictures and fonts that are written into a page say nothing to a reader. */
const withoutData = (text: string) => text.replaceAll(/(;base64,)[\w+/=]{100,}/g, '$1…');
