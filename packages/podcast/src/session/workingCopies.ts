import { DISK_FLOOR, freeBytesAt } from '@vantora/exports/room.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { makeProxy, type ProxyPart } from '@vantora/footage/proxies/makeProxy.ts';
import { toRational } from '@vantora/studio-contracts/exports/frameRate.ts';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { CameraRecord, SessionFile, SessionPath } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { soundOf } from '@vantora/words/sound/energies.ts';
import { stat, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { cameraCopy, soundCopy } from '../projectPaths.ts';

/** What the project's pages play, and all that looks at pictures reads, in place of a recording. */
export interface WorkingCopy {
  path: ProjectPath;
  rel: SessionPath;
  /** The recordings that it is made from; several are mixed. */
  from: SessionPath[];
  camera?: { name: string; fps: number; file: SessionFile };
}

export function workingCopiesOf(record: Pick<CameraRecord, 'analysis' | 'folder'>) {
  const { cameras, session, takes } = record.analysis;
  const videos = cameras.flatMap(({ fps, name, runs }) =>
    runs.flat().map((file): WorkingCopy => {
      const { rel } = file;
      return { path: cameraCopy(record, rel), rel, from: [rel], camera: { name, fps, file } };
    }),
  );
  const sounds = session.audio.map(({ rel }, at): WorkingCopy => {
    const from = takes[0]?.mixes[at] ?? [rel];
    return { path: soundCopy(record, rel), rel, from };
  });
  return [...videos, ...sounds];
}

/** One that is older than its recording shows another take of it. */
export async function isMade(project: Folder, session: Folder, { from, path }: WorkingCopy): Promise<boolean> {
  const made = await unlessMissing(stat(join(project, path)));
  const sources = await Promise.all(from.map((rel) => unlessMissing(stat(join(session, rel)))));
  return made !== undefined && made.size > 0 && sources.every((source) => !source || source.mtimeMs <= made.mtimeMs);
}

/** What a second takes at most, in bytes. */
const videoBytes = 1_500_000;
const soundBytes = 32_000;

/** Refuses before the first copy rather than in the middle of the last one. */
export async function assertRoom(project: Folder, session: Folder, copies: readonly WorkingCopy[]): Promise<void> {
  const needs = copies.map(async ({ camera, from }) => {
    const bytes = (await unlessMissing(stat(join(session, from[0]!))))?.size ?? 0;
    return Math.min(bytes, camera ? camera.file.duration * videoBytes : (bytes / 200_000) * soundBytes);
  });
  const need = (await Promise.all(needs)).reduce((sum, bytes) => sum + bytes, 0);
  const more = need + DISK_FLOOR - (await freeBytesAt(project).catch(() => Infinity));
  if (more <= 0) return;
  const words = `${fileSize(more, Math.ceil)} more is needed`;
  throw new Refusal(`There isn't enough room for small copies of the recordings: ${words}. Free up space, then go on.`);
}

interface Making {
  signal: AbortSignal;
  onPart: (part: ProxyPart) => void;
}

export async function makeWorkingCopy(copy: WorkingCopy, session: Folder, target: string, making: Making) {
  const files = copy.from.map((rel) => join(session, rel));
  const { camera } = copy;
  if (camera)
    await makeProxy(files[0]!, target, { fps: toRational(camera.fps), duration: camera.file.duration, ...making });
  else await makeSound(files, target, making.signal);
  // A camera's clock may be hours ahead: its copy must not pass for that of an older take.
  const times = await Promise.all(files.map(async (file) => (await stat(file)).mtimeMs));
  const latest = Math.ceil(Math.max(...times)) + 1;
  if (latest > Date.now()) await utimes(target, latest / 1000, latest / 1000);
}

async function makeSound(files: readonly string[], target: string, signal: AbortSignal) {
  const { audio } = await probe(files[0]!, signal);
  // A camera's own sound is one that pages play already.
  const isReady = files.length === 1 && audio?.codec === 'aac';
  const made = isReady
    ? [...fileInput(files[0]!), '-map', `0:a:${audio.number}`, '-c', 'copy']
    : [...soundOf(files), '-ar', '48000', '-ac', '2', '-c:a', 'aac', '-b:a', '256k'];
  await replaceWhole(target, (temporary) =>
    runFfmpeg([...made, '-movflags', '+faststart', '-f', 'mp4', temporary], { signal }),
  );
}
