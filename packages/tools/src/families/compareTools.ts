/*
 * Shows one moment of the film twice in a strip: as it was before the agent's turn and as it is
 * now. The present film is looked at first, because its page settles the second, the size and the
 * crop. The older version is then rendered with those same values, so that the two pictures differ
 * only by what was changed.
 */
import { showSeconds } from '@vantora/runs/prompt/numbers.ts';
import { type ToolFamily, tool } from '../tool.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { z } from 'zod';
import { pointBeforeTurn } from '../check/beforeTurn.ts';
import { makeStrip } from '../preview/filmStrip.ts';
import { clearlyIn } from '../preview/clearlyIn.ts';
import type { JobTable } from '@vantora/runs/jobTable.ts';
import type { FilmAccess } from '../filmAccess.ts';
import type { AgentPreviews } from '../preview/agentPreviews.ts';
import { cropAround } from '../preview/crop.ts';

interface CompareParts {
  runs: { table: Pick<JobTable, 'find'> };
  previews: Pick<AgentPreviews, 'look'>;
  films: Pick<FilmAccess, 'addressOf' | 'histories' | 'past' | 'stills'>;
}

/** The film before the agent began, beside the film as it is. */
export function buildCompareTools({ previews, runs, films }: CompareParts): ToolFamily {
  return {
    tools: [
      tool({
        name: 'preview.compare',
        teaches:
          'See a moment as it was before your turn, beside what you made of it. Take it after a change of looks or layout: is it what was asked for, and is everything else as it was? `selector` shows the same part of both, closer.',
        input: {
          time: z.number().min(0).describe('Second of the film'),
          selector: z.string().min(1).max(1000).optional(),
        },
        async use({ time, selector }, { project, job, signal }) {
          const history = await films.histories.historyFor(project);
          const own = job === undefined ? undefined : runs.table.find(job);
          // Without a job, or with one the table no longer has, there is no turn to go back from,
          // and the call is refused just as when no point is found.
          const point = own && pointBeforeTurn(history.list(), own);
          if (point === undefined) throw new Refusal('What the film was before is not kept.');
          const now = await previews.look(project, signal, async ({ page, width, height }) => {
            const at = clearlyIn(time, page.seconds);
            const size = { width, height };
            // Without a selector the list is empty and `box` falls back to null. A selector that
            // is not found also leaves no box, and the whole picture is taken.
            const [box = null] = selector === undefined ? [] : await page.boxesAt(at, [selector]);
            const clip = box && cropAround(box, size);
            return { at, size, clip, picture: await page.pictureAt(at, { quality: 90, ...(clip && { clip }) }) };
          });
          const { at, clip, size } = now;
          // The crop comes from where the selector lies now, so an element that was moved during
          // the turn may be outside the older picture.
          const before = await films.past.show(project, point, ({ id }) =>
            films.stills.still({
              address: films.addressOf(id),
              version: point,
              size,
              scale: 1,
              at,
              signal,
              type: 'jpeg',
              quality: 90,
              queue: 'background',
              ...(clip && { clip }),
            }),
          );
          if (!before) throw new Refusal('There was no film before your turn.');
          const frames = [
            { label: 'before your turn', picture: before },
            { label: 'now', picture: now.picture },
          ];
          // Says so when a selector was asked for but gave no crop; otherwise the agent would take
          // the whole picture for the closer view.
          const what = `${showSeconds(at)}${selector !== undefined && !clip ? `; ${JSON.stringify(selector)} is not seen there now, so this is the whole picture` : ''}`;
          return { parts: [await makeStrip(frames, clip ?? size), { type: 'text', text: what }] };
        },
      }),
    ],
  };
}
