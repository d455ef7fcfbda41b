/*
 * Runs the editor against a stub engine, through clicks, fills, agent answers and hovering, and
 * reads the outcome from its store and from the recorded commits. Each test begins with opened,
 * which clicks before begin and then awaits it, so a test starts with the picture read and one
 * point chosen at [1, 1]. Verb and agent answer are what the tests vary.
 */
import type { PictureCommit } from '@vantora/studio-contracts/media/pictureCommit.ts';
import type { PictureMask, ProposedSelection } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { expect, test, vi } from 'vitest';
import type { PictureRequest } from '../pictureEdit.ts';
import type { PictureEngine } from '../selection/segmenter.ts';
import { createEditor } from './createEditor.ts';

const size = { width: 4, height: 2 };
/**
 * All 8 pixels of the 4 by 2 picture are chosen; area has to be above 0, or fill and commit stop
 * with a notice.
 */
const whole = (): PictureMask => ({ ...size, alpha: new Uint8Array(8).fill(255), area: 8 });

async function opened(verb: PictureRequest['verb'], answer?: Promise<ProposedSelection | null>) {
  let tokens = 0;
  const engine = {
    prepare: async () => ({ ...size, imageKey: 'key' }),
    subject: async () => ({ token: 'subject', preview: whole() }),
    segment: vi.fn<PictureEngine['segment']>(async () => ({ token: String(++tokens), preview: whole() })),
    finalize: async () => whole(),
    fill: vi.fn<PictureEngine['fill']>(async () => new Uint8Array([1])),
  };
  const commits: PictureCommit[] = [];
  const close = vi.fn<() => void>();
  const editor = createEditor({
    request: { verb, project: { id: 'film', path: '/film' }, assetPath: 'assets/a.png' },
    engine: engine as unknown as PictureEngine,
    ready: async () => undefined,
    clickAgent: answer ? { ask: () => answer, cancel: () => undefined } : null,
    styles: async () => undefined,
    commit: async (change) => void commits.push(change),
    close,
  });
  // Before the picture is there: the last click is kept.
  editor.click([3, 1], 'replace');
  editor.click([1, 1], 'replace');
  await editor.begin();
  return { editor, engine, commits, close, state: editor.store.getState };
}

test('a click before the picture is read holds, and Done hands on what was chosen', async () => {
  const { editor, commits, close, state } = await opened('cutOut');
  expect(state().selection.prompts.points).toEqual([[1, 1]]);
  await editor.done();
  expect(commits).toMatchObject([{ verb: 'cutOut', imageKey: 'key', mask: { area: 8 }, targetVnaId: null }]);
  expect(close).toHaveBeenCalledOnce();
});

test('an object is filled once for each margin, comes back with undo, and is not taken off without a fill', async () => {
  const { editor, engine, commits, state } = await opened('removeObject');
  await editor.done();
  expect(state().notice).toBe('Remove it first, then press Done.');
  // The first call sets busy before it waits for anything, so the second returns at once. The
  // third finds a fill with margin 16 already there.
  await Promise.all([editor.remove(), editor.remove()]);
  await editor.remove();
  expect(engine.fill).toHaveBeenCalledTimes(1);
  editor.setGrow(30);
  engine.fill.mockRejectedValueOnce(new Error('No room.'));
  const margins = () => state().fills.map(({ dilate }) => dilate);
  // 30 differs from the 16 of the fill, so letting go fills anew; the rejected call leaves the old
  // fill in place.
  await editor.growDone();
  // The good one is still there, and stays below the next.
  expect(state().notice).toBe('No room. Press Delete to fill it again.');
  expect(margins()).toEqual([16]);
  await editor.remove();
  expect(margins()).toEqual([16, 30]);
  editor.undo();
  expect([margins(), state().grow]).toEqual([[16], 16]);
  // This takes off the last fill and leaves the click; only a further undo would step back in the
  // selection.
  editor.undo();
  expect(state()).toMatchObject({ fills: [], selection: { prompts: { points: [[1, 1]] } } });
  editor.setGrow(30);
  await editor.remove();
  await editor.done();
  expect(commits).toMatchObject([{ verb: 'removeObject', fill: { workSize: 512, dilate: 30 } }]);
});

test('what the agent answers takes the place of the click, unless the person has gone on', async () => {
  const boat = { prompts: { points: [[2, 0]], labels: [1], box: null }, pick: 1, label: 'boat' } as ProposedSelection;
  const calm = await opened('cutOut', Promise.resolve(boat));
  // begin does not wait for the agent, so its answer has to be polled for.
  await vi.waitFor(
    () => expect(calm.state()).toMatchObject({ label: 'boat', selection: { nib: true, pick: 1 } }),
    60_000,
  );
  let tell: (answer: ProposedSelection) => void = () => undefined;
  const hasty = await opened('cutOut', new Promise((resolve) => (tell = resolve)));
  // A mark counts clicks up, and the answer is kept only if that count is unchanged since the
  // question.
  hasty.editor.mark({ type: 'cycle', step: 1 });
  tell(boat);
  await Promise.resolve();
  expect(hasty.state()).toMatchObject({ label: '', asked: null, selection: { nib: false, pick: 1 } });
});

test('what lies under the pointer is found again after the pointer was elsewhere', async () => {
  const { editor, state } = await opened('cutOut');
  // A null point returns before the flag for a running look is set, so the next point is looked
  // up.
  await editor.hover(null);
  await editor.hover([2, 1]);
  expect(state().hover).toMatchObject({ area: 8 });
});
