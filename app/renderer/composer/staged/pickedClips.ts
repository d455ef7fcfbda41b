import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { showChat } from '../../studio/layout/layout.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { draftOf } from '../draft/draftStore.ts';
import { selectorOf, selectorsOf } from './chosenThing.ts';
import { kindOfRow } from './stagedEditRow.ts';

function clipsOf(rows: readonly EditRow[]): string[] {
  const picked = new Set(
    rows.filter((row) => kindOfRow(row) === 'picked').flatMap(({ target }) => selectorsOf(target)),
  );
  return useStudio
    .getState()
    .elements.filter((clip) => picked.has(selectorOf({ ...clip, id: clip.domId }) ?? ''))
    .map(keyOf);
}

/** The clips that these rows have picked are the chosen ones. */
export function choosePicked(rows: readonly EditRow[]): void {
  const clips = clipsOf(rows);
  if (clips.length > 0) useStudio.getState().select(clips, clips.at(-1));
}

/**
 * The timeline follows the list: a pick that comes is chosen there, one that goes is let go. The other way needs no
 * watching, for what is chosen stands in the list by itself (`chosenThing`). A second row opens a folded chat.
 */
export function followPicks(project: Folder): () => void {
  return draftOf(project).subscribe(({ rows }, { rows: before }) => {
    if (rows === before) return;
    if (rows.length > Math.max(1, before.length)) showChat();
    const [now, earlier] = [clipsOf(rows), clipsOf(before)];
    const { select, selectedElementId, selectedElementIds: chosen } = useStudio.getState();
    const kept = [...chosen].filter((clip) => now.includes(clip) || !earlier.includes(clip));
    if (now.some((clip) => !earlier.includes(clip) && !chosen.has(clip))) choosePicked(rows);
    else if (kept.length < chosen.size) select(kept, selectedElementId);
  });
}
