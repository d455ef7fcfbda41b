import { blendCuts } from '@vantora/footage/seams/blendCuts.ts';
import type { LookAt } from '@vantora/footage/faces/face.ts';
import type { JobTable } from '@vantora/runs/jobTable.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { toRational } from '@vantora/studio-contracts/exports/frameRate.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';
import { tool, type ToolFamily } from '../tool.ts';
import { writeInTurn } from '../writeInTurn.ts';

interface FootageToolParts {
  runs: { table: Pick<JobTable, 'find' | 'publish'> };
  wordEdits: { wordsOf: (project: Folder, recording: ProjectPath) => Promise<readonly TranscriptWord[]> };
  footage: { lookAt: LookAt; copies: Folder };
}

const seconds = z.number().min(0);

/** Work on what a camera has filmed. */
export function buildFootageTools({ footage, runs: { table }, wordEdits }: FootageToolParts): ToolFamily {
  return {
    tools: [
      tool({
        name: 'footage.blendCuts',
        teaches:
          'Makes the jumps soft that a talk has where words were cut out of it: a few frames lead from one side of each cut to the other. Take it when the cutting is done, for one camera that stands still; after more cuts, take it again, which makes all of them anew. A cut stays hard where the person has moved too far, where the clip is animated or another picture covers it, or where you name it in `keepHard`; the answer tells which, and why. `fps` is the frame rate of the export: at another one the film plays its cuts hard.',
        looksOnly: false,
        input: {
          fps: z.number().min(10).max(120).default(30),
          keepHard: z.array(seconds).max(500).default([]).describe('Seconds of the film: cuts that are to stay'),
        },
        async use({ fps, keepHard }, { project, job: id, signal }) {
          const job = id === undefined ? undefined : table.find(id);
          const notice = job?.notice;
          const show = (words: string | undefined) => {
            if (!job) return;
            job.notice = words;
            table.publish(job);
          };
          const before = String(await readInside(project, FILM_PAGE));
          try {
            const { blended, hard, html } = await blendCuts(project, before, {
              ...{ fps: toRational(fps), keepHard, signal, ...footage },
              wordsOf: (recording) => wordEdits.wordsOf(project, recording),
              tell: ({ done, label, total }) =>
                show(label === 'copies' ? 'Reading the footage…' : `Blending cuts: ${done} of ${total}`),
            });
            if (!blended.length && !hard.length)
              throw new Refusal(
                'The film has no cut between two pieces of one recording. Cut words out of a talk first.',
              );
            if (html !== before)
              await writeInTurn(project, [{ path: FILM_PAGE, before, after: html }], 'the cuts were blended');
            return { blended, hard };
          } finally {
            show(notice);
          }
        },
      }),
    ],
  };
}
