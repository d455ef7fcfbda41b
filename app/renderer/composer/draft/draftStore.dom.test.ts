/*
 * Takes a draft out of its box and then gives it back, moves it to another project or reads it
 * from storage again, and follows file tokens whose copies arrive, fail or are unknown. The
 * stores, the copies and `localStorage` outlive a single test.
 */
import { afterEach, expect, test } from 'vitest';
import { plainWords } from '../references/promptReference.ts';
import { draftOf, forgetDraft, moveDraft, takeDraft } from './draftStore.ts';
import { copyToken, settleCopies, updateCopies } from './fileCopies.ts';

// Forgetting drops the store in memory as well as its stored text, so the next test starts with an
// empty box.
afterEach(() => ['/a', '/b'].forEach(forgetDraft));

const row = (id: string) => ({ id, label: id, instruction: '', target: null });

test('what could not be sent stands before what was written since, all of it', () => {
  draftOf('/a').setState({ words: 'first', rows: [row('one')] });
  const taken = takeDraft('/a');
  draftOf('/a').setState({ words: 'since', rows: [row('two')] });
  taken.giveBack(taken.rows);
  expect(draftOf('/a').getState()).toMatchObject({ words: 'first\nsince', rows: [{ id: 'one' }, { id: 'two' }] });
});

test('a draft goes with its project, and is written where it stands then', () => {
  draftOf('/a').setState({ words: 'mine' });
  moveDraft('/a', '/b');
  draftOf('/b').setState({ words: 'mine still' });
  // The time of each text is stored under a key with another prefix, so the filter sees the texts
  // alone.
  expect(Object.keys(localStorage).filter((key) => key.startsWith('vna-chat-draft'))).toEqual(['vna-chat-draft:/b']);
  expect(draftOf('/a').getState().words).toBe('');
});

test('what is on its way comes back to a project that has moved, and to the next page', () => {
  draftOf('/a').setState({ words: 'first', rows: [row('one')] });
  const taken = takeDraft('/a');
  moveDraft('/a', '/b');
  // The move left no store in memory for `/a`, so this text is parsed afresh there, as after a
  // reload. What was `leaving` is then merged into the box.
  localStorage.setItem('vna-chat-draft:/a', localStorage.getItem('vna-chat-draft:/b')!);
  expect(draftOf('/a').getState()).toMatchObject({ words: 'first', rows: [{ id: 'one' }], leaving: [] });
  // `taken` holds the store itself and not its path, so the words reach `/b`.
  taken.giveBack(taken.rows);
  expect(draftOf('/b').getState()).toMatchObject({ words: 'first', leaving: [] });
  takeDraft('/b').sent();
  expect(localStorage.getItem('vna-chat-draft:/b')).toBeNull();
});

test('words wait for their files; a file that failed is taken out, one that came stands by its place', async () => {
  const file = new File([''], 'boat.png');
  // `lost` gets a copy id that the map does not know, which counts as failed.
  const [came, failed, lost] = [
    copyToken(file, Promise.resolve('assets/boat (2).png')),
    copyToken(file, Promise.reject(new Error('full'))),
    copyToken(file).replace(/"copy":"[^"]+/, '"copy":"of an earlier page'),
  ];
  expect(plainWords(await settleCopies(`a ${came}`))).toBe('a @boat (2).png');
  await expect(settleCopies(`b ${failed}`)).rejects.toThrow('full');
  expect(plainWords(updateCopies(`${failed}c${lost}`))).toBe('c');
});
