import { playedIn } from '@vantora/core/words/cutWords.ts';
import { editWords, fixWords, type HeardEdit } from '@vantora/core/words/editWords.ts';
import { openFilm, type FilmTexts, type OpenFilm } from '@vantora/core/words/openFilm.ts';
import { sceneFiles } from '@vantora/core/words/sceneFiles.ts';
import type { Folder, ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { isFiller } from '@vantora/studio-contracts/words/fillers.ts';
import type {
  WordEdit,
  WordEditAnswer,
  WordEditsAnswer,
  WordStretch,
} from '@vantora/studio-contracts/words/wordStretch.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import type { LevelBins } from '../sound/levelBins.ts';
import { refineCut, searchLimits, usualReach } from './refineCut.ts';

interface WordEditParts {
  /** The words of a recording; none where nobody has written them down. */
  wordsOf: (project: Folder, recording: ProjectPath) => Promise<readonly Span[]>;
  /** How loud a recording is; rejects where it cannot be heard. */
  levelsOf: (project: Folder, recording: ProjectPath) => Promise<LevelBins>;
}

interface WordFix extends Omit<WordStretch, 'text' | 'purpose'> {
  audio: ProjectPath;
  duration: Seconds;
}

/** What is not heard by then is heard for the next cut. */
const longestWaitMs = 250;

export type WordEdits = ReturnType<typeof createWordEdits>;

/** New texts for edits of a film by its words. Nothing is written: whoever asked writes them, as one step. */
export function createWordEdits({ wordsOf, levelsOf }: WordEditParts) {
  return {
    /** `files`: scenes that are to be written but are not yet, in place of those on disk. */
    async edit(
      project: Folder,
      { html, files = {} }: { html: string; files?: Record<ProjectPath, string> },
      edits: readonly WordEdit[],
      by: 'agent' | 'person',
    ): Promise<WordEditsAnswer> {
      const texts = await filmTexts(project, html, files);
      const recordings = [...new Set(edits.map(({ src }) => src))];
      const words = new Map<ProjectPath, readonly Span[]>();
      for (const src of recordings) words.set(src, await wordsOf(project, src).catch(() => []));
      const cut = new Set(edits.flatMap(({ kind, src }) => (kind === 'cut' ? [src] : [])));
      const levels = new Map<ProjectPath, LevelBins>();
      // Without its sound a recording is cut at the times of its words. Nobody waits for an hour to be heard.
      for (const src of cut) {
        const heard = levelsOf(project, src).catch(() => undefined);
        const found = await (by === 'person' ? answerWithin(heard, longestWaitMs) : heard);
        if (found) levels.set(src, found);
      }

      const film = levels.size > 0 ? openFilm(texts) : undefined;
      const told = new Set<string>();
      const heard = edits.map((edit): HeardEdit => {
        const sound = edit.kind === 'cut' && levels.get(edit.src);
        if (!sound || !film) return edit;
        const { isClean, ...refined } = refine(film, edit, sound, words.get(edit.src)!);
        if (!isClean && sound.reliable && reachOf(edit) > usualReach) told.add(notClean(edit));
        return { ...edit, ...refined };
      });
      const answer = editWords(texts, heard, { by, wordsOf: (src) => words.get(src) ?? [] });
      return { ...answer, told: [...answer.told, ...(answer.made.length > 0 ? told : [])] };
    },

    async fix(project: Folder, html: string, fix: WordFix): Promise<WordEditAnswer> {
      return fixWords(await filmTexts(project, html, {}), fix);
    },
  };
}

export async function filmTexts(project: Folder, html: string, known: Record<ProjectPath, string>): Promise<FilmTexts> {
  const read = async (path: ProjectPath) => (await readInside(project, path)).toString('utf8');
  return { html, files: await sceneFiles(html, read, known) };
}

/** A filler runs into the words beside it, and what keeps its sound has none laid over it: both look for silence further off. */
const reachOf = ({ text, keepSound }: WordEdit): Seconds => (keepSound || isFiller(text) ? Infinity : usualReach);

function refine(film: OpenFilm, edit: WordEdit, levels: LevelBins, words: readonly Span[]) {
  const clips = film.scenes.flatMap((scene) => playedIn(scene, edit));
  const hasTone = edit.purpose === 'pause' && !edit.keepSound;
  return refineCut(levels, { ...edit, reach: reachOf(edit), hasTone }, searchLimits(edit, words, clips));
}

const notClean = ({ text }: WordEdit) =>
  `“${text}” runs into the words beside it, so a little of it may still be heard.`;
