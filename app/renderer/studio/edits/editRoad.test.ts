/*
 * Runs the edit road, and the aspect and word edits that go down it, against a disk and a picture
 * held in memory. An edit reads its text from the picture, computes a new one and saves it only if
 * the disk still holds the text it started from; otherwise the picture follows the disk and the
 * edit is tried again. The tests write to the disk directly to play another program, then compare
 * the disk, the steps saved and the sentences told. Each test opens its own road, so nothing
 * carries over between them.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { WordEdit, WordEditsAnswer } from '@vantora/studio-contracts/words/wordStretch.ts';
import { expect, test } from 'vitest';
import { describeSaveQueuePause } from '../reports/editReports.ts';
import type { TextChange } from '../saves/projectFiles.ts';
import { StudioFileConflictError, StudioRequestError } from '../saves/saveErrors.ts';
import { createSaveQueue } from '../saves/saveQueue.ts';
import { createAspectEdits } from './aspectEdits.ts';
import { createEditRoad } from './editRoad.ts';
import { createWordEdits, mergeThreeWays } from './wordEdits.ts';

/**
 * The first rule shares its width between html and .a, while .b has the same width in a rule of
 * its own, so a test can tell which rules a new shape reaches. The paragraph mounts scene.html;
 * nothing here mounts other.html.
 */
const FILM = `<style>html, .a { width: 1920px } .b { width: 1920px }</style>
<div id="f" data-composition-id="f" data-width="1920" data-height="1080" style="height: 1080px"><p data-composition-src="scene.html"></p></div>`;

/** A disk with the guarded write, and a picture that shows whatever it is given. */
function openRoad() {
  const disk = new Map([
    ['index.html', FILM],
    ['scene.html', '<i data-composition-id="s" data-width="1920" data-height="1080"></i>'],
    ['other.html', ''],
  ]);
  // A copy, so that a test can change the disk without the picture knowing. That difference is
  // what save reports as a conflict.
  const shown = new Map(disk);
  const ahead: string[] = [];
  /** What was on the disk when each load began. */
  const loaded: string[] = [];
  // Only records the load and leaves the shown texts as they are.
  const reload = () => void loaded.push(disk.get('index.html')!);
  const said = { told: [] as string[], steps: [] as string[], failure: undefined as Error | undefined };
  // The map is there for its side effect; the length makes the answer true once at least one text
  // was set. The road takes a true answer from show as a sign that no reload is needed.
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
    hold: () => () => {},
    page: () => 'index.html',
    // Hands back the same array, because the road compares it by identity to see whether captions
    // have added anything.
    followCaptions: async (changes) => ({ changes, told: [] }),
    picture: {
      read,
      note,
      // The first push happens during the call itself, before any promise settles; the second only
      // when the returned way back is called.
      showAhead: async () => (ahead.push('shown'), () => void ahead.push('taken back')),
      show: async (changes) => note(changes),
      // Copies the disk into the picture, which gives a repeated edit the newer text to start
      // from.
      follow: async (paths) => paths.forEach((path) => shown.set(path, disk.get(path)!)),
      reload,
      loadsBegun: () => loaded.length,
      isLoading: () => false,
      onceCurrent: (tell) => tell(),
    },
    // All texts are compared before the first is written, so a conflict leaves the disk and the
    // steps untouched. The road relies on this when it makes the whole edit again.
    async save({ label }, changes) {
      if (said.failure) throw said.failure;
      const { path } = changes.find((change) => disk.get(change.path) !== change.before) ?? {};
      if (path) throw new StudioFileConflictError({ path, currentContent: disk.get(path) } as never, '');
      for (const change of changes) disk.set(change.path, change.after);
      said.steps.push(label);
    },
  });
  // Gives no coalesceKey, so these edits are never joined with a neighbour. The target makes the
  // road check that the file belongs to the film.
  const append = (words: string, path = 'index.html') =>
    edit({ label: words, targets: [{ file: path, name: words }], files: new Map([[path, (html) => html + words]]) });
  return { disk, shown, ahead, loaded, reload, said, queue, append, parts: { ...parts, edit } };
}

test('an edit is made again on what another program wrote meanwhile; one of the same lines is refused alone', async () => {
  const { disk, shown, said, queue, append, parts } = openRoad();
  const widen = (label: string) =>
    parts.edit({
      label,
      files: new Map([['index.html', (html) => html.replace(/data-width="\d+"/, 'data-width="9"')]]),
    });
  // Touches other places than the end of the text, so the appended word still fits and the second
  // try succeeds.
  const theirs = FILM.replace('<p ', '<p data-vna-id="vna-1" ').replace('.b {', '.c {');
  disk.set('index.html', theirs);
  expect(await append('one')).toEqual({ status: 'saved' });
  expect(disk.get('index.html')).toBe(`${theirs}one`);

  // Here the other program changed the very attribute that the edit sets: it would now turn 1280
  // into 9 instead of 1920 into 9, so it is refused. The append queued behind it starts from the
  // followed text and is saved.
  disk.set('index.html', theirs.replace('data-width="1920"', 'data-width="1280"'));
  const [clash, behind] = await Promise.all([widen('two'), append('three')]);
  expect([clash.status, behind.status, said.steps]).toEqual(['refused', 'saved', ['one', 'three']]);
  expect(said.told).toEqual([expect.stringContaining('index.html changed outside Studio at the same place.')]);
  expect(shown.get('index.html')).toBe(disk.get('index.html'));

  disk.set('index.html', theirs);
  await widen('four');
  expect([queue.takeFailure(), queue.takeFailure()], 'an undo must not take an older edit instead').toEqual([
    true,
    false,
  ]);
});

