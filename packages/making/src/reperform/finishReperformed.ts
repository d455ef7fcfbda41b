/*
 * Turns the larger takes made for a recipe's pieces into one clip, unless one of them still shows
 * the person who was filmed. Each take goes through the leak test first, and joining starts only
 * once all have passed; the lips are matched after that, and the recipe is kept for the file that
 * `matchLips` gives back. `made`, `recipe.takes` and `assembly.pieces` are read by the same index,
 * so their order must agree. A leak is answered with text and the files that remain, while a test
 * that could not be done throws.
 */
import type { MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { keepJoinedRecipe, linkToRecipe, type ReperformRecipe } from '../clipRecipe.ts';
import type { ImportParts } from '../clips/importJoined.ts';
import type { SourceStretch } from './joinTakes.ts';
import { importReperformed } from './joinPicked.ts';
import { type Leak, notChecked } from './leakTest.ts';
import { secondsOf } from './planFrames.ts';

export interface LargerPerformance {
  /** Whether a take still shows whom it was to replace. */
  leaks: (recipe: ReperformRecipe, source: SourceStretch, take: { file: string; seconds: Seconds }) => Promise<Leak>;
  /** The clip with the lips that the smaller one has. */
  matchLips: (
    recipe: ReperformRecipe,
    source: SourceStretch,
    clip: { file: MadeFile; name: string },
  ) => Promise<Finished>;
  removeFile: (path: ProjectPath) => Promise<void>;
}

interface Finished {
  file: MadeFile;
  /** What did not come out as in the smaller one. */
  note?: string;
}

interface FinishParts extends ImportParts {
  performance: LargerPerformance;
}

/** Larger takes of a re-performance are joined as before, if none of them shows who was filmed. */
export async function finishReperformed(
  project: Folder,
  name: string,
  recipe: ReperformRecipe,
  made: readonly MadeFile[],
  { performance, ...parts }: FinishParts,
): Promise<Finished | { answer: string; files: MadeFile[] }> {
  const { assembly, takes } = recipe;
  const source = { ...recipe.source, file: await insideProject(project, recipe.source.path) };
  // The offsets come from the recipe by index; nothing is measured anew for the larger takes.
  const files = await Promise.all(
    made.map(async ({ path }, at) => ({ file: await insideProject(project, path), offset: takes[at]!.offset })),
  );
  const leaking: { at: number; why: string }[] = [];
  // Nothing is deleted until this loop has ended: if the check of the third piece fails and
  // throws, the files of the first two are still there, even if one of them leaks.
  for (const [at, { file }] of files.entries()) {
    const piece = assembly.pieces[at]!;
    const { why, wider } = await performance.leaks(recipe, source, { file, seconds: secondsOf(piece.use) });
    // A fault of this computer is none of the piece, which is paid for.
    if (why !== null && !wider) throw new Refusal(notChecked(`The 2k piece for ${piece.name}`, why));
    if (why !== null) leaking.push({ at, why });
  }
  const [first] = leaking;
  if (first) {
    for (const { at } of leaking) await performance.removeFile(made[at]!.path);
    const kept = made.filter((_, at) => !leaking.some((one) => one.at === at));
    const others = kept.length
      ? ` The other pieces stay in the project: ${kept.map(({ path }) => path).join(', ')}.`
      : '';
    return {
      answer: `The 2k piece for ${assembly.pieces[first.at]!.name} ${first.why.replace(/\.$/, '')}; nothing was joined and it was deleted.${others} The 768p clip is unchanged. Don't finish it at 2k again: the same seed makes the same piece.`,
      files: kept,
    };
  }
  const { seamsBy, ...joined } = await importReperformed(project, name, { assembly, source, files }, parts);
  const finished = await performance.matchLips(recipe, source, { ...joined, name });
  const links = await Promise.all(made.map(async ({ path }) => linkToRecipe(project, path)));
  // Spreading `recipe` keeps its own source with the project path, not the resolved one held in
  // `source`. Only `seamsBy` and the links to the takes are new.
  await keepJoinedRecipe(project, finished.file, {
    ...{ ...recipe, seamsBy },
    takes: links.map((link, at) => ({ ...link, offset: takes[at]!.offset })),
  });
  return finished;
}
