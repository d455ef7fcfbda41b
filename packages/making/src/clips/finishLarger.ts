import type { MadeFile, VideoRequest } from '@vantora/studio-contracts/making/creations.ts';
import { videoPrice } from '@vantora/studio-contracts/making/prices.ts';
import { tesselCombination } from '@vantora/studio-contracts/making/videoOptions.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { posix } from 'node:path';
import { bodyAgain, clipRecipeOf, keepJoinedRecipe, readRecipe } from '../clipRecipe.ts';
import type { Brought } from '../orders.ts';
import { importJoined, type ImportParts, type Several } from './importJoined.ts';

interface LargerParts extends ImportParts {
  /** Makes one piece, or finds it again. */
  take: (at: number, body: () => Promise<object>) => Promise<Brought>;
}

type Recipe = Awaited<ReturnType<typeof readRecipe>>;
interface Take {
  body: Record<string, unknown>;
  seed: number | undefined;
}
/** As the clip was made: a take, or several that are joined, of which some may be joined themselves. */
type Part = Take | { seconds: Seconds; pieces: { part: Part; fps: number; frames?: number | undefined }[] };

const size = '2k';
const mostTakes = 24;

/**
 * The same clip in more detail. Nothing is blown up: each of its takes is ordered once more with the same request and seed,
 * and they are joined as before.
 */
export async function finishLarger(
  project: Folder,
  clip: ProjectPath,
  request: VideoRequest,
  { take, ...parts }: LargerParts,
): Promise<Several> {
  const found = await readTakes(project, clip);
  if ('answer' in found) return { row: { state: 'failed', message: found.answer }, isWhole: false };
  const { takes, whole } = found;
  const brought = await Promise.all(
    takes.map(({ body, seed }, at) =>
      take(at, async () => ({
        ...(await bodyAgain(project, body)),
        resolution: size,
        ...(seed !== undefined && { seed }),
      })),
    ),
  );
  const made = brought.flatMap((one) => (one.state === 'done' ? one.files : []));
  const missing = brought.find((one) => one.state !== 'done');
  if (missing) {
    const name = `Piece ${brought.indexOf(missing) + 1} of ${brought.length}`;
    const message = brought.length > 1 ? `${name} was not made: ${missing.message}` : missing.message;
    return { row: { ...missing, files: made, message }, isWhole: false };
  }
  const note = noteOf(takes);
  if ('body' in whole) return { row: { state: 'done', files: made, ...note }, isWhole: true };

  const fileOf = new Map(takes.map((one, at) => [one, made[at]!]));
  const name = request.name ?? `${posix.parse(clip).name} ${size}`;
  async function join(part: Part, called: string): Promise<MadeFile> {
    if ('body' in part) return fileOf.get(part)!;
    const files: MadeFile[] = [];
    for (const [at, piece] of part.pieces.entries()) files.push(await join(piece.part, `${called} ${at + 1}`));
    const clips = await Promise.all(
      files.map(async ({ path }, at) => ({
        file: await insideProject(project, path),
        frames: part.pieces[at]!.frames,
      })),
    );
    const { seconds } = part;
    const joined = await importJoined(project, called, { clips, seconds }, parts);
    const pieces = files.map(({ path }, at) => ({ path, fps: part.pieces[at]!.fps, frames: part.pieces[at]!.frames }));
    await keepJoinedRecipe(project, joined, { kind: 'joined', request, seconds, pieces });
    return joined;
  }
  return { row: { state: 'done', files: [await join(whole, name), ...made], ...note }, isWhole: true };
}

/** Why the same request may not give the same clip. */
function noteOf(takes: readonly Take[]): { message: string } | undefined {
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
  const found = await readTakes(project, clip);
  if ('answer' in found) return undefined;
  const costs = found.takes.map(({ body: { duration, image, reference_images: references } }) => {
    const follows = Array.isArray(references) && { references: references.map(String) };
    const options = { ...(image ? { image: 'a frame' } : follows), ...(typeof duration === 'number' && { duration }) };
    return videoPrice({ ...options, resolution: size })?.amount ?? 0;
  });
  return costs.reduce((sum, one) => sum + one, 0);
}

/** What a clip was made of, before anything is paid for; or why it cannot be made larger. */
async function readTakes(
  project: Folder,
  clip: ProjectPath,
): Promise<{ whole: Part; takes: Take[] } | { answer: string }> {
  const recipe = await clipRecipeOf(project, clip);
  if (!recipe) {
    const isSpeech = /\.(?:mp3|wav|m4a|aac|ogg|flac)$/i.test(clip);
    const what = isSpeech ? 'That file is a voiceover' : `${posix.basename(clip)} was not made by Zentrik Tessel here`;
    return { answer: `${what}; only a Zentrik Tessel clip is finished at 2k.` };
  }
  const takes: Take[] = [];
  const known = new Set<string>();
  let refused: string | undefined;
  async function read(one: Recipe, name: string): Promise<Part> {
    if (one.kind === 'clip') {
      const take = { body: one.body ?? {}, seed: one.seed };
      refused ??= whyNot(take, name);
      takes.push(take);
      return take;
    }
    const pieces: Extract<Part, { pieces: unknown }>['pieces'] = [];
    for (const { fps, frames, path, recipePath } of one.pieces) {
      if (recipePath === undefined) {
        refused ??= `${posix.basename(path)} in it was not made by Zentrik, so it cannot be made again.`;
        continue;
      }
      if (known.has(recipePath) || known.size === mostTakes) {
        refused ??= 'The recipe lists its pieces twice, or too many for one clip.';
        break;
      }
      known.add(recipePath);
      pieces.push({ part: await read(await readRecipe(project, recipePath), posix.basename(path)), fps, frames });
    }
    return { seconds: one.seconds, pieces };
  }
  const whole = await read(recipe, posix.basename(clip));
  return refused === undefined ? { whole, takes } : { answer: `${refused} Nothing was made.` };
}

function whyNot({ body }: Take, name: string): string | undefined {
  if (body.model !== 'zentrik-tessel-1') return `${name} has no request of Zentrik Tessel that could be sent again.`;
  if (body.resolution === size) return `${name} is as large as it gets already.`;
  // A first frame gives its own shape.
  const aspect = body.image ? undefined : body.aspect_ratio;
  return (
    tesselCombination({ resolution: size, ...(typeof aspect === 'string' && { aspect_ratio: aspect }) }) ?? undefined
  );
}
