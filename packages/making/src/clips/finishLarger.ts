/*
 * Makes a clip again at a larger size from its recipe, and tells beforehand what that costs.
 * `readTakes` gives the takes and how they fit together; the takes are ordered side by side, and
 * only when all are done are they joined, from the innermost parts outwards, or handed to the
 * re-performance. The files already made go along in the result, also when a later step is
 * refused.
 */
import type { MadeFile, VideoRequest } from '@vantora/studio-contracts/making/creations.ts';
import { videoPrice } from '@vantora/studio-contracts/making/prices.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import { posix } from 'node:path';
import { bodyAgain, keepJoinedRecipe, linkToRecipe } from '../clipRecipe.ts';
import type { Brought } from '../orders.ts';
import { finishReperformed, type LargerPerformance } from '../reperform/finishReperformed.ts';
import { importJoined, type ImportParts, type Several } from './importJoined.ts';
import { finishedSize, type Part, readTakes, type Take } from './recipeTakes.ts';

interface LargerParts extends ImportParts {
  /** Makes one piece, or finds it again. `key` names it, whoever asks for it. */
  take: (key: string, body: () => Promise<object>) => Promise<Brought>;
  /** Nothing where faces cannot be looked at. */
  performance: LargerPerformance | undefined;
}

/**
 * The same clip in more detail. Nothing is blown up: each of its takes is ordered once more with the same request and seed,
 * and they are joined as before.
 */
export async function finishLarger(
  project: Folder,
  clip: ProjectPath,
  request: VideoRequest,
  { performance, take, ...parts }: LargerParts,
): Promise<Several> {
  const failed = (message: string, files: MadeFile[] = []): Several => ({
    row: { state: 'failed', message, files },
    isWhole: false,
  });
  const found = await readTakes(project, clip, { canCheckFaces: performance !== undefined });
  if ('answer' in found) return failed(found.answer);
  const { recipePath, takes, whole } = found;
  // The key holds size, recipe and position, so asking again for the same clip names the same
  // pieces. The size is set after the stored body is spread, and so replaces the resolution in it.
  const brought = await Promise.all(
    takes.map(({ body, seed }, at) =>
      take(`${finishedSize} ${recipePath} ${at}`, async () => ({
        ...(await bodyAgain(project, body)),
        resolution: finishedSize,
        ...(seed !== undefined && { seed }),
      })),
    ),
  );
  const made = brought.flatMap((one) => (one.state === 'done' ? one.files : []));
  // Of three takes with the second missing, the message speaks of "Piece 2 of 3", while the first
  // and third are still handed back in `files`.
  const missing = brought.find((one) => one.state !== 'done');
  if (missing) {
    const name = `Piece ${brought.indexOf(missing) + 1} of ${brought.length}`;
    const message = brought.length > 1 ? `${name} was not made: ${missing.message}` : missing.message;
    return { row: { ...missing, files: made, message }, isWhole: false };
  }
  const note = noteOf(takes);
  // A clip that is itself one take needs no joining.
  if ('body' in whole) return { row: { state: 'done', files: made, ...note }, isWhole: true };

  // Found by the take object itself, so the parts inside `whole` must be the very objects in
  // `takes`. `made[at]` fits `takes[at]` only while each order brings exactly one file.
  const fileOf = new Map(takes.map((one, at) => [one, made[at]!]));
  const name = request.name ?? `${posix.parse(clip).name} ${finishedSize}`;
  // A piece may itself be joined: the first piece of the second piece of "Trip 2k" is called "Trip
  // 2k 2 1".
  async function join(part: Part, called: string): Promise<MadeFile> {
    if ('body' in part) return fileOf.get(part)!;
    if ('reperformed' in part) throw new Error('A re-performance is no piece of another clip.');
    const files: MadeFile[] = [];
    // One after the other, and each inner join has its recipe written before the outer one asks
    // for a link to it.
    for (const [at, piece] of part.pieces.entries()) files.push(await join(piece.part, `${called} ${at + 1}`));
    const clips = await Promise.all(
      files.map(async ({ path }, at) => ({
        file: await insideProject(project, path),
        frames: part.pieces[at]!.frames,
      })),
    );
    const { seconds } = part;
    const joined = await importJoined(project, called, { clips, seconds }, parts);
    const pieces = await Promise.all(
      files.map(async ({ path }, at) => ({
        ...(await linkToRecipe(project, path)),
        ...{ fps: part.pieces[at]!.fps, frames: part.pieces[at]!.frames },
      })),
    );
    // Stored under the size and hash of the joined file, which lets the larger clip be traced to
    // its pieces later.
    await keepJoinedRecipe(project, joined, { kind: 'joined', request, seconds, pieces });
    return joined;
  }
  try {
    if (!('reperformed' in whole))
      return { row: { state: 'done', files: [await join(whole, name), ...made], ...note }, isWhole: true };
    // Counts on `readTakes` having answered in words when it was told that faces cannot be
    // checked.
    const how = { ...parts, performance: performance! };
    const finished = await finishReperformed(project, name, whole.reperformed, made, how);
    if ('answer' in finished) return failed(finished.answer, finished.files);
    const message = [note?.message, finished.note].filter(Boolean).join(' ');
    return { row: { state: 'done', files: [finished.file, ...made], ...(message && { message }) }, isWhole: true };
  } catch (failure) {
    // A stopped run must end as stopped, not as a failed clip. After that only refusals become a
    // message, which names the finished pieces; other errors go on to the caller.
    parts.signal.throwIfAborted();
    if (!isRefusal(failure)) throw failure;
    const paths = made.map(({ path }) => path).join(', ');
    return failed(`The 2k clip couldn't be saved. Its pieces are: ${paths}. ${failure.message}`, made);
  }
}

/** Why the same request may not give the same clip. */
function noteOf(takes: readonly Take[]): { message: string } | undefined {
  // A body that says nothing of `prompt_enhancement` counts as rewritten. One such take, or one
  // without a seed, is enough for the note.
  const reasons = [
    takes.some(({ body }) => body.prompt_enhancement !== 'disabled') &&
      'it was made with the prompt rewriter on, which is not deterministic',
    takes.some(({ seed }) => seed === undefined) && 'no seed was stored for it',
  ].filter(Boolean);
  return reasons.length
    ? { message: `The 2k copy is a new take, not the same one: ${reasons.join(' and ')}.` }
    : undefined;
}

/** What that will cost, in credits of the plan; nothing where it cannot be done. */
export async function largerCredits(project: Folder, clip: ProjectPath): Promise<number | undefined> {
  // Counted as if faces could be checked, so a price here doesn't promise that the clip can be
  // finished.
  const found = await readTakes(project, clip, { canCheckFaces: true });
  if ('answer' in found) return undefined;
  const costs = found.takes.map(
    ({ body: { duration, image, reference_images: references, reference_videos: guides } }) => {
      // A stored picture is an object and becomes '[object Object]', so just the number of
      // references reaches the price. Anything but a list counts as none.
      const listed = (value: unknown) => (Array.isArray(value) ? value.map(String) : []);
      const follows = { references: listed(references), reference_videos: listed(guides) };
      // With a first picture the references are left out of the price.
      const options = {
        ...(image ? { image: 'a frame' } : follows),
        ...(typeof duration === 'number' && { duration }),
      };
      // A take without a known price adds 0 instead of making the sum unknown.
      return videoPrice({ ...options, resolution: finishedSize })?.amount ?? 0;
    },
  );
  return costs.reduce((sum, one) => sum + one, 0);
}
