import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { WordEdit, WordEditAnswer } from '@vantora/studio-contracts/words/wordStretch.ts';
import { expect, test } from 'vitest';
import { describeSaveQueuePause } from '../reports/editReports.ts';
import type { TextChange } from '../saves/projectFiles.ts';
import { StudioFileConflictError, StudioRequestError } from '../saves/saveErrors.ts';
import { createSaveQueue } from '../saves/saveQueue.ts';
import { createAspectEdits } from './aspectEdits.ts';
import { createEditRoad } from './editRoad.ts';
import { createWordEdits, mergeThreeWays } from './wordEdits.ts';

const FILM = `<style>html, .a { width: 1920px } .b { width: 1920px }</style>
<div id="f" data-composition-id="f" data-width="1920" data-height="1080" style="height: 1080px"><p data-composition-src="scene.html"></p></div>`;

/** A disk with the guarded write, and a picture that shows whatever it is given. */
function openRoad() {
  const disk = new Map([
    ['index.html', FILM],
    ['scene.html', '<i data-composition-id="s" data-width="1920" data-height="1080"></i>'],
    ['other.html', ''],
  ]);
  const shown = new Map(disk);
  const said = { told: [] as string[], steps: [] as string[], conflicts: 0, failure: undefined as Error | undefined };
  const note = (changes: readonly TextChange[]) => changes.map(({ path, after }) => shown.set(path, after)).length > 0;
  const read = async (path: string) => shown.get(path)!;
  const queue = createSaveQueue({ onOpen: describeSaveQueuePause });
  const parts = {
    read,
    projectPath: '/film',
    blockReason: () => null,
    tell: (words: string) => void said.told.push(words),
  };
  const edit = createEditRoad({
    ...parts,
    queue,
    page: () => 'index.html',
    onConflict: () => (said.conflicts += 1),
    picture: {
      read,
      note,
      show: async (changes) => note(changes),
      follow: async (paths) => paths.forEach((path) => shown.set(path, disk.get(path)!)),
      reload() {},
    },
    async save({ label }, changes) {
      if (said.failure) throw said.failure;
      const { path } = changes.find((change) => disk.get(change.path) !== change.before) ?? {};
      if (path) throw new StudioFileConflictError({ path, currentContent: disk.get(path) } as never, '');
      for (const change of changes) disk.set(change.path, change.after);
      said.steps.push(label);
    },
  });
  const append = (words: string, path = 'index.html') =>
    edit({ label: words, targets: [{ file: path, name: words }], files: new Map([[path, (html) => html + words]]) });
  return { disk, shown, said, queue, append, parts: { ...parts, edit } };
}

test('a change from outside stays, is told, and stops the edits behind it; the app’s own edit ids are none', async () => {
  const { disk, shown, said, queue, append } = openRoad();
  disk.set('index.html', FILM.replace('<p ', '<p data-vna-id="vna-1" '));
  expect(await append('one')).toEqual({ status: 'saved' });
  disk.set('index.html', 'theirs');
  const [, behind, settled] = await Promise.all([append('two'), append('three'), queue.settle()]);
  expect(behind).toMatchObject({ reason: expect.stringContaining('Save paused: this file changed elsewhere.') });
  expect([disk.get('index.html'), said.steps, said.conflicts, settled.status]).toEqual([
    'theirs',
    ['one'],
    1,
    'conflict',
  ]);
  expect(shown.get('index.html')).toMatch(/one$/);
});

test('three failures in a row pause the saves until somebody tries again; refusals do not count', async () => {
  const { said, queue, append, parts } = openRoad();
  const refusing = () => {
    throw new Refusal('No.');
  };
  for (const turn of [1, 2, 3]) await parts.edit({ label: `${turn}`, files: new Map([['index.html', refusing]]) });
  said.failure = new StudioRequestError('Full', 507);
  for (const turn of 'abcd') await append(turn);
  expect(said.told).toEqual([
    'No.',
    'No.',
    'No.',
    'Full',
    'Full',
    'Full',
    'Auto-save is paused. Check your connection.',
  ]);
  said.failure = undefined;
  queue.reset();
  queue.beforeSettling(() => append('held'));
  expect([await queue.settle(), said.steps]).toEqual([{ status: 'clean' }, ['held']]);
});

test('a film cannot have a file written that it does not mount', async () => {
  const { append, said } = openRoad();
  await append('x', 'other.html');
  await append('y', 'scene.html');
  expect([said.steps, said.told]).toEqual([['y'], ['“x” is not in a file of this film.']]);
});

test('another shape reaches the scenes and the page’s own rules, and goes back only over its own texts', async () => {
  const { disk, said, append, parts } = openRoad();
  const aspect = createAspectEdits(parts);
  expect(await aspect.change('index.html', '16:9')).toBeNull();
  const change = (await aspect.change('index.html', '9:16'))!;
  expect(disk.get('index.html')).toMatch(/\.a \{ width: 1080px \} \.b \{ width: 1920px[^]*height: 1920px/);
  expect(await aspect.read('scene.html')).toBe('9:16');
  await aspect.restore(change);
  expect(disk.get('index.html')).toBe(FILM);
  const again = (await aspect.change('index.html', '1:1'))!;
  await append('later');
  expect((await aspect.restore(again)).status).toBe('refused');
  expect(said.steps.slice(0, 2)).toEqual(['Change aspect ratio', 'Undo aspect ratio change']);
});

test('word edits build on each other and are one step; all or nothing where that is asked', async () => {
  const { disk, said, parts } = openRoad();
  const edit = async (
    _project: string,
    html: string,
    one: WordEdit | WordEdit[],
    files = {},
  ): Promise<WordEditAnswer> => {
    const { text } = one as WordEdit;
    const was = { 'scene.html': disk.get('scene.html')!, ...files };
    if (text === 'same') return { html };
    return text === 'no'
      ? { refused: 'Not that.' }
      : { html: html + text, files: { 'scene.html': text }, was, told: ['Done.'] };
  };
  const words = createWordEdits({ ...parts, service: () => ({ edit }) as never });
  const at = (text: string) => ({ src: 'a.mp4', from: 0, to: 1, text, kind: 'cut' as const });
  expect(await words.editAll([at('a'), at('no')], 'Both')).toBe(false);
  await words.mute(at('same'));
  expect(await words.cutAll([at('a'), at('no'), at('b')])).toEqual([at('a'), at('b')]);
  expect([disk.get('index.html'), disk.get('scene.html')]).toEqual([`${FILM}ab`, 'b']);
  expect([said.steps, said.told]).toEqual([['Cut 2 passages'], ['Not that.', 'Nothing to change.', 'Done.']]);
});

test.each([
  [['a', 'b'], ['b'], ['b', 'c'], ['a', 'b', 'c']],
  [['a', 'b'], ['b'], [], ['a']],
  [
    { a: 'Theirs', b: 'Old', c: 'Gone' },
    { a: 'Old', b: 'Old', c: 'Gone' },
    { a: 'Old', b: 'Mine' },
    { a: 'Theirs', b: 'Mine' },
  ],
])('%j, changed as %j became %j', (now, base, wanted, merged) => {
  expect(mergeThreeWays(now, base, wanted)).toEqual(merged);
});