test('three failures in a row pause the saves until somebody tries again; refusals do not count', async () => {
  const { said, queue, append, parts } = openRoad();
  const refusing = () => {
    throw new Refusal('No.');
  };
  // Each of these throws while its text is being computed, before save is reached. If refusals
  // counted, the first append below would already be told of the pause instead of "Full".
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
  // Settling runs this callback first, so the held edit is on the disk by the time the queue
  // answers that it is clean.
  queue.beforeSettling(() => append('held'));
  expect([await queue.settle(), said.steps]).toEqual([{ status: 'clean' }, ['held']]);
});

test.each([
  { why: 'stays when it is saved', change: (html: string) => `${html}!`, later: [] },
  { why: 'goes when the file says so already', change: (html: string) => html, later: ['taken back'] },
  { why: 'goes when it cannot be saved', change: (html: string) => `${html}!`, fails: true, later: ['taken back'] },
])('a time that is shown before the text is read $why', async ({ change, fails, later }) => {
  const { ahead, said, parts } = openRoad();
  if (fails) said.failure = new StudioRequestError('Full', 507);
  await parts.edit({
    label: 'Move',
    ahead: [{ path: 'index.html', vnaId: 'a', attributes: [['data-start', '2']] }],
    files: new Map([['index.html', (html) => (ahead.push('read'), change(html))]]),
  });
  // "shown" comes before "read" because a free queue lets the road show the attributes within the
  // call, while the text is read later. An unchanged text counts as not written, so it takes the
  // way back just as a failed save does.
  expect(ahead).toEqual(['shown', 'read', ...later]);
});

test('parts of one step that come faster than the disk takes them are one write; what came between them stays there', async () => {
  const { disk, said, append, parts } = openRoad();
  const press = (words: string) =>
    parts.edit({ label: words, coalesceKey: 'held', files: new Map([['index.html', (html) => html + words]]) });
  const saved = await Promise.all([press('1'), press('2'), press('3'), append('-'), press('4'), press('5')]);
  // Six presses become three writes. 2 and 3 join the waiting 1, the keyless "-" ends that run,
  // and 5 joins 4. A joined write keeps the label of its first part, hence the steps 1, - and 4.
  expect([disk.get('index.html'), said.steps]).toEqual([`${FILM}123-45`, ['1', '-', '4']]);
  expect(saved.every(({ status }) => status === 'saved')).toBe(true);
});

