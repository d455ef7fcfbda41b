import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { PinStamps, SpokenWord } from '@vantora/core/words/wordPins.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessDamaged } from '@vantora/system/files/retryWhileBusy.ts';
import { join } from 'node:path';
import { z } from 'zod';
import { listFiles } from '../files/projectFiles.ts';
import { writeTogether } from '../files/writeTogether.ts';
import { readPage } from '../reading/readPage.ts';

const transcript = z.object({ words: z.array(z.object({ text: z.string(), start: z.number(), end: z.number() })) });

/** The words of a recording as they lie beside it, for anybody to read. */
async function readWords(project: Folder, recording: ProjectPath): Promise<SpokenWord[] | undefined> {
  try {
    const text = await readInside(project, `${recording.replace(/\.[^./]+$/, '')}.transcript.json`);
    return transcript.parse(JSON.parse(text.toString('utf8'))).words;
  } catch {
    return undefined;
  }
}

export interface RepinOptions {
  /** True leaves the page as it is. */
  keep: (path: ProjectPath, html: string) => Promise<boolean>;
  /** Makes a step of the write. */
  record: (paths: ProjectPath[], write: () => Promise<void>) => Promise<unknown>;
}

/** Brings what is pinned to spoken words back to them. Answers the pages that it wrote, and the pins that lost all words. */
export function createRepin() {
  const stamps = new Map<string, PinStamps>();

  return async function repin(project: Folder, { keep, record }: RepinOptions) {
    const done = { files: [] as ProjectPath[], removed: [] as string[] };
    const paths = (await listFiles(project)).map(({ path }) => path).filter((path) => /\.html?$/i.test(path));
    const pages = new Map<ProjectPath, string>();
    for (const path of paths.toSorted((a, b) => Number(b === FILM_PAGE) - Number(a === FILM_PAGE)))
      // Of a page that cannot be read just now nobody knows what it pins to: the next change tries again.
      pages.set(path, await unlessDamaged(readInside(project, path).then(String), ''));
    const hasPins = (html: string) => html.includes(WORD_ATTRIBUTES.pin);
    const plans: { path: ProjectPath; before: string; after: string; removed: string[] }[] = [];

    for (const [path, html] of pages) {
      const place = join(project, path);
      if (!hasPins(html) || !pages.has(FILM_PAGE)) {
        stamps.set(place, new Map());
        continue;
      }
      const words = new Map<ProjectPath, SpokenWord[]>();
      for (const recording of new Set(await readPage('pinnedRecordings', html))) {
        const found = await readWords(project, recording);
        if (found) words.set(recording, found);
      }
      // A pinned scene takes its own speech and pins along, so the film's page comes first.
      const next = await readPage('repinned', path, pages, words, stamps.get(place));
      if (next.html === html || (await keep(path, html))) stamps.set(place, await readPage('pinStamps', html));
      else {
        plans.push({ path, before: html, after: next.html, removed: next.removed });
        pages.set(path, next.html);
      }
    }

    const write = async () => {
      for (const { removed, ...change } of plans) {
        if (!(await writeTogether(project, [change])).ok) continue; // changed meanwhile: next time
        stamps.set(join(project, change.path), await readPage('pinStamps', change.after));
        done.files.push(change.path);
        done.removed.push(...removed);
      }
    };
    if (plans.length)
      await record(
        plans.map(({ path }) => path),
        write,
      );
    return done;
  };
}
