import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { Folder, ProjectPath, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { probe, type VideoFacts } from '@vantora/ffmpeg/probe.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createHash } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, posix } from 'node:path';
import type { LookAt } from '../faces/face.ts';
import { motionEngine } from '../seams/joinEngine.ts';
import { makeJoins } from '../seams/makeJoins.ts';
import type { Seam } from '../seams/planSeams.ts';
import { conformTake, evenSize } from './conformTake.ts';
import { matchLook } from './matchLook.ts';
import type { SubjectOf } from './personMatte.ts';

/** Also says of a take that it has the footage's framing. */
const FIT = '-fit.mp4';
const LOOK = '-look.mp4';
const joinFrames = 8;

export interface TakeRequest {
  /** The footage that the take stands in, from this second of it, and until that one. */
  src: ProjectPath;
  at: Seconds;
  to?: Seconds | undefined;
  /** How much closer the take is. */
  punch?: number | undefined;
}

interface TakeOptions {
  lookAt: LookAt;
  /** Tells a person from the room behind them, where something here can. */
  subjectOf?: SubjectOf | undefined;
  /** Brings a finished file into the project's assets, under that name or one like it. */
  place: (file: string, name: string) => Promise<ProjectPath>;
  signal: AbortSignal;
}

export interface FittedTake {
  path: ProjectPath;
  /** Short clips that lead into the take and out of it. */
  joins?: { in: ProjectPath | null; out: ProjectPath | null; why?: string };
}

/** Gives a take the framing and the colours of its footage. A step that fails is reported, and leaves the take as it was. */
export async function fitTake(
  project: Folder,
  take: ProjectPath,
  request: TakeRequest,
  options: TakeOptions,
): Promise<FittedTake> {
  const { punch = 1, src } = request;
  const source = await insideProject(project, src);
  const { video } = await probe(source, options.signal);
  if (!video) return { path: take };
  let path = take;
  if (isPlain(take) && !take.endsWith(FIT)) {
    path = await step(project, path, FIT, 'takeConform', options, async (file, output) => {
      await conformTake(file, output, { like: video, punch, signal: options.signal });
      return true;
    });
    path = await step(project, path, LOOK, 'takeLook', options, (file, output) =>
      matchLook(file, output, { source, at: request.at, ...options }),
    );
  }
  if (request.to === undefined || request.punch === undefined) return { path };
  if (!isPlain(path)) return { path, joins: { in: null, out: null, why: 'a WebM keeps its transparency' } };
  return { path, joins: await punchJoins(project, path, video, { ...request, to: request.to }, options) };
}

const isPlain = (path: ProjectPath) => /\.mp4$/i.test(path);

/** `make` answers false where there is nothing to change. */
async function step(
  project: Folder,
  path: ProjectPath,
  ending: string,
  place: string,
  { place: bringIn, signal }: TakeOptions,
  make: (file: string, output: string) => Promise<boolean>,
): Promise<ProjectPath> {
  const scratch = await mkdtemp(join(tmpdir(), 'vna-take-'));
  try {
    const made = join(scratch, 'take.mp4');
    if (!(await make(await insideProject(project, path), made))) return path;
    const stem = posix.basename(path).replace(/\.mp4$/i, '');
    return await bringIn(made, `${stem}${ending}`);
  } catch (failure) {
    signal.throwIfAborted();
    noteError(failure, place);
    return path;
  } finally {
    await rm(scratch, { recursive: true, force: true });
  }
}

/** The step closer happens within a third of a second, not from one frame to the next. */
async function punchJoins(
  project: Folder,
  take: ProjectPath,
  video: VideoFacts,
  { at, src, to }: TakeRequest & { to: Seconds },
  { lookAt, signal }: TakeOptions,
): Promise<NonNullable<FittedTake['joins']>> {
  const facts = await probe(await insideProject(project, take), signal);
  const [fps, takeFps] = [video.frameRate ?? { num: 30, den: 1 }, facts.video?.frameRate ?? { num: 30, den: 1 }];
  const size: Size = evenSize(video);
  const half = (joinFrames * fps.den) / fps.num / 2;
  const length = Math.min(to - at, facts.seconds ?? to - at);
  const end = (rel: ProjectPath, rate: FrameRate, second: Seconds) => ({
    ...{ rel, id: rel, fps: rate },
    frame: Math.max(0, Math.round((second * rate.num) / rate.den)),
  });
  const seamOf = (a: Seam['a'], b: Seam['b'], start: Seconds): Seam => ({
    key: createHash('sha256')
      .update(JSON.stringify([a, b, size, motionEngine.model]))
      .digest('hex')
      .slice(0, 24),
    ...{ a, b, start, fps, frames: joinFrames, crop: null, track: 0, overWords: [], cut: [a, b] },
  });
  const seams = [
    seamOf(end(src, fps, at - half), end(take, takeFps, half), at - half),
    seamOf(end(take, takeFps, length - half), end(src, fps, to + half), to - half),
  ];
  const { failed, made } = await makeJoins(project, seams, {
    ...{ engine: motionEngine, lookAt, signal, ...size },
    where: (rel) => insideProject(project, rel),
  });
  signal.throwIfAborted();
  const [into, out] = seams.map((seam) => made.find((one) => one.seam === seam)?.file ?? null);
  return { in: into!, out: out!, ...(failed[0] && { why: failed[0].why }) };
}
