/*
 * These tests check that the app turns speech into words, both for a recording added to a film and
 * for a request spoken into the microphone. Two sound files are spoken first: a talk in two voices
 * to upload, and a short one that stands in for the microphone. The first test follows the
 * transcript file beside the recording, and the second goes on in the same app.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { speak } from '../dev/speech/speak.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

const source = mkdtempSync(join(tmpdir(), 'words-e2e-'));
const talk = join(source, 'interview.mp4');
const dictated = join(source, 'dictated.wav');
let house: Awaited<ReturnType<typeof openHouse>>;
let app: AppInTab;
beforeAll(async () => {
  house = await openHouse();
  await speak(talk, '1-20 _1.5 ^21-40');
  await speak(dictated, '5 6 7');
  app = await openAppInTab(
    { Ferry: 'launch' },
    { env: { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' }, microphone: dictated },
  );
});
afterAll(async () => {
  await app.close();
  await house.close();
  rmSync(source, { recursive: true });
});

interface Sidecar {
  audio: string;
  words: { text: string; seat: number }[];
}

test('a recording that comes into a film has its words beside it, and the person may bring their own', async () => {
  const page = app.page();
  const beside = (stem: string) => join(app.projects, `Ferry/assets/${stem}.transcript.json`);
  // No file yet counts as no words, so a poll can go on asking until the transcript is written.
  const heard = (stem: string) =>
    existsSync(beside(stem)) ? (JSON.parse(readFileSync(beside(stem), 'utf8')) as Sidecar).words : [];
  await page
    .getByRole('button', { name: /First boat to Holm/ })
    .first()
    .click();
  const shelf = page.getByRole('region', { name: 'Media' });
  await shelf.getByText('harbour.webp').waitFor();
  await shelf.locator('input[type=file]').setInputFiles(talk);
  await shelf.getByText('interview.mp4').waitFor();
  await expect.poll(() => heard('interview').length).toBe(40);
  // The voice changes after twenty, so the first twenty words have seat 0 and the other twenty
  // seat 1.
  expect(
    heard('interview')
      .map(({ seat }) => seat)
      .join(''),
  ).toBe('0'.repeat(20) + '1'.repeat(20));

  // Words of the person's own take their place.
  const subtitles = join(source, 'interview.srt');
  writeFileSync(subtitles, '1\n00:00:00,000 --> 00:00:02,000\nTheir own words\n');
  await shelf.locator('input[type=file]').setInputFiles(subtitles);
  await expect.poll(() => heard('interview').map(({ text }) => text)).toEqual(['Their', 'own', 'words']);

  // One press for each thing that the person did: words are no steps.
  const undo = page.getByRole('button', { name: 'Undo' });
  await undo.click();
  const isThere = (name: string) => existsSync(join(app.projects, 'Ferry/assets', name));
  await expect.poll(() => isThere('interview.srt')).toBe(false);
  // The second press waits until the first undo has gone through. Two files were added, so two
  // presses must remove both, the subtitles first.
  await expect.poll(() => page.getByRole('button', { name: 'Redo' }).isEnabled()).toBe(true);
  await undo.click();
  await expect.poll(() => isThere('interview.mp4')).toBe(false);
});

test('a request can be spoken', async () => {
  const page = app.page();
  await page.getByRole('button', { name: 'Dictate' }).click();
  await page.getByRole('status', { name: 'Recording' }).waitFor();
  // Gives the recording time to take in some words before it is stopped.
  await page.waitForTimeout(1500);
  await page.getByRole('button', { name: 'Stop and write it down' }).click();
  // Two neighbouring words are enough, in any order: "six seven" passes as well as "five six", so
  // it does not matter where in the file the recording begins.
  await page.getByText(/(five|six|seven) (five|six|seven)/).waitFor();
});
