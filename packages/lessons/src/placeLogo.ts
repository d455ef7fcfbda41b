/*
 * Puts a file the person has chosen in the place of a lesson's own, and lets the pages name it
 * when its ending differs. Type and size are checked first, then whether the project can take the
 * file, and only then is anything replaced. The replacing runs inside the caller's `change`, which
 * is told beforehand of every path that may be touched. What is allowed and what is said in a
 * refusal come from one entry of `kinds`.
 */
import { moveReferences } from '@vantora/core/references/moveReferences.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { cloneFile } from '@vantora/system/files/cloneCopy.ts';
import {
  insideProject,
  mkdirInside,
  readInside,
  removeInside,
  replaceUnder,
  writeInside,
} from '@vantora/system/files/insideProject.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { lstat, open } from 'node:fs/promises';
import { dirname, extname } from 'node:path';

/** What of the person's own can take the place of a lesson's, and what to say of a file that cannot. */
const kinds = {
  logo: {
    types: ['svg', 'png', 'webp', 'jpg', 'jpeg'],
    maxBytes: 10_000_000,
    wrongType: 'A logo is an SVG, PNG, WebP or JPEG file. Choose one of these.',
    tooBig: 'This file is larger than 10 MB. Choose a smaller one.',
    noun: 'logo',
  },
};

export const logoTypes: readonly string[] = kinds.logo.types;

/** The pages that may name the file, and the road on which they are changed together with it. */
interface ProjectFiles {
  pages: (project: Folder) => Promise<ProjectPath[]>;
  /**
   * `paths` has to name all that `work` may write or remove, since it is handed over before the
   * work runs. Pages that turn out to need no change are listed too.
   */
  change: (project: Folder, paths: ProjectPath[], work: () => Promise<unknown>) => Promise<unknown>;
}

/** `base`: where it lies, without its ending. A file of that name with another ending goes, and pages name the new one. */
export async function importLessonFile(
  project: Folder,
  chosen: string,
  base: ProjectPath,
  { change, pages }: ProjectFiles,
  kind: keyof typeof kinds = 'logo',
): Promise<ProjectPath> {
  const { maxBytes, noun, tooBig, types, wrongType } = kinds[kind];
  // `My Logo.PNG` gives `png`. A name without an ending gives an empty type, which is not in the
  // list and is refused.
  const type = extname(chosen).slice(1).toLowerCase();
  if (!types.includes(type)) throw new Refusal(wrongType);
  if ((await sizeOf(chosen)) > maxBytes) throw new Refusal(tooBig);

  const target = `${base}.${type}`;
  await mkdirInside(project, dirname(target)).catch(cannotTake(noun));
  // `lstat` looks at the link itself, where `stat` would follow it. A target that does not exist
  // yet is fine; one that is a symbolic link is refused.
  if ((await unlessMissing(lstat(await insideProject(project, target))))?.isSymbolicLink()) cannotTake(noun)(undefined);
  // `jpg` and `jpeg` count as two endings, so choosing a `.jpeg` also removes an older `logo.jpg`.
  const others = types.filter((other) => other !== type).map((other) => `${base}.${other}`);
  const texts = await pages(project);
  await change(project, [target, ...others, ...texts], async () => {
    await replaceUnder(project, target, (temporary) => cloneFile(chosen, temporary));
    // The page itself stays where it is, hence the same `from` and `to` below. Only a path among
    // `others` is led to the target; any other reference comes back unchanged.
    const placeOf = (path: string) => (others.includes(path) ? target : path);
    for (const path of texts) {
      const before = String(await readInside(project, path));
      const after = moveReferences(before, { from: path, to: path, placeOf });
      if (after !== before) await writeInside(project, path, after);
    }
    // Comes last, so that if a page cannot be rewritten, the file it still names has not been
    // removed yet.
    for (const other of others) await removeInside(project, other);
  });
  return target;
}

/**
 * Opens the file once and asks the handle, so kind and size belong to the same file. A folder, or
 * anything else that is no regular file, ends in the same refusal as one that cannot be opened.
 */
async function sizeOf(chosen: string): Promise<number> {
  const unreadable = (cause: unknown): never => {
    throw new Refusal('Could not read that file. Choose it again.', { cause });
  };
  const file = await open(chosen, 'r').catch(unreadable);
  try {
    const facts = await file.stat();
    return facts.isFile() ? facts.size : unreadable(undefined);
  } finally {
    await file.close();
  }
}

/**
 * Makes a handler that fits `catch`. A failure that carries a code is passed on as it is; any
 * other, or none at all, becomes a refusal the person can read.
 */
function cannotTake(noun: string) {
  return (failure: unknown): never => {
    if (codeOf(failure) !== undefined) throw failure;
    throw new Refusal(`This project's assets folder cannot take a ${noun}.`, { cause: failure });
  };
}