test('a load that begins in the midst of a save is followed by one that has the edit', async () => {
  const { loaded, reload, append, parts } = openRoad();
  await append('one');
  // The reload starts while the new text is being computed, after the road has noted the number of
  // loads and before the save. The first load therefore lacks "two", and the changed count makes
  // the road ask for another.
  await parts.edit({ label: 'two', files: new Map([['index.html', (html) => (reload(), `${html}two`)]]) });
  expect(loaded).toEqual([`${FILM}one`, `${FILM}onetwo`]);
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
  // The height sits in the root's inline style on the next line, which is why the pattern needs
  // [^]* to cross the line break.
  expect(disk.get('index.html')).toMatch(/\.a \{ width: 1080px \} \.b \{ width: 1920px[^]*height: 1920px/);
  expect(await aspect.read('scene.html')).toBe('9:16');
  await aspect.restore(change);
  expect(disk.get('index.html')).toBe(FILM);
  const again = (await aspect.change('index.html', '1:1'))!;
  // Once "later" is appended, the page is no longer the text that the change left behind, so
  // restoring would lose that word and is refused.
  await append('later');
  expect((await aspect.restore(again)).status).toBe('refused');
  expect(said.steps.slice(0, 2)).toEqual(['Change aspect ratio', 'Undo aspect ratio change']);
});

/**
 * Source and times are the same for each, so only the text tells edits apart. The service below
 * reads it as its cue: "no" is refused, "same" changes nothing, and other words are appended.
 */
const at = (text: string) => ({ src: 'a.mp4', from: 0, to: 1, text, kind: 'cut' as const });

/** A service whose cuts reach a scene too, and whose voice speaks whatever it is given. */
function openWords(meanwhile: (road: ReturnType<typeof openRoad>) => unknown = () => {}) {
  const road = openRoad();
  const edit = (html: string, { text }: WordEdit): { html: string; scene?: string } | null => {
    if (text === 'no') return null;
    return text === 'same' ? { html } : { html: html + text, scene: text };
  };
  const words = createWordEdits({
    ...road.parts,
    readSaved: async (path) => road.disk.get(path)!,
    catchUp: async () => {},
    expect: road.queue.expect,
    service: () => ({
      async edit(_project, html, edits) {
        // Taken before meanwhile runs, so a scene that is changed during the request differs from
        // what the answer says it was.
        const was = { 'scene.html': road.disk.get('scene.html')! };
        const answer: WordEditsAnswer = { html, files: {}, was, told: [], made: [] };
        // Each edit starts from the html that the previous one left, while the scene is replaced:
        // a and then b give "ab" in the page but "b" in the scene. Only the places of edits that
        // changed something go into made.
        for (const [place, one] of edits.entries()) {
          const { html: now = html, scene } = edit(answer.html, one) ?? {};
          if (one.text === 'no') answer.firstRefusal ??= 'Not that.';
          if (scene === undefined) continue;
          Object.assign(answer, { html: now, files: { 'scene.html': scene }, told: ['Done.'] });
          answer.made.push(place);
        }
        // Runs once the answer is complete, so whatever it writes to the disk is missing from that
        // answer.
        await meanwhile(road);
        return answer;
      },
      async speak(_project, { text }) {
        await meanwhile(road);
        return text === 'no' ? { refused: 'No voice.' } : { audio: `${text}.wav`, duration: 1, words: [] };
      },
      fix: async (_project, html, { audio }) => ({ html: html + audio }),
      speakers: async (_project, html) => ({ html }),
    }),
  });
  return { ...road, words };
}

test('word edits build on each other and are one step; all or nothing where that is asked', async () => {
  const { disk, said, words } = openWords();
  expect(await words.editAll([at('a'), at('no')], 'Both')).toBe(false);
  await words.mute(at('same'));
  const all = ['a', 'no', 'same', 'b'].map(at);
  // Of the four, places 0 and 3 are made, so the label counts 2 and the result lists just those
  // cuts.
  expect(await words.cutAll(all, (cut) => `Cut ${cut.length} fillers`)).toEqual([at('a'), at('b')]);
  expect(await words.setSpeakers({ names: {}, into: {} }, 'The same names')).toBe(true);
  expect([disk.get('index.html'), disk.get('scene.html')]).toEqual([`${FILM}ab`, 'b']);
  expect([said.steps, said.told]).toEqual([['Cut 2 fillers'], ['Not that.', 'Nothing to change.', 'Done.']]);
});

test('cuts that are made faster than they are written all go into the film', async () => {
  const { disk, said, words } = openWords(() => new Promise((settle) => setTimeout(settle)));
  // All six start before any is written, and each still ends as a step of its own.
  const saved = await Promise.all(['a', 'b', 'c', 'd', 'e', 'f'].map((word) => words.cut(at(word))));
  expect([saved.every(({ status }) => status === 'saved'), disk.get('index.html')]).toEqual([true, `${FILM}abcdef`]);
  expect(said.steps).toHaveLength(6);
});

test('who undoes while a word is being cut means that cut', async () => {
  const { disk, queue, words } = openWords(() => new Promise((settle) => setTimeout(settle)));
  void words.cut(at('a'));
  // The cut has not reached the road yet; the queue knows of it through expect, and so waits for
  // it.
  await queue.settle({ onlyCurrent: true });
  expect(disk.get('index.html')).toBe(`${FILM}a`);
});

test.each(['index.html', 'scene.html'])('words are not put back over a change to %s', async (path) => {
  const { disk, said, words } = openWords((road) => road.disk.set(path, 'theirs'));
  await words.restore(at('a'));
  expect([disk.get(path), said.steps]).toEqual(['theirs', []]);
  expect(said.told).toEqual([`Could not put back those words: ${path} changed while the edit was made. Try again.`]);
});

test('new words go into the film as it is once they are spoken', async () => {
  const { disk, said, words } = openWords(({ append }) => append('!'));
  expect([await words.fix(at('old'), 'no'), await words.fix(at('old'), 'new')]).toEqual([
    { kind: 'not' },
    { kind: 'done' },
  ]);
  // Both calls append "!" while speaking, even the refused one. The audio stands after both marks,
  // so it was put into the text as it was after the speaking, not before.
  expect(disk.get('index.html')).toBe(`${FILM}!!new.wav`);
  expect([said.steps.at(-1), said.told]).toEqual(['Fix old → new', ['No voice.']]);
});

// The columns are now, base, wanted and merged. In the first row "a" was added by others and "c"
// by this edit, so both stay. In the last, c is missing from what is wanted and goes, while a
// keeps the other's value because this edit left it alone.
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
