/*
 * Tests how saves and outside changes keep an editor and its file in step, using an in-memory file
 * whose writes can be made to fail or be overwritten.
 */
import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import { expect, test } from 'vitest';
import { createCodeSaves } from './codeSaves.ts';

function openFile() {
  const state = { file: 'a', editor: 'a', isDown: false, unsaved: [] as string[], isOvertaken: false };
  // Writes are chained on this promise, so they run in the order in which they were asked for,
  // even when two saves overlap.
  let last: Promise<unknown> = Promise.resolve();
  const write = (known: string, text: string): Awaited<Saved> => {
    // A write is refused unless the caller knows the file's present text.
    if (state.isDown || state.file !== known) return { status: 'failed', reason: '' };
    // When overtaken, the write still reports success but the file ends up with another text.
    state.file = state.isOvertaken ? 'by an agent' : text;
    return { status: 'saved' };
  };
  const saves = createCodeSaves({
    text: state.file,
    written: () => state.editor,
    take: (text) => void (state.editor = text),
    read: async () => state.file,
    rewrite(known, text) {
      const saved = last.then(() => write(known, text));
      last = saved;
      return saved;
    },
    onUnsaved: (text) => state.unsaved.push(text),
  });
  return { saves, state };
}

test('after failures, also of several saves at once, the next one gets through', async () => {
  const { saves, state } = openFile();
  state.isDown = true;
  state.editor = 'ab';
  const first = saves.save();
  state.editor = 'abc';
  // The second save starts from 'ab', which never reaches the file, so both are reported as
  // unsaved.
  await Promise.all([first, saves.save()]);
  expect(state).toMatchObject({ file: 'a', unsaved: ['ab', 'abc'] });
  state.isDown = false;
  // Works because the failures set the base back to 'a'. Had it stayed at 'abc', the save would
  // see no change and write nothing.
  await saves.save();
  expect(state.file).toBe('abc');
});

test('what others write while a save is on its way comes in after it; what is being typed stays', async () => {
  const { saves, state } = openFile();
  Object.assign(state, { editor: 'ab', isOvertaken: true });
  const saving = saves.save();
  // Returns without reading, as a save is still under way; the finished save follows by itself.
  await saves.follow();
  expect(state.editor).toBe('ab');
  await saving;
  expect(state.editor).toBe('by an agent');
  Object.assign(state, { editor: 'typed', file: 'by another' });
  // The editor no longer holds the text last known to be in the file, so the outside change is not
  // taken in.
  await saves.follow();
  expect(state.editor).toBe('typed');
});
