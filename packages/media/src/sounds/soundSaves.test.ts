/*
 * Pins how found sounds are named and how failed saves are summed up, with plain values and no
 * network or disk.
 */
import { expect, test } from 'vitest';
import { type FoundSound, soundFileName, summarizeSoundSaves } from './soundSaves.ts';

const sound = (more: Partial<FoundSound> = {}): FoundSound => ({ audio_url: 'https://a.test/b.MP3?x=1', ...more });

// Stars turn into a space, which trims to nothing, hence `sound`. A given `ext` goes before the
// address's own ending, which is lowered from `.MP3`.
test.each([
  [{ name: 'Door / slam.wav' }, 'Door slam.mp3'],
  [{ name: '★★★' }, 'sound.mp3'],
  [{ name: '..hidden', ext: '.ogg' }, 'hidden.ogg'],
  [{ name: 'é'.repeat(100) }, `${'é'.repeat(80)}.mp3`],
  [{ audio_url: 'https://a.test/page' }, null],
])('a sound %j is saved as %s', (more, name) => expect(soundFileName(sound(more))).toBe(name));

test('each sound that was not saved is told with its reason', () => {
  const [first, second] = [sound({ name: 'one' }), sound({ name: 'two' })];
  const failure = new Error('closed');
  const saves = [
    { status: 'rejected', reason: 'full' },
    { status: 'rejected', reason: failure },
    { status: 'fulfilled', value: null },
  ] as const;
  // By place the second failure would be `first`; `two.mp3` shows that `soundOf` goes before the
  // place.
  const answer = summarizeSoundSaves(saves, [first, first, first], {
    isShutOut: (reason) => reason === failure,
    soundOf: (reason) => (reason === failure ? second : undefined),
  });
  const shut = { name: 'two.mp3', answer: 'closed' };
  expect(answer).toEqual({
    found: [],
    notSaved: [{ name: 'one.mp3', answer: 'full' }, shut],
    shutOut: [shut],
    failed: 'full',
  });
});
