/*
 * Gives an agent two tools for what recordings say: getting their words and correcting them. Both
 * are thin layers over the `Transcriber` that is passed in, which also decides through `isThere`
 * whether they are offered. Transcribing checks the asked stretch, has it heard and then passes
 * the result to `keepHeardWords`, which shapes the answer; a correction goes straight through.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { Correction } from '@vantora/words/corrections.ts';
import { keepHeardWords, type TranscriptionAnswer } from '@vantora/words/heardWords.ts';
import { z } from 'zod';
import { type ToolFamily, tool } from '../tool.ts';

/** Who knows what recordings say, and has it written down where nobody does yet. */
export interface Transcriber {
  isThere: () => Promise<boolean>;
  /**
   * Without a `range` the whole recording is meant; `language` may be left out as well.
   */
  hear: (
    project: Folder,
    file: ProjectPath,
    how: { language?: string | undefined; range?: { from: number; to: number } | undefined; signal: AbortSignal },
  ) => Promise<TranscriptionAnswer>;
  correct: (project: Folder, file: ProjectPath, correction: Correction) => Promise<object>;
}

const file = z.string().min(1).describe('Audio or video file of the project');
/**
 * Shared by both tools, so their times mean the same: seconds from the start of the file, wherever
 * it lies in the film.
 */
const second = z.number().min(0).describe('Second of the file, not of the film');

export function buildVoiceTools({ correct, hear, isThere }: Transcriber): ToolFamily {
  return {
    isOffered: isThere,
    tools: [
      tool({
        name: 'voice.transcribeAudio',
        teaches:
          'Get the words of a recording with their times and speakers. Known words come at once and cost nothing; new ones take some seconds for each minute. The answer names a file with every word. `from` and `to` hear one stretch again, where the words there are wrong.',
        looksOnly: false,
        input: {
          file,
          language: z
            .string()
            .min(2)
            .max(12)
            .optional()
            .describe('Code as in "pt", for words that are not known yet or a stretch'),
          from: second.optional(),
          to: second.optional(),
          detail: z.enum(['short', 'full']).default('short').describe('full: every word in the answer'),
        },
        async use({ detail, file: path, from, language, to }, { project, signal }) {
          // One bound is enough to mean a stretch, so that a forgotten second one is refused below
          // and does not quietly turn into the whole file. Compared with `undefined`, so `from: 0`
          // counts.
          const isStretch = from !== undefined || to !== undefined;
          // `from: 0, to: 4` passes; `from: 5` alone and `from: 5, to: 5` are refused.
          if (isStretch && !(from !== undefined && to !== undefined && from < to))
            throw new Refusal('A stretch needs both `from` and `to`, and `from` lies before `to`.');
          // The assertions hold because the check above has thrown whenever a bound is missing.
          const range = isStretch ? { from: from!, to: to! } : undefined;
          // The same range goes to both steps, so the words are kept for the very stretch that was
          // heard. `detail` matters only to this second step.
          return keepHeardWords(await hear(project, path, { language, range, signal }), {
            project,
            file: path,
            range,
            detail,
          });
        },
      }),
      tool({
        name: 'voice.correctWords',
        teaches:
          'Correct what a transcript says between two seconds: a name that was heard wrongly, a missing word. Give the words that are really spoken there; they take over the times. Captions and the Script follow, and the person can take it back.',
        looksOnly: false,
        input: { file, from: second, to: second, text: z.string().max(5000) },
        // All that remains without the path, namely `from`, `to` and `text`, is the correction.
        use: ({ file: path, ...correction }, { project }) => correct(project, path, correction),
      }),
    ],
  };
}
