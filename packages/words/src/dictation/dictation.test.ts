/*
 * Dictates spoken takes against a development service and checks the text, the metrics and the
 * sentence shown on failure. The service and the takes are made once, before the first test, and
 * shared by the cases below. A case that wants trouble first places an order with the service, and
 * only then starts its dictation, so the order is waiting when the request comes. The last test
 * needs no service: it checks the words for failed uploads.
 */
import type { ReportFields } from '@vantora/system/reports/record.ts';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { speak } from '../../../../dev/speech/speak.ts';
import { uploadFailureWords } from '../speech/uploadFailure.ts';
import { transcribeDictation } from './transcribeDictation.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
/**
 * `first` and `second` are filled in `beforeAll`; `noise` stays as it is, bytes that hold no
 * audio, so that encoding them fails.
 */
const takes = { first: Buffer.alloc(0), second: Buffer.alloc(0), noise: Buffer.from('no sound') };
beforeAll(async () => {
  house = await openHouse();
  const folder = await mkdtemp(join(tmpdir(), 'vna-takes-'));
  for (const [name, said] of [
    ['first', '1-3'],
    ['second', '^4-5'],
  ] as const) {
    await speak(join(folder, `${name}.ogg`), said);
    takes[name] = await readFile(join(folder, `${name}.ogg`));
  }
  // Both takes are in memory by now, so the folder can go before the tests run.
  await rm(folder, { recursive: true });
});
afterAll(() => house.close());

/**
 * `what` is spread last, so a case can also name another path than the audio one.
 */
const order = (what: object) =>
  fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify({ path: '/v3/audio', ...what }) });

// `told` lists only the metrics that matter to a row, and a row with `refused` expects that
// sentence instead of a text.
test.each<{ why: string; take?: keyof typeof takes; wrong?: object; text?: string; told?: object; refused?: string }>([
  { why: "the maker's model", text: 'one two three', told: { model: 'zentrik-hark-1', transport: 'inline' } },
  {
    why: 'it does not know the language',
    take: 'second',
    text: 'four five',
    told: { model: 'scribe-v2', fallback: 'language' },
  },
  { why: 'it is down', wrong: { how: 'refuse', status: 503 }, text: 'one two three', told: { fallback: 'service' } },
  { why: 'its answer is lost', wrong: { how: 'drop' }, text: 'one two three', told: { fallback: 'offline' } },
  {
    why: 'the sound is wanted as a file',
    wrong: { how: 'refuse', status: 413 },
    text: 'one two three',
    told: { transport: 'asset' },
  },
  { why: 'no sound', take: 'noise', refused: "This recording couldn't be read. Record again." },
  { why: 'signed out', wrong: { how: 'refuse', status: 401 }, refused: 'Sign in to dictate.' },
])('dictating: $why', async ({ refused, take = 'first', text, told = {}, wrong }) => {
  if (wrong) await order(wrong);
  const metrics: ReportFields = {};
  const { signal } = new AbortController();
  const access = async () => ({ address: house.address, token: house.token() });
  // Not awaited yet, so that the same promise can be checked for its rejection or for its value.
  const dictating = transcribeDictation({ access, who: () => 'ada', signal, metrics }, takes[take]);
  if (refused) return expect(dictating).rejects.toThrow(refused);
  expect(await dictating).toMatchObject({ text });
  expect(metrics).toMatchObject({ audio_seconds: expect.any(Number), ...told });
});

test('an answer for an account that has signed out meanwhile is never used', async () => {
  let who: string | undefined = 'ada';
  const access = async () => {
    // The account goes 100 ms after access is asked for, while the answer is held back for 500 ms.
    // The change so falls between request and answer, where only the check after the work can
    // notice it.
    setTimeout(() => (who = undefined), 100);
    return { address: house.address, token: house.token() };
  };
  await order({ how: 'delay', seconds: 0.5 });
  const dictating = transcribeDictation(
    { access, who: () => who, signal: new AbortController().signal, metrics: {} },
    takes.first,
  );
  await expect(dictating).rejects.toThrow('Sign in changed. Record again with your current account.');
});

test.each([
  [Object.assign(new Error(''), { name: 'TimeoutError' }), 'The audio upload took too long and was stopped.'],
  [Object.assign(new Error(''), { name: 'AbortError' }), 'The audio upload was stopped.'],
  [new Error("Zentrik's storage refused it."), "Zentrik's storage refused it."],
  [new TypeError('fetch failed'), "Couldn't upload the audio. Check your connection and try again."],
  ['no room', "Couldn't upload the audio: no room"],
])('an upload that fails tells why: %s', (failure, words) => {
  expect(uploadFailureWords(failure, 'audio')).toContain(words);
});
