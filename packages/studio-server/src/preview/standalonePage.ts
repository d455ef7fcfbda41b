import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { builtInFaces } from '@vantora/core/build/builtInFonts.ts';
import { createDataUrlMaker, embedAssets } from '@vantora/core/compile/embedAssets.ts';
import { embedFonts, type EmbedFontsContext } from '@vantora/core/fonts/embedFonts.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { readShown } from '../files/shownFiles.ts';
import { compileFilm } from './buildPreview.ts';

export interface StandaloneParts {
  secondsOf: (project: Folder, path: string) => Promise<number>;
  /** Fonts that the page only names; those of this computer too, since the page leaves it. */
  fonts: EmbedFontsContext;
  /** Holds the timeline library's files. */
  libraryFolder: string;
}

const libraryBase = 'vantora-library:';

/** A film as one file that plays anywhere, without anything beside it. Null where the folder holds none. */
export async function buildStandalonePage(parts: StandaloneParts, project: Folder): Promise<string | null> {
  const { fonts, libraryFolder, secondsOf } = parts;
  const compiled = await compileFilm({ secondsOf, libraryBase }, project, { path: FILM_PAGE, capture: false });
  if (compiled === null) return null;
  const { html } = await embedFonts(compiled, { builtIn: builtInFaces, ...fonts });
  const page = new HtmlDocument(html);
  for (const script of page.querySelectorAll(`script[src^="${libraryBase}"]`)) {
    const file = script.getAttribute('src')!.slice(libraryBase.length + 1);
    const text = file.includes('..') ? null : await readFile(join(libraryFolder, file), 'utf8').catch(() => null);
    script.removeAttribute('src');
    script.textContent = (text ?? '').replaceAll('</script', '<\\/script');
  }
  const read = (path: string) => readShown(project, path).catch(() => null);
  return embedAssets(page.toString(), createDataUrlMaker(read, fonts.warn), fonts.warn);
}
