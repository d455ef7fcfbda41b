import { openPayer } from '@vantora/account/paying/openPayer.ts';
import { copyFile, mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { hear } from '../../../../dev/speech/hear.ts';
import { createAvatarLibrary } from './avatarLibrary.ts';
import { makeAvatarVideo } from './avatarVideo.ts';

test('a presenter is found by name or shown by picture, and speaks a script that is paid once and comes though the avatar is gone', async () => {
  const house = await openHouse();
  const project = await mkdtemp(join(tmpdir(), 'avatars-'));
  onTestFinished(async () => {
    await house.close();
    await rm(project, { recursive: true, force: true });
  });
  await mkdir(join(project, 'assets'));
  const [address, token] = [house.address, house.token()];
  const payer = openPayer({
    access: async () => ({
      token,
      owner: 'ada',
      named: null,
      zentrik: address,
      zentrikApi: address,
      snipfoldApi: address,
    }),
    address: async () => address,
    ownKey: async () => undefined,
    keyRejected: () => undefined,
    plan: async () => ({ subscribed: true, canPay: true, spend: new Set(['avatar_video']), free: new Set(), left: 9 }),
    forgetPlan: () => undefined,
    confirmed: async () => true,
  });
  const { signal } = new AbortController();
  const library = createAvatarLibrary({ payer: () => payer, who: () => 'ada' });
  const find = async (words: string) => {
    const found = await library.find({ words, limit: 24, offset: 0 }, signal);
    if ('answer' in found) throw new Error(found.answer);
    return found;
  };
  const { page } = await find('lin');
  expect(page.map(({ name }) => name)).toEqual(['Lin']);
  expect(await library.pictureOf(page[0]!, signal)).toBeInstanceOf(Buffer);
  expect(await find('nobody')).toMatchObject({ more: false, note: expect.stringContaining('by picture') });
  expect(await library.chooseLook(page[0]!.id, { aspect: '9:16' }, signal)).toMatchObject({ id: 'avatar2-portrait' });

  const wish = { script: 'one two three', avatar_group_id: page[0]!.id, aspect_ratio: '16:9' };
  let isThere = true;
  const speak = (waitMs: number) =>
    makeAvatarVideo(
      project,
      wish,
      { callKey: 'hello', signal, waitMs },
      {
        payer: () => payer,
        library: {
          chooseLook: async (...asked) => (isThere ? library.chooseLook(...asked) : { answer: 'It has no look.' }),
        },
        serviceAddress: async () => address,
        async importFile(_project, file, name) {
          await copyFile(file, join(project, 'assets', name));
          return `assets/${name}`;
        },
        pollMs: 50,
      },
    );
  expect(await speak(0)).toMatchObject({ status: 'processing' });
  isThere = false;
  const made = await speak(60_000);
  if (!('path' in made)) throw new Error(made.answer);
  expect((await hear(join(project, made.path))).map(({ word }) => word)).toEqual([1, 2, 3]);
  expect(await speak(60_000)).toEqual(made);
  const paid = (await (await fetch(`${address}/dev/ledger`)).json()) as { item: string }[];
  expect(paid.map(({ item }) => item)).toEqual(['/v3/videos']);
});
