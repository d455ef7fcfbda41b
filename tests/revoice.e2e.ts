/*
 * Replaces one voice in a video of two people and listens to the saved result. The setup starts a
 * local house service, points the app at it, and speaks a video and a short recording into the
 * project. The test clones a voice from that recording, picks the second speaker in the dialog,
 * and compares the words and speakers heard in the new file.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { hear } from '../dev/speech/hear.ts';
import { speak } from '../dev/speech/speak.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let app: AppInTab;
beforeAll(async () => {
  house = await openHouse();
  const services = {
    VANTORA_SIGNIN_SITE: house.address,
    VANTORA_FLAGS_HOST: house.address,
    VANTORA_TEST_ACCOUNT: 'ada',
    VANTORA_TEST_KEYCHAIN: '1',
  };
  app = await openAppInTab(
    { Ferry: 'launch' },
    {
      env: services,
      async prepare(projects) {
        await speak(join(projects, 'Ferry/assets/talk.mp4'), '1-6 _1 ^7-12');
        await speak(join(projects, 'Ferry/assets/own.wav'), '1-3');
      },
    },
  );
});
afterAll(async () => {
  // The app goes first because its environment points at the house. The question marks let the
  // house close even when the setup failed before the app was opened.
  await app?.close();
  await house?.close();
});

test('one of two people in a video speaks with another voice, in a new video beside it', async () => {
  const page = app.page();
  await page
    .getByRole('button', { name: /First boat to Holm/ })
    .first()
    .click();
  const shelf = page.getByRole('region', { name: 'Media' });
  await shelf.getByText('talk.mp4').waitFor();
  // The bytes are spread into plain numbers, since a Buffer turned into JSON would be an object
  // and not the array literal that the evaluated string needs.
  const own = [...(await readFile(join(app.projects, 'Ferry/assets/own.wav')))];
  await page.evaluate<unknown>(
    `desktop.voices.clone({ at: 'recording', name: 'Ada', consent: true, bytes: new Uint8Array(${JSON.stringify(own)}) })`,
  );
  await shelf.getByText('talk.mp4').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Re-voice a speaker…' }).click();
  const dialog = page.getByRole('dialog', { name: 'Who should be re-voiced in talk.mp4?' });
  await dialog.getByText('“one two three four five six”').waitFor();
  await dialog.getByRole('checkbox', { name: 'Re-voice Speaker 2' }).click();
  await dialog.getByRole('button', { name: 'Re-voice', exact: true }).click();
  await page.getByRole('button', { name: 'Ada', exact: true }).click();
  await page.getByText('Saved talk (new voice).mp4 to your media').waitFor();
  // Word and speaker are joined below, so the list must run from '1 1' to '12 1': twelve words in
  // order, all under one speaker number.
  const heard = await hear(join(app.projects, 'Ferry/assets/talk (new voice).mp4'));
  // The new voice speaks as high as the second person, who is heard as before.
  expect(heard.map(({ speaker, word }) => `${word} ${speaker}`)).toEqual(
    Array.from({ length: 12 }, (_, at) => `${at + 1} 1`),
  );
});
