import { tesselCombination } from '@vantora/studio-contracts/making/videoOptions.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { posix } from 'node:path';
import { clipRecipeOf, readRecipe, type ReperformRecipe, type StoredRecipe } from '../clipRecipe.ts';

export interface Take {
  body: Record<string, unknown>;
  seed: number | undefined;
}
/** As a clip was made: a take, several that are joined, of which some may be joined themselves, or a re-performance. */
export type Part =
  | Take
  | { seconds: Seconds; pieces: { part: Part; fps: number; frames?: number | undefined }[] }
  | { reperformed: ReperformRecipe; pieces: { part: Part }[] };

export interface RecipeTakes {
  /** Names the clip by its content. */
  recipePath: ProjectPath;
  whole: Part;
  takes: Take[];
}

/** The size that clips are finished in. */
export const finishedSize = '2k';
const mostTakes = 24;
const noTake =
  "It holds a piece of a re-performance, which can't be checked against the performer outside its own clip.";

/** What a clip was made of, before anything is paid for; or why it cannot be made larger. */
export async function readTakes(
  project: Folder,
  clip: ProjectPath,
  { canCheckFaces }: { canCheckFaces: boolean },
): Promise<RecipeTakes | { answer: string }> {
  const recipe = await clipRecipeOf(project, clip);
  if (!recipe) {
    const isSpeech = /\.(?:mp3|wav|m4a|aac|ogg|flac)$/i.test(clip);
    const what = isSpeech ? 'That file is a voiceover' : `${posix.basename(clip)} was not made by Zentrik Tessel here`;
    return { answer: `${what}; only a Zentrik Tessel clip is finished at 2k.` };
  }
  const takes: Take[] = [];
  const known = new Set<string>();
  let refused: string | undefined;
  const isReperformed = recipe.kind === 'reperform';

  async function read(one: StoredRecipe, name: string): Promise<Part> {
    if (one.kind === 'clip') {
      const take = { body: one.body ?? {}, seed: one.seed };
      if (one.request?.reperform_job !== undefined && !isReperformed)
        refused ??= `${noTake} Finish the whole re-performance clip at 2k instead; nothing was made.`;
      const why = whyNot(take, name);
      if (why !== undefined) refused ??= `${why} Nothing was made.`;
      takes.push(take);
      return take;
    }
    const listed = one.kind === 'joined' ? one.pieces : one.takes;
    const parts = [];
    for (const { path, recipePath } of listed) {
      if (recipePath === undefined) {
        refused ??= `${posix.basename(path)} in it was not made by Zentrik, so it cannot be made again. Nothing was made.`;
        continue;
      }
      if (known.has(recipePath) || known.size === mostTakes) {
        refused ??= `The recipe lists ${listed.length} pieces, some twice or too many for one clip; nothing was made.`;
        break;
      }
      known.add(recipePath);
      parts.push({ part: await read(await readRecipe(project, recipePath), posix.basename(path)) });
    }
    if (one.kind === 'reperform') {
      if (one !== recipe) refused ??= `${noTake} Finish the whole re-performance clip at 2k instead; nothing was made.`;
      return { reperformed: one, pieces: parts };
    }
    const pieces = parts.map((part, at) => ({ ...part, fps: one.pieces[at]!.fps, frames: one.pieces[at]!.frames }));
    return { seconds: one.seconds, pieces };
  }

  if (isReperformed && !canCheckFaces)
    return {
      answer: 'Finishing a re-performance at 2k checks each piece against the performer, which needs the face engine.',
    };
  const whole = await read(recipe, posix.basename(clip));
  return refused === undefined ? { whole, takes, recipePath: recipe.path } : { answer: refused };
}

function whyNot({ body }: Take, name: string): string | undefined {
  if (body.model !== 'zentrik-tessel-1') return `${name} has no request of Zentrik Tessel that could be sent again.`;
  if (body.resolution === finishedSize) return `${name} is as large as it gets already.`;
  // A first frame gives its own shape.
  const aspect = body.image ? undefined : body.aspect_ratio;
  const shape = typeof aspect === 'string' && { aspect_ratio: aspect };
  return tesselCombination({ resolution: finishedSize, ...shape }) ?? undefined;
}
