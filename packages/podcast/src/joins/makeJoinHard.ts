/*
 * Takes one blend out of the film and records its cut as hard. The blend is looked up twice: once
 * before the change, to refuse early and to word the history's label, and again inside it, on the
 * page text that the edit starts from. The edited page, the episode's rows and the list of hard
 * cuts then go into a single `writeTogether`, each with the text it had before.
 */
import { BLEND } from '@vantora/core/facts/blends.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { readClipTiming } from '@vantora/core/timing/clipTiming.ts';
import type { EpisodeJoin } from '@vantora/studio-contracts/bridge/areas/podcast/cut.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { writeTogether } from '@vantora/studio-server/files/writeTogether.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { episodeRows } from '../episode/episodeShapes.ts';
import { filmPrint, recordText } from '../episode/readEpisode.ts';
import { records } from '../projectPaths.ts';
import { readOnce } from '../readOnce.ts';
import { parseRecord } from '../readRecord.ts';
import { isSameCut, readHardCuts } from './hardCuts.ts';

const readJoins = (html: string): EpisodeJoin[] =>
  openSource(html)
    .page.querySelectorAll(`[${BLEND}]`)
    .map((element) => {
      const { duration, start } = readClipTiming(element);
      // A blend without a readable start or duration still counts as a join, with 0 in its place.
      return { key: element.getAttribute(BLEND)!, at: start ?? 0, duration: duration ?? 0 };
    });

/** The blended cuts that the film shows. */
export const joinsOf = async (project: Folder): Promise<EpisodeJoin[]> =>
  (await readOnce(project, FILM_PAGE, readJoins)) ?? [];

/** Takes a blend out of the episode, and remembers its cut: no later blending goes over it. Answers the history's step. */
export async function makeJoinHard(
  project: Folder,
  key: string,
  writes: Pick<ProjectWrites, 'change'>,
): Promise<string | null> {
  const found = (await joinsOf(project)).find((join) => join.key === key);
  if (!found) throw gone();
  // The label names the middle of the blend in whole seconds: one at 83.4 that lasts 1 gives 83,
  // so "Hard cut at 1:23".
  const middle = Math.floor(found.at + found.duration / 2);
  const label = `Hard cut at ${Math.floor(middle / 60)}:${String(middle % 60).padStart(2, '0')}`;
  const { step } = await writes.change(project, { label }, [], async () => {
    const paths = [FILM_PAGE, records.episode, records.hardCuts];
    const read = async (path: string) => (await unlessMissing(readInside(project, path)))?.toString('utf8') ?? null;
    const [page, rowsText, hardText] = (await Promise.all(paths.map(read))) as [string, string | null, string | null];
    const source = openSource(page);
    // Comparing the attribute here, not in the selector, lets a key hold quotes or brackets.
    const element = source.page.querySelectorAll(`[${BLEND}]`).find((one) => one.getAttribute(BLEND) === key);
    if (!element) throw gone();
    source.remove(element);
    const html = source.text();

    const episode = rowsText === null ? undefined : parseRecord(rowsText, episodeRows);
    const cut = episode?.rows.find((row) => row.join === key)?.cut;
    if (!episode || !cut)
      throw new Refusal('It is not known which cut this blend was made for. Make the episode anew.');
    // Must be asked of the page as it was before the removal. Only a record that matched that page
    // gets the new page's print; otherwise the old print stays, and the record goes on not
    // matching.
    const isOwn = episode.film === filmPrint(page);
    const rows = episode.rows.filter((row) => row.join !== key);
    // An equal cut is dropped before this one is appended, so making it hard twice leaves one
    // entry.
    const hard = [...(await readHardCuts(project)).filter((other) => !isSameCut(other, cut)), cut];
    const written = await writeTogether(project, [
      { path: FILM_PAGE, before: page, after: html },
      {
        path: records.episode,
        before: rowsText,
        after: recordText({ ...episode, rows, ...(isOwn && { film: filmPrint(html) }) }),
      },
      { path: records.hardCuts, before: hardText, after: jsonText({ schema: 1, hard }) },
    ]);
    // Thrown inside the change, so that no paths are reported for it.
    if (!written.ok) throw new Refusal('The film changed at the same moment. Try again.');
    return { result: undefined, paths };
  });
  return step?.id ?? null;
}

const gone = () => new Refusal('This blend is no longer in the film: its cut is hard already.');
