import type { FileWrite, StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { listPaths } from '@vantora/studio-server/files/projectFiles.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { writeTogether } from '@vantora/studio-server/files/writeTogether.ts';
import { moveInside, readInside, removeInside } from '@vantora/system/files/insideProject.ts';
import { sidecarOf } from '@vantora/words/sidecar.ts';
import { filmPrint, recordText } from '../episode/readEpisode.ts';
import { episodeRows } from '../episode/episodeShapes.ts';
import { cleanedFolder, records } from '../projectPaths.ts';
import { parseRecord } from '../readRecord.ts';
import type { CleanedSource } from './cleanSource.ts';

export interface SwapParts {
  writes: Pick<ProjectWrites, 'change'>;
  /** Words belong to a sound's content: the clean file gets those of the one that it was made from. */
  words: { copy: (project: Folder, from: ProjectPath, to: ProjectPath) => Promise<void> };
  /** Of the history. */
  step: StepInfo;
  signal: AbortSignal;
}

const moved = 'The episode was changed meanwhile, so its sound stays as it was recorded. Clean it again.';

/** What names the episode's sounds beside its pages. */
const naming: ProjectPath[] = [records.episode, records.plan, records.clips, records.graphics];

/** Plays the clean files in place of the recorded ones, wherever the project names them: one step of the history. */
export async function swapSounds(
  project: Folder,
  { rows, swaps }: { rows: EpisodeRows; swaps: readonly CleanedSource[] },
  { signal, step: info, words, writes }: SwapParts,
): Promise<string | null> {
  const { step } = await writes.change(project, info, [], async () => {
    signal.throwIfAborted();
    const paths = await listPaths(project);
    const texts = new Map<ProjectPath, string>();
    for (const path of paths)
      if (path.endsWith('.html') || naming.includes(path)) texts.set(path, String(await readInside(project, path)));
    const [page = '', record = ''] = [texts.get(FILM_PAGE), texts.get(records.episode)];
    const now = parseRecord(record, episodeRows);
    if (!now || soundsOf(now) !== soundsOf(rows)) throw new Refusal(moved);
    if (swaps.some(({ from }) => !page.includes(from))) throw new Refusal(moved);

    // Their names have no letter that a page or a record would write in another way.
    const swapped = (text: string) => swaps.reduce((all, { from, to }) => all.replaceAll(from, to), text);
    const after = new Map([...texts].map(([path, text]) => [path, swapped(text)]));
    if (now.film === filmPrint(page)) {
      const next = parseRecord(after.get(records.episode)!, episodeRows)!;
      after.set(records.episode, recordText({ ...next, film: filmPrint(after.get(FILM_PAGE)!) }));
    }
    const changes = [...texts].flatMap(([path, before]): FileWrite[] =>
      after.get(path) === before ? [] : [{ path, before, after: after.get(path)! }],
    );
    const placed: ProjectPath[] = [];
    try {
      for (const { file, from, to } of swaps) {
        if (file !== undefined) {
          await moveInside(project, to, file);
          placed.push(to);
        }
        await words.copy(project, from, to);
      }
      const written = await writeTogether(project, changes);
      if (!written.ok) throw new Refusal(moved);
    } catch (failure) {
      for (const path of placed) await removeInside(project, path);
      throw failure;
    }
    // An hour of sound takes 300 MB. The history brings them back with the step that played them.
    const isNamed = (path: ProjectPath) => [...after.values()].some((text) => text.includes(path));
    const old = paths.filter(
      (path) => path.startsWith(`${cleanedFolder}/`) && path.endsWith('.flac') && !isNamed(path),
    );
    for (const path of old) await removeInside(project, path);
    return {
      result: undefined,
      paths: [...changes.map(({ path }) => path), ...placed, ...swaps.map(({ to }) => sidecarOf(to)), ...old],
    };
  });
  return step?.id ?? null;
}

const soundsOf = ({ keep, rows }: EpisodeRows): string =>
  JSON.stringify([keep, rows.filter(({ kind }) => kind === 'audio')]);
