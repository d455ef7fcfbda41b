/*
 * Finds the videos that a film's pages name and has a playable copy made of each one that needs
 * converting. videosOf collects the paths, their facts decide which are wanted, and the copies are
 * then made one after another under a single time limit joined with the step's own signal. The
 * first failure ends the loop.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { filesNamedIn } from '@vantora/core/references/filesNamedIn.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { listPaths } from '@vantora/studio-server/files/projectFiles.ts';
import { type ProjectMediaFacts, whyConverted } from '@vantora/studio-server/media/mediaFacts.ts';
import type { PlayableCopies } from '@vantora/studio-server/media/playableCopies.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import type { Step } from './stepArguments.ts';

/** Together with the check that follows, this is less than an agent's command may take. */
const longestMs = 4 * 60_000;

export type MediaPreparer = Pick<ProjectMediaFacts, 'factsOf'> & Pick<PlayableCopies, 'copyOf'>;

/** Makes the copies that the preview needs of a film's videos, so that the stills after it wait for none. */
export async function prepareMedia(
  { factsOf, copyOf }: MediaPreparer,
  project: Folder,
  step: Pick<Step, 'signal' | 'onProgress' | 'onStage'>,
  late = timeLimit(longestMs),
): Promise<void> {
  step.onStage('copies');
  // The list is complete before the first copy starts, so progress can name a fixed total.
  const wanted = [];
  for (const path of await videosOf(project)) {
    const facts = await factsOf(project, path);
    const converted = facts && whyConverted(facts);
    if (converted) wanted.push({ path, ...converted });
  }
  const signal = AbortSignal.any([step.signal, late]);
  for (const [done, { path, variant }] of wanted.entries()) {
    await copyOf(project, path, variant, signal, { again: true }).catch((cause: Error) => {
      // Comes first so that a stopped step ends with its own reason and is not reported as a late
      // or broken copy.
      step.signal.throwIfAborted();
      // The index of the copy that failed equals the number finished before it: failing on the
      // third of five gives "2 of 5".
      const words = late.aborted
        ? `still preparing, ${done} of ${wanted.length} copies are done. The finished copies are kept: run the same command again to go on.`
        : `${path} could not be prepared: ${cause.message}`;
      throw new Refusal(`vantora check --prepare-media: ${words}`, { cause });
    });
    step.onProgress(`copies: ${done + 1} of ${wanted.length} done\n`);
  }
}

async function videosOf(project: Folder): Promise<Set<string>> {
  const [pages, videos] = [new Set([FILM_PAGE]), new Set<string>()];
  const files = new Set(await listPaths(project));
  // A Set being iterated also visits what is added on the way, and ignores repeats. Scenes within
  // scenes are therefore reached, and two pages that name each other do not loop.
  for (const page of pages) {
    // The check tells of a page that is missing.
    const html = await readInside(project, page).then(String, () => '');
    for (const { kind, path } of filesNamedIn(html, page, (file) => files.has(file))) {
      if (kind === 'scene') pages.add(path);
      if (kind === 'video') videos.add(path);
    }
  }
  return videos;
}
