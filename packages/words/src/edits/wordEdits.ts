import type { CaptionsFollowed } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import type { FilmTexts } from '@vantora/core/words/openFilm.ts';
import { sceneFiles } from '@vantora/core/words/sceneFiles.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { WordEdit, WordEditAnswer, WordEditsAnswer } from '@vantora/studio-contracts/words/wordStretch.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import type { FollowCaptions } from '../captions/captionsFollow.ts';
import type { LevelBins } from '../sound/levelBins.ts';
import type { SaidWord } from './matchStretch.ts';
import type { AskWordWork, WordFix } from './wordWork.ts';

interface WordEditParts {
  /** The words of a recording; none where nobody has written them down. */
  wordsOf: (project: Folder, recording: ProjectPath) => Promise<readonly SaidWord[]>;
  /** How loud a recording is; rejects where it cannot be heard. */
  levelsOf: (project: Folder, recording: ProjectPath) => Promise<LevelBins>;
  /** Does the work, on a thread of its own. */
  ask: AskWordWork;
  followCaptions?: FollowCaptions;
}

/** What is not heard by then is heard for the next cut. */
const longestWaitMs = 250;

export type WordEdits = ReturnType<typeof createWordEdits>;

/** New texts for edits of a film by its words. Nothing is written: whoever asked writes them, as one step. */
export function createWordEdits({ wordsOf, levelsOf, ask, followCaptions }: WordEditParts) {
  return {
    ask,

    /** The captions of a film whose clips were changed otherwise, as by hand. */
    async follow(project: Folder, html: string, files: Record<ProjectPath, string>): Promise<CaptionsFollowed> {
      const texts = await filmTexts(project, html, files);
      const followed = await followCaptions?.(project, texts, { html, files: {}, told: [] });
      return followed
        ? { html: followed.html, files: followed.files, told: followed.told }
        : { html, files: {}, told: [] };
    },

    /** `files`: scenes that are to be written but are not yet, in place of those on disk. */
    async edit(
      project: Folder,
      { html, files = {} }: { html: string; files?: Record<ProjectPath, string> },
      edits: readonly WordEdit[],
      by: 'agent' | 'person',
    ): Promise<WordEditsAnswer> {
      const texts = await filmTexts(project, html, files);
      const words = new Map<ProjectPath, readonly SaidWord[]>();
      for (const { src } of edits) if (!words.has(src)) words.set(src, await wordsOf(project, src).catch(() => []));
      const cut = new Set(edits.flatMap(({ kind, src }) => (kind === 'cut' ? [src] : [])));
      const levels = new Map<ProjectPath, LevelBins>();
      // Without its sound a recording is cut at the times of its words. Nobody waits for an hour to be heard.
      for (const src of cut) {
        const heard = levelsOf(project, src).catch(() => undefined);
        const found = await (by === 'person' ? answerWithin(heard, longestWaitMs) : heard);
        if (found) levels.set(src, found);
      }
      const answer = await ask('edit', { texts, edits, by, words, levels });
      return answer.made.length > 0 && followCaptions ? followCaptions(project, texts, answer) : answer;
    },

    async fix(project: Folder, html: string, fix: WordFix): Promise<WordEditAnswer> {
      const texts = await filmTexts(project, html, {});
      const answer = await ask('fix', { texts, fix });
      return 'refused' in answer || !followCaptions ? answer : followCaptions(project, texts, answer);
    },
  };
}

export async function filmTexts(project: Folder, html: string, known: Record<ProjectPath, string>): Promise<FilmTexts> {
  const read = async (path: ProjectPath) => (await readInside(project, path)).toString('utf8');
  return { html, files: await sceneFiles(html, read, known) };
}
