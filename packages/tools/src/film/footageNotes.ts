/*
 * Says in words which generated footage plays at a moment of the film and which recipe made it.
 * `footageAt` finds the visible videos and turns film time into file time, `footageIn` words the
 * answer by the kind of recipe, and `timePieces` lays out the pieces of a joined file to find the
 * one on screen. Videos without a recipe are passed over, and the result is an empty string when
 * nothing is left to tell.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { mediaClipsOf } from '@vantora/core/words/playingClips.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { showSeconds } from '@vantora/runs/prompt/numbers.ts';
import { quote } from '@vantora/runs/prompt/quote.ts';
import { posix } from 'node:path';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';

interface Piece {
  path: ProjectPath;
  /** Absent: it was filmed, or comes from elsewhere. */
  recipePath?: ProjectPath | undefined;
  fps?: number;
  /**
   * Where this or `fps` is missing, the file is probed, except that the last piece can do without
   * its frames.
   */
  frames?: number | undefined;
}

/** How a generated file was made; `path` is where that is written down. */
type Recipe = { path: ProjectPath } & (
  | { kind: 'clip' | 'reperform' | 'voiceover' }
  | { kind: 'joined'; seconds: Seconds; pieces: Piece[] }
);

/**
 * Gives undefined for a file that has no recipe, which leaves it out of the answer.
 */
export type ReadRecipe = (project: Folder, file: ProjectPath) => Promise<Recipe | undefined>;

interface FootageParts {
  recipeOf: ReadRecipe;
  probe: (project: Folder, file: ProjectPath) => Promise<Pick<Piece, 'fps' | 'frames'>>;
}

/** Which generated footage is on the screen at a moment, so that an agent remakes the right piece with its own seed. */
export async function footageAt(project: Folder, time: Seconds, parts: FootageParts): Promise<string> {
  // A page that can't be read counts as empty, so the answer is empty too and no error is thrown.
  const html = await readInside(project, FILM_PAGE).then(String, () => '');
  // The start belongs to a clip and its end does not, so at a cut between two clips only the later
  // one counts.
  const shown = mediaClipsOf(parseComposition(html)).filter(
    ({ element, start, duration }) =>
      element.tagName === 'video' && !element.hasAttribute('data-hidden') && start <= time && time < start + duration,
  );
  const told = await Promise.all(
    shown.map(({ src, from, start, rate }) => footageIn(project, src, from + (time - start) * rate, parts)),
  );
  const sentences = told.filter(Boolean);
  return sentences.length ? `At ${showSeconds(time)} the video shows ${sentences.join(' It also shows ')}` : '';
}

async function footageIn(
  project: Folder,
  file: ProjectPath,
  time: Seconds,
  parts: FootageParts,
): Promise<string | undefined> {
  const recipe = await parts.recipeOf(project, file);
  if (!recipe || recipe.kind === 'voiceover') return undefined;
  const [lead, written] = [`${quote(posix.basename(file))} at ${showSeconds(time)} of that file`, quote(recipe.path)];
  if (recipe.kind === 'reperform') return `${lead}: generated footage (a re-performance), whose recipe is ${written}.`;
  if (recipe.kind !== 'joined')
    return `${lead}: generated footage from one Zentrik Tessel request. Its recipe ${written} holds that request (prompt and settings) and its seed.`;
  const pieces = await timePieces(recipe, (path) => parts.probe(project, path));
  // Ends are exclusive here too. A time past the last end, as from a clip that outlasts its file,
  // falls to the last piece.
  const piece = pieces.find(({ end }) => end > time) ?? pieces.at(-1);
  if (!piece) return undefined;
  const { path, recipePath, start, end, skip } = piece;
  return `${lead}: generated footage joined from ${pieces.length} Zentrik Tessel clips (recipe ${written}). That second is piece ${pieces.indexOf(piece) + 1} of ${pieces.length}, ${quote(posix.basename(path))}, which plays ${showSeconds(start)} to ${showSeconds(end)} of the joined file; it is about ${showSeconds(time - start + skip)} into the piece. ${recipePath === undefined ? 'That piece was not generated here.' : `The piece's recipe ${quote(recipePath)} holds its request (prompt and settings) and seed.`}`;
}

/** Each piece begins with the last frame of the one before it, which the joined file has once. */
async function timePieces(
  recipe: Extract<Recipe, { kind: 'joined' }>,
  probe: (file: ProjectPath) => Promise<Pick<Piece, 'fps' | 'frames'>>,
) {
  const timed: (Piece & { start: Seconds; end: Seconds; skip: Seconds })[] = [];
  // One after another, because each piece starts where the one before it ended.
  for (const [place, piece] of recipe.pieces.entries()) {
    const isLast = place === recipe.pieces.length - 1;
    // The last piece ends with the file whatever its length, so its frame count isn't needed.
    const isKnown = Boolean(piece.fps) && (isLast || piece.frames !== undefined);
    const probing = isKnown ? Promise.resolve(piece) : probe(piece.path);
    // A failed probe is forgiven for a last piece that has others before it, which then takes the
    // first one's frame rate. For any other piece the error goes up to the caller.
    const facts = await (isLast && place > 0
      ? probing.catch(() => ({ fps: timed[0]!.fps, frames: undefined }))
      : probing);
    // `||` also replaces a frame rate of 0, by which the next line would divide; 30 is the last
    // resort.
    const [fps, frames] = [piece.fps || facts.fps || 30, piece.frames ?? facts.frames];
    // `skip` is the length of the shared frame, which the joined file doesn't repeat. The first
    // piece has none.
    const [start, skip] = [timed.at(-1)?.end ?? 0, place ? 1 / fps : 0];
    // For 40 frames at 10 a second that start at 4s, the end is 4 + 4 − 0.1 = 7.9s. A piece
    // without a frame count runs to the end of the file.
    timed.push({ ...piece, fps, start, skip, end: isLast || !frames ? recipe.seconds : start + frames / fps - skip });
  }
  return timed;
}
