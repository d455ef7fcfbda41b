/*
 * Resolves a project path, probes the file and returns it with an id, a frame rate and a size with
 * even sides. Where the source does not pass `probeFitsProxy`, the returned path leads to a copy
 * in `copies`, encoded only if no file of its name is there yet. Id, rate and size are worked out
 * from the source in both cases.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { createHash } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { probeFitsProxy, proxySize } from '../proxies/fitsProxy.ts';
import { makeProxy } from '../proxies/makeProxy.ts';

export const even = (side: number) => Math.max(2, 2 * Math.floor(side / 2));

/** The file itself where its frames can be counted, else a copy of one frame rate. */
export async function workingFile(project: Folder, src: ProjectPath, copies: Folder, signal: AbortSignal) {
  const file = await insideProject(project, src);
  const [{ mtimeMs, size }, { seconds, video }] = await Promise.all([stat(file), probe(file, signal)]);
  const fps = video?.frameRate ?? { num: 30, den: 1 };
  const scale = Math.min(1, proxySize / Math.max(video?.width ?? 1, video?.height ?? 1));
  const facts = {
    id: `${size}:${mtimeMs}`,
    fps,
    width: even((video?.width ?? 2) * scale),
    height: even((video?.height ?? 2) * scale),
  };
  if (await probeFitsProxy(file, fps, signal)) return { ...facts, file };
  // A new size, modification time or rate of the source leads to another name, and so to a fresh
  // copy.
  const name = createHash('sha256').update(`${facts.id}:${fps.num}/${fps.den}`).digest('hex').slice(0, 24);
  const copy = join(copies, `${name}.mp4`);
  const isThere = await stat(copy).then(
    () => true,
    () => false,
  );
  if (!isThere) await makeProxy(file, copy, { fps, signal, ...(seconds && { duration: seconds }) });
  return { ...facts, file: copy };
}
