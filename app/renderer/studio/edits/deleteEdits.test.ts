/*
 * Checks what deleting the root of a scene does. In the film, the clip that plays the scene is
 * taken out of the film's page; with no such clip on the timeline, no edit is made and a message
 * says why.
 */
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { expect, test, vi } from 'vitest';
import { useStudio } from '../store/studioStore.ts';
import { clips } from '../tracks/clips.testkit.ts';
import { createDeleteEdits } from './deleteEdits.ts';

test.each([
  { why: 'in the film its clip goes', page: 'index.html', deleted: ['index.html'], told: [] },
  { why: 'alone it stays', page: 's.html', deleted: [], told: [expect.stringContaining('so it stays')] },
])('the ground of a scene: $why', ({ deleted, page, told }) => {
  vi.stubGlobal('CSS', { escape: String });
  const [edit, tell] = [vi.fn(async () => ({ status: 'saved' as const })), vi.fn()];
  // The edit ids differ on purpose: only `compositionSrc` ties this clip to the ground.
  const [clip] = clips(['card', 1, 0, 5, { vnaId: 'host', compositionSrc: 's.html' }]);
  const ground = { vnaId: 'root', label: 'Card', sourceFile: 's.html', isCompositionRoot: true, existsInSource: true };
  const { selectOnStage, setElements } = useStudio.getState();
  setElements(page === 'index.html' ? [clip!] : []);
  selectOnStage(ground as unknown as DomEditSelection, page === 'index.html' ? 'card' : null);
  const player = { store: { getState: () => ({ duration: 5 }) } };
  const parts = { edit, tell, player, link: () => undefined, blockReason: () => null };
  // Needs no await, since `edit` or `tell` is called before the first asynchronous pause.
  createDeleteEdits(parts as never).onDeleteSelection();
  expect(
    (edit.mock.calls as unknown as [{ files: Map<string, unknown> }][]).flatMap(([{ files }]) => [...files.keys()]),
  ).toEqual(deleted);
  expect(tell.mock.calls.flat()).toEqual(told);
});
