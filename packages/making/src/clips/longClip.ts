import { countFrames } from '@vantora/ffmpeg/pieces/joinClips.ts';
import { infoOf } from '@vantora/ffmpeg/pieces/videoInfo.ts';
import { probe, type VideoFacts } from '@vantora/ffmpeg/probe.ts';
import type { LookAt } from '@vantora/footage/faces/face.ts';
import { overlapSeconds, planClip } from '@vantora/studio-contracts/making/clipChain.ts';
import type { MadeFile, VideoRequest } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { readVideoPicture } from '@vantora/studio-server/media/videoPicture.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { keepJoinedRecipe, linkToRecipe } from '../clipRecipe.ts';
import type { Brought } from '../orders.ts';
import type { ReferencePart } from '../references/referenceParts.ts';
import type { ChainPiece } from './clipBody.ts';
import { importJoined, type ImportParts, type Several } from './importJoined.ts';
import { watchLikeness } from './likenessWatch.ts';

export interface LongClipParts extends ImportParts {
  /** Makes one piece, or finds it again. `start`: the picture that it begins with. */
  take: (at: number, piece: ChainPiece, start: ReferencePart | undefined) => Promise<Brought>;
  /** Nothing where faces cannot be looked at. */
  lookAt: LookAt | undefined;
}

interface Kept {
  path: ProjectPath;
  video: VideoFacts;
  fps: number;
  /** In all, and as many as are shown. */
  length: number;
  frames?: number;
}

/**
 * A clip that is longer than the model makes at once: pieces, each of which begins with a picture of the one before. What is
 * there when it stops is a clip too, and can be continued.
 */
export async function makeLongClip(
  project: Folder,
  wish: VideoRequest,
  { lookAt, take, ...parts }: LongClipParts,
): Promise<Several> {
  const plan = planClip(wish);
  if ('answer' in plan) return { row: { state: 'failed', message: plan.answer }, isWhole: false };
  const { signal } = parts;
  const made: MadeFile[] = [];
  const kept: Kept[] = [];
  const keep = async (path: ProjectPath) => {
    const facts = await probe(await insideProject(project, path), signal);
    const info = infoOf(facts);
    kept.push({ path, video: facts.video!, fps: info.fps, length: countFrames(info) });
  };
  if (wish.continue_from !== undefined) await keep(wish.continue_from);
  const photos = [...(wish.references ?? []), ...(wish.image === undefined ? [] : [wish.image])];
  const files = await Promise.all(photos.map(async (path) => insideProject(project, path)));
  const likeness = lookAt && photos.length > 0 ? watchLikeness(lookAt, files, signal) : undefined;
  let stopped = '';
  let base: Seconds = 0;

  for (const [at, piece] of plan.pieces.entries()) {
    const last = kept.at(-1);
    const frames = last && Math.max(1, last.length - Math.round(overlapSeconds * last.fps));
    const start = last && (await pictureAt(project, last, frames! - 1, signal));
    const isLast = at === plan.pieces.length - 1;
    const taken = await take(at, { ...piece, isLast, fromPhotos: likeness?.resetNext() ?? false }, start);
    if (taken.state !== 'done') {
      if (taken.state === 'waiting' || !made.length) return { row: { ...taken, files: made }, isWhole: false };
      const name = `Piece ${at + 1} of ${plan.pieces.length}`;
      stopped = taken.cause === 'never_sent' ? `${name} was not begun.` : `${name} was not made: ${taken.message}`;
      break;
    }
    if (last) last.frames = frames!;
    if (last && !made.length) base = secondsOf([last]);
    made.push(taken.files[0]!);
    await keep(taken.files[0]!.path);
    const { fps, length, path } = kept.at(-1)!;
    if (plan.pieces.length > 1) await likeness?.measure(await insideProject(project, path), length / fps);
  }
  if (kept.length === 1 && !stopped) return { row: { state: 'done', files: made }, isWhole: true };

  const target = base + plan.seconds;
  const seconds = Math.min(target, secondsOf(kept));
  const isOne = kept.length === 1;
  const joined = isOne ? made[0]! : await joinKept(project, wish, kept, { seconds, id: made.at(-1)!.job }, parts);
  const left = Math.max(5, Math.ceil(target - seconds));
  const unfinished = `${stopped} The clip so far is ${Number(seconds.toFixed(2))} s. To go on, call video.generate with continue_from "${joined.path}" and about ${left} s still to make.`;
  const message = [stopped && unfinished, likeness?.report()].filter(Boolean).join(' ');
  const all = isOne ? made : [joined, ...made];
  return { row: { state: 'done', files: all, ...(message && { message }) }, isWhole: !stopped };
}

/** Of the take that they make together: the first picture of each but the first is that which it began with. */
const secondsOf = (kept: readonly Kept[]): Seconds =>
  kept.reduce((sum, { fps, frames, length }, at) => sum + ((frames ?? length) - (at ? 1 : 0)) / fps, 0);

async function pictureAt(
  project: Folder,
  { fps, path, video }: Kept,
  frame: number,
  signal: AbortSignal,
): Promise<ReferencePart> {
  const file = await insideProject(project, path);
  const picture = await readVideoPicture(file, video, (frame + 0.5) / fps, { type: 'jpeg', signal });
  return { type: 'base64', media_type: 'image/jpeg', data: picture.toString('base64') };
}

async function joinKept(
  project: Folder,
  request: VideoRequest,
  kept: readonly Kept[],
  { id = 'chain', seconds }: { id: string | undefined; seconds: Seconds },
  parts: ImportParts,
): Promise<MadeFile> {
  const clips = await Promise.all(
    kept.map(async ({ frames, path }) => ({ file: await insideProject(project, path), frames })),
  );
  const name = request.name ?? `Zentrik video ${id.slice(-8)} ${Math.round(seconds)}s`;
  const joined = await importJoined(project, name, { clips, seconds }, parts);
  const pieces = await Promise.all(
    kept.map(async ({ fps, frames, path }) => ({
      ...(await linkToRecipe(project, path)),
      ...{ fps, ...(frames && { frames }) },
    })),
  );
  await keepJoinedRecipe(project, joined, { kind: 'joined', request, seconds, pieces });
  return joined;
}
