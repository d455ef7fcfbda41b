/** What is asked of a page's text again and again: arguments and answers travel between threads. */
import { isolateSubComposition } from '@vantora/core/compile/isolateScene.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { blendsOf } from '@vantora/core/facts/blends.ts';
import { compositionFactsOf, filmDuration } from '@vantora/core/facts/compositionFacts.ts';
import { filesNamedIn } from '@vantora/core/references/filesNamedIn.ts';
import { readReferences } from '@vantora/core/references/readReferences.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { mutatePage } from '@vantora/core/source/mutatePage.ts';
import { patchElements } from '@vantora/core/source/patchElement.ts';
import {
  filmSpeechOf,
  pinnedRecordings,
  pinStampsOf,
  repinPage,
  type PinStamps,
  type SpokenWord,
} from '@vantora/core/words/wordPins.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { clipEdits } from '../changes/clipEdits.ts';
import { pageChanges } from '../changes/pageChanges.ts';
import { pathsOf, type Joined } from '../files/manyFiles.ts';

/** The latest list of files as a set. Many texts are read against the same list. */
let lookUp = { files: '', known: new Set<ProjectPath>() };

function lookUpIn(files: Joined) {
  if (lookUp.files !== files) lookUp = { files, known: new Set(pathsOf(files)) };
  const { known } = lookUp;
  return (path: ProjectPath) => known.has(path);
}

export const pageReadings = {
  facts: compositionFactsOf,
  /** `pages`: the film's page at `path`, and the scenes that it mounts. */
  filmSeconds: (path: ProjectPath, pages: ReadonlyMap<ProjectPath, string>) =>
    filmDuration(pages.get(path)!, async (scene) => pages.get(scene) ?? null),
  /** What the rate of an export follows. */
  rateSources: (html: string) => ({
    declared: Number(parseComposition(html).querySelector('[data-composition-id]')?.getAttribute('data-fps')),
    blended: blendsOf(html)?.fps,
    video: filesNamedIn(html).find(({ kind }) => kind === 'video')?.path,
  }),
  references: (text: string, path: ProjectPath, files: Joined) => readReferences(text, path, lookUpIn(files)),
  /** Scenes name their files from their own folder or from the project's: here both count. */
  filesLoaded: (html: string, path: ProjectPath) =>
    [...new Set([path, FILM_PAGE])]
      .flatMap((from) => filesNamedIn(html, from))
      .map(({ path: file, kind }) => ({ path: file, kind })),
  isolated: isolateSubComposition,
  withEditIds: assignEditIds,
  changes: pageChanges,
  clipEdits,
  patched: patchElements,
  pinStamps: pinStampsOf,
  pinnedRecordings,
  /** `pages`: the film's, with this one among them. */
  repinned: (
    path: ProjectPath,
    pages: ReadonlyMap<ProjectPath, string>,
    words: ReadonlyMap<ProjectPath, SpokenWord[]>,
    before: PinStamps | undefined,
  ) => repinPage(path, pages.get(path)!, { speech: filmSpeechOf(pages), words, before }),
  mutated: (html: string, mutations: Parameters<typeof mutatePage>[1]) => mutatePage(html, mutations),
};

export type PageReadings = typeof pageReadings;
