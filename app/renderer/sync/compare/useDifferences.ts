/*
 * Collects what `filmDifferences` needs and keeps its rows as state. The clips come from both
 * players' timeline events, the list of changed files from the copies, and the page texts from the
 * project folders. The effect waits for all of these, reads the pages and scenes together, and
 * sets the rows once everything has been read.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import type { Player } from '../../player/player.ts';
import { saysTheSame, type FolderDifference } from '../../studio/saves/compareFolders.ts';
import { readProjectFile } from '../../studio/saves/projectFiles.ts';
import { filmDifferences, type ClipRow, type Versions } from './filmDifferences.ts';
import type { Side } from './pairPlayers.ts';
import type { CompareCopies } from './useCompareCopies.ts';

/** Clip by clip, once both films have told theirs; none until then, and where they cannot be compared. */
export function useDifferences(films: Record<Side, Player>, projectId: string, copies: CompareCopies): ClipRow[] {
  const mine = useClips(films.mine);
  const theirs = useClips(films.theirs);
  const [rows, setRows] = useState<ClipRow[]>([]);
  const diff = copies.at === 'ready' ? copies.diff : null;
  useEffect(() => {
    // An empty list of clips passes here, since only undefined means that a player has not told
    // its timeline yet.
    if (copies.at !== 'ready' || !diff || !mine || !theirs) return;
    let isOver = false;
    const pages = { mine: projectId, theirs: copies.theirs.studioId, start: copies.start?.studioId ?? null };
    readVersions(pages, { mine, theirs }, diff).then(
      (versions) => isOver || setRows(filmDifferences(versions)),
      (failure: unknown) => console.warn('[sync] the films were not compared:', failure),
    );
    // Reading takes a while; an answer for earlier copies or clips must not replace the rows of
    // later ones.
    return () => {
      isOver = true;
    };
  }, [copies, diff, mine, theirs, projectId]);
  return rows;
}

async function readVersions(
  { mine, start, theirs }: Record<Side, string> & { start: string | null },
  clips: Record<Side, readonly TimelineElement[]>,
  diff: FolderDifference,
): Promise<Versions> {
  const ids = [mine, theirs, start];
  // Gives three texts in the order of `ids`. A file that cannot be read becomes null, so one
  // missing page does not end the whole comparison.
  const read = (path: ProjectPath) =>
    Promise.all(ids.map(async (id) => (id === null ? null : readProjectFile(id, path).catch(() => null))));
  const mounted = new Set([...clips.mine, ...clips.theirs].map(({ compositionSrc }) => compositionSrc));
  // A scene matters only if a clip of either film mounts it; other changed files give no row.
  const changed = diff.mine.filter(({ mark, path }) => mark === 'M' && mounted.has(path));
  const scenes = changed.map(async ({ path }): Promise<[ProjectPath, Record<Side, boolean>]> => {
    const [own, other, before] = await read(path);
    // With no start to hold it against, a side counts as changed. If mine says the same as the
    // start and theirs does not, the result is `{ mine: false, theirs: true }`.
    const isNew = (text: string | null | undefined) => !before || !text || !saysTheSame(text, before);
    return [path, { mine: isNew(own), theirs: isNew(other) }];
  });
  const [[own, other, before], ...told] = await Promise.all([read(FILM_PAGE), ...scenes]);
  return {
    mine: { clips: clips.mine, html: own ?? '' },
    theirs: { clips: clips.theirs, html: other ?? '' },
    start: before ?? null,
    scenes: new Map(told),
  };
}

function useClips(player: Player): readonly TimelineElement[] | undefined {
  const [clips, setClips] = useState<readonly TimelineElement[]>();
  // `on` returns what ends the listening, and the effect hands that to React as its cleanup.
  useEffect(() => player.on('timeline', (told) => setClips(told.clips)), [player]);
  return clips;
}
