import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { mixOf } from '@vantora/ffmpeg/mixOf.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { createSameContent } from '@vantora/media/sameContent.ts';
import { takeCopy } from '@vantora/media/takeCopy.ts';
import type { Speaker, TrackKind } from '@vantora/studio-contracts/podcast/trackHandoff.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { cloneCopy } from '@vantora/system/files/cloneCopy.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { isTemporaryName, makeFolders, replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { projectNameKey } from '@vantora/system/paths/pathKey.ts';
import { lstat, readdir, rm, stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { byName, kindOfRecording } from '../session/sessionLayout.ts';
import { speakerOf } from './trackName.ts';

/**
 * A session that was recorded far apart: a folder for each speaker with what was downloaded of them. When all is there, their
 * microphones stand in a folder of their own, under names that a session knows as a recorder's.
 */
const micFolder = 'Mic tracks';
const mostAlike = 999;
const dayMs = 24 * 60 * 60_000;

interface Found {
  path: string;
  size: number;
  kind: TrackKind | undefined;
}

/** When it was begun; nothing for one of another day, whose downloads nobody means any more. */
export async function beganToday(session: Folder): Promise<Epoch | undefined> {
  const began = (await unlessMissing(stat(session)))?.birthtimeMs;
  return began !== undefined && Date.now() - began < dayMs ? began : undefined;
}

async function filesIn(folder: Folder): Promise<Found[]> {
  const names = (await unlessMissing(readdir(folder))) ?? [];
  const found = names
    .filter((name) => !name.startsWith('.'))
    .map(async (name) => {
      const path = join(folder, name);
      const facts = await unlessMissing(lstat(path));
      return facts?.isFile() && facts.size > 0 ? [{ path, size: facts.size, kind: kindOfRecording(name) }] : [];
    });
  return (await Promise.all(found)).flat();
}

/** Copies a download into its speaker's folder; nothing is ever replaced there. */
export async function stageTrack(session: Folder, file: string, signal?: AbortSignal): Promise<void> {
  const name = basename(file);
  const named = speakerOf(name);
  if (named === undefined) throw new Refusal("That file's name doesn't say whose track it is.");
  const isTaken = projectNameKey(named) === projectNameKey(micFolder);
  const folder = join(session, isTaken ? `${named} 2` : named);
  await makeFolders(folder);
  // Where the app was ended in the middle of a copy.
  for (const left of (await readdir(folder)).filter(isTemporaryName)) await rm(join(folder, left), { force: true });
  // The same recording twice would be two pictures of one moment.
  if ((await createSameContent(await filesIn(folder)).find(file)) !== file) return;
  const ending = extname(name);
  for (let number = 0; number <= mostAlike; number++) {
    const free = join(folder, number === 0 ? name : `${basename(name, ending)} (${number})${ending}`);
    if (await unlessMissing(lstat(free))) continue;
    await replaceWhole(free, (temporary) => takeCopy(file, temporary, { signal }), { exclusive: true });
    return;
  }
  throw new Refusal('Too many files with that name in the session folder.');
}

async function tracksOfSpeakers(session: Folder) {
  const entries = (await unlessMissing(readdir(session, { withFileTypes: true }))) ?? [];
  const names = entries
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.') && entry.name !== micFolder)
    .map(({ name }) => name);
  return Promise.all(
    names.toSorted(byName).map(async (name) => {
      const files = await filesIn(join(session, name));
      // Of two the smaller one has broken off.
      const largest = (wanted: TrackKind) =>
        files.filter(({ kind }) => kind === wanted).toSorted((a, b) => b.size - a.size)[0]?.path;
      return { name, video: largest('video'), audio: largest('audio') };
    }),
  );
}

export async function listSpeakers(session: Folder): Promise<Speaker[]> {
  const speakers = await tracksOfSpeakers(session);
  return speakers.map(({ audio, name, video }) => ({ name, video: video !== undefined, audio: audio !== undefined }));
}

/**
 * Makes the recorder's tracks of the speakers' own sound, with a mix of all. Answers how many: none where somebody who is
 * seen has no sound of their own, since the others would then pass for all that is heard.
 */
export async function makeMicTracks(session: Folder, signal?: AbortSignal): Promise<number> {
  const folder = join(session, micFolder);
  await rm(folder, { recursive: true, force: true });
  const seen = (await tracksOfSpeakers(session)).filter(({ video }) => video !== undefined);
  const sounds = seen.flatMap(({ audio }) => audio ?? []);
  if (sounds.length === 0 || sounds.length < seen.length) return 0;
  for (const [at, sound] of sounds.entries())
    await cloneCopy(sound, join(folder, `Zozirirud_Tr${at + 1}${extname(sound)}`));
  if (sounds.length > 1) {
    const inputs = sounds.flatMap((sound) => fileInput(sound));
    // Without "level" what was held down would be brought up to the full again.
    const mix = ['-filter_complex', `${mixOf(sounds.length)},alimiter=limit=0.95:level=0`];
    const coding = ['-c:a', 'pcm_s16le', '-rf64', 'auto'];
    await replaceWhole(join(folder, 'Zozirirud_LR.wav'), (temporary) =>
      runFfmpeg([...inputs, ...mix, ...coding, temporary], { signal }),
    );
  }
  return sounds.length;
}
