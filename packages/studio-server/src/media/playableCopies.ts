import type { CodecMapEntry } from '@vantora/core/marks.ts';
import { PROXY_CACHE_BYTES } from '@vantora/core/limits.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { pictureDecoder, toneMap } from '@vantora/ffmpeg/pictures.ts';
import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { replaceUnder } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { createHash } from 'node:crypto';
import { lstat, readdir, rm, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { readFacts, sideFolder } from '../files/projectFiles.ts';
import { createSharedWork } from './sharedWork.ts';
import { createSlots } from './slots.ts';

type Variant = CodecMapEntry['variant'];

const folder = `${sideFolder}/playable`;
/** A preview is seldom shown larger; the film itself is rendered from the real file. */
const box = { width: 1280, height: 720 };
const atOnce = 2;
const failureHoldsMs = 60_000;
const idleDays = 30;

async function argumentsFor(file: string, { video, audio }: MediaFacts, variant: Variant): Promise<string[]> {
  const fit = `scale=w='min(${box.width},iw)':h='min(${box.height},ih)':force_original_aspect_ratio=decrease:force_divisible_by=2`;
  const pixels = variant === 'vp8' ? 'yuva420p' : 'yuv420p';
  const picture = ['-map', '0:V:0', '-vf', [fit, ...(await toneMap(video)), `format=${pixels}`].join(',')];
  const sound = audio ? ['-map', `0:a:${audio.number}`, '-ac', '2'] : [];
  // A picture that stands alone every half second makes any moment quick to reach.
  const coding =
    variant === 'vp8'
      ? ['-c:v', 'libvpx', '-auto-alt-ref', '0', '-deadline', 'realtime', '-cpu-used', '8', '-crf', '12', '-b:v', '4M', '-threads', '4', '-g', '15', '-c:a', 'libopus'] // prettier-ignore
      : ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '21', '-g', '15', '-c:a', 'aac', '-movflags', '+faststart'];
  return [...fileInput(file, ...pictureDecoder(video)), ...picture, ...sound, ...coding];
}

async function sweep(project: Folder): Promise<void> {
  const names = (await unlessMissing(readdir(join(project, folder)))) ?? [];
  const files = await Promise.all(
    names.map(async (name) => {
      const path = join(project, folder, name);
      const { size, mtimeMs } = await lstat(path);
      return { path, size, usedAt: mtimeMs };
    }),
  );
  let bytes = files.reduce((sum, { size }) => sum + size, 0);
  for (const { path, size, usedAt } of files.toSorted((a, b) => a.usedAt - b.usedAt)) {
    if (bytes <= PROXY_CACHE_BYTES && Date.now() - usedAt < idleDays * 86_400_000) return;
    await rm(path, { force: true });
    bytes -= size;
  }
}

export interface PlayableCopiesParts {
  factsOf: (project: Folder, path: ProjectPath) => Promise<MediaFacts | null>;
  onError: (failure: unknown) => void;
}

/** Copies of films that the browser cannot show, kept beside the project and made once. */
export function createPlayableCopies({ factsOf, onError }: PlayableCopiesParts) {
  const work = createSharedWork<ProjectPath>();
  const inSlot = createSlots(atOnce);
  const failed = new Map<string, { failure: unknown; at: number }>();
  const quit = new AbortController();

  async function make(project: Folder, path: ProjectPath, copy: ProjectPath, variant: Variant, signal: AbortSignal) {
    const media = await factsOf(project, path);
    if (!media?.video) throw new Error(`${path} holds no film.`);
    const args = await argumentsFor(join(project, path), media, variant);
    await replaceUnder(project, copy, (temporary) => runFfmpeg([...args, temporary], { signal, background: true }));
    await sweep(project);
    return copy;
  }

  async function copyOf(
    project: Folder,
    path: ProjectPath,
    variant: Variant,
    signal: AbortSignal,
    { again = false } = {},
  ): Promise<ProjectPath> {
    const facts = await readFacts(project, path);
    if (!facts) throw new Error(`${path} is not there.`);
    const key = JSON.stringify([path, facts.size, facts.modifiedAtMs, variant, box]);
    const name = createHash('sha256').update(key).digest('hex').slice(0, 32);
    const copy = `${folder}/${name}.${variant === 'vp8' ? 'webm' : 'mp4'}`;
    if (await readFacts(project, copy)) {
      const now = new Date();
      await utimes(join(project, copy), now, now); // its age counts from its last use
      return copy;
    }
    const place = join(project, copy);
    const before = failed.get(place);
    if (before && !again && Date.now() - before.at < failureHoldsMs) throw before.failure;
    return work.join(place, signal, (stop) =>
      inSlot(() => make(project, path, copy, variant, stop)).catch((failure: unknown) => {
        if (!stop.aborted) failed.set(place, { failure, at: Date.now() });
        throw failure;
      }),
    );
  }

  return {
    copyOf,
    /** Begins before anybody asks, and goes on when the page that asked is gone. */
    prepare(project: Folder, path: ProjectPath, variant: Variant): void {
      copyOf(project, path, variant, quit.signal).catch((failure: unknown) => {
        if (!quit.signal.aborted) onError(failure);
      });
    },
    end: () => quit.abort(),
  };
}

export type PlayableCopies = ReturnType<typeof createPlayableCopies>;
