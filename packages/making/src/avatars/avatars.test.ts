/*
 * Exercises the avatar library, the creations and the usage record together on top of the making
 * test kit. One test follows a single avatar from being found, through a spoken video, to being
 * gone and back again. The steps share a creation id, the paid requests and one usage file, so
 * each builds on what the ones before it left behind.
 */
import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { hear } from '../../../../dev/speech/hear.ts';
import { createCreations } from '../creations.ts';
import { openMaking } from '../making.testkit.ts';
import { createAvatarLibrary } from './avatarLibrary.ts';
import { createAvatarUse, usedFirst } from './avatarUse.ts';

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

  let isThere = true;
  const uses = createAvatarUse(join(project, 'avatar-usage.json'));
  const { generate, list } = createCreations({
    ...{ ...parts, signal, changed: () => undefined, pollMs: 50 },
    avatars: {
      chooseLook: async (...asked) =>
        isThere ? library.chooseLook(...asked, signal) : { answer: 'That avatar has no look ready.' },
      used: async (avatar, video) => uses.note('ada', avatar, video),
    },
  });
  // One id for all calls of `speak`, which makes the later ones repeats of the same creation
  // instead of new ones.
  const id = randomUUID();
  const speak = async (more = {}) => {
    const wish = { kind: 'avatar', prompt: 'one two three', avatar_group_id: page[0]!.id, ...more };
    await generate(project, wish, { id, via: 'ui' });
    return (await list(project))[0]!;
  };
  // Neither refusal may cost anything: after the first real video, `spent` still holds a single
  // entry.
  await expect(speak({ engine: 'zentrik-orrery-6' })).rejects.toThrow("Orrery 6 isn't on yet");
  await expect(speak({ avatar_group_id: undefined })).rejects.toThrow('Name the avatar');
  const { files } = await speak();
  // The script is checked by ear: "one two three" in the prompt is heard in the file as 1, 2, 3.
  expect((await hear(join(project, files[0]!.path))).map(({ word }) => word)).toEqual([1, 2, 3]);
  isThere = false;
  expect((await speak()).files).toEqual(files);
  expect(await spent()).toEqual(['/v3/videos']);
  // Without its file the finished video can't be handed back, so a look is needed again and the
  // missing avatar now matters.
  await rm(join(project, files[0]!.path));
  expect(await speak(), 'thrown away, and wanted again').toMatchObject({ state: 'failed' });
  isThere = true;
  expect(await speak()).toMatchObject({ state: 'done' });
  expect(await spent()).toHaveLength(2);

  const counts = async () => (await uses.of('ada')).avatar2?.count;
  // Three calls of `speak` came back with a video, but one of them returned the earlier files, so
  // the count is 2.
  expect(await counts()).toBe(2);
  // Noting the same video twice adds one use: 2 becomes 3, not 4.
  await uses.note('ada', 'avatar2', 'again');
  await uses.note('ada', 'avatar2', 'again');
  expect([await counts(), usedFirst([{ id: 'avatar1' }, { id: 'avatar2' }], await uses.of('ada'))[0]!.id]).toEqual([
    3,
    'avatar2',
  ]);
});
