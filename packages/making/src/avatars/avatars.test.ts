import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { hear } from '../../../../dev/speech/hear.ts';
import { openMaking } from '../making.testkit.ts';
import { createAvatarLibrary } from './avatarLibrary.ts';
import { makeAvatarVideo } from './avatarVideo.ts';

test('a presenter is found by name or shown by picture, and speaks a script that is paid once and comes though the avatar is gone', async () => {
  const { close, parts, project, spent } = await openMaking();
  onTestFinished(close);
  const { signal } = new AbortController();
  const library = createAvatarLibrary({ payer: parts.payer, who: () => 'ada' });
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
        ...parts,
        library: {
          chooseLook: async (...asked) => (isThere ? library.chooseLook(...asked) : { answer: 'It has no look.' }),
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
  expect(await spent()).toEqual(['/v3/videos']);
  await rm(join(project, made.path));
  isThere = true;
  expect(await speak(60_000), 'thrown away, and wanted again').toMatchObject({ path: expect.any(String) });
  expect(await spent()).toHaveLength(2);
});
