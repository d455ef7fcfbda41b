/*
 * Two read-only questions about the running film: why an element looks as it does, and what
 * happens when. Each tool reshapes the agent's input into the query that the film side expects,
 * passes on the project and the abort signal, and answers with text. The inspect tool falls back
 * on what the person has selected on the stage when the agent names nothing; the timeline tool
 * never looks at the selection.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { inspectText } from '../film/inspectText.ts';
import { readTimelineQuery } from '../film/timelineQuery.ts';
import { type ToolFamily, tool } from '../tool.ts';
import { z } from 'zod';
import type { FilmQuestions } from '../preview/askFilm.ts';

/**
 * Bounds a single selector or snippet name; the empty string is refused before a tool runs.
 */
const word = z.string().min(1).max(1000);

/**
 * The selection is looked up by project at the time of the call, so the answer follows what is
 * chosen at that moment. `undefined` means that there is none.
 */
interface InspectParts {
  questions: Pick<FilmQuestions, 'inspect' | 'timeline'>;
  selectionOf: (project: Folder) => Selection | undefined;
}

interface Selection {
  currentTime: number;
  target: { vnaId?: string | null | undefined; selector?: string | null | undefined };
}

/** From the picture to the lines that make it. */
export function buildInspectTools({ questions: { inspect, timeline }, selectionOf }: InspectParts): ToolFamily {
  return {
    about:
      'When something is in the wrong place, has the wrong look or moves at the wrong time, ask preview.inspect and preview.timeline first: they name the element, its real size and the exact lines to change, which guessing from the source does not.',
    tools: [
      tool({
        name: 'preview.inspect',
        teaches:
          'Find out why elements look as they do: where each one really is in the running film, its computed styles, when it is on screen, and the markup, style rules and animation calls that shape it, ready to be used as the old text of an edit. Compare boxes to judge alignment and margins: equal gaps, one left edge, nothing closer than about 5% to the frame. Without `time` you get a moment at which the first one is on screen. Without selectors you get what the person has chosen on the stage: ask so when they say "this" and do not name it.',
        input: {
          selectors: z.array(word).max(20).default([]).describe('CSS selectors, as in "#title" or ".card h2"'),
          time: z.number().min(0).optional().describe('Second of the film'),
          descendants: z.boolean().default(false).describe('Also the lines that shape what is inside'),
          snippets: z.array(word).max(50).optional().describe('Lines that an earlier answer named but did not show'),
          generation: z.string().optional().describe('Of that answer'),
        },
        async use({ selectors, snippets = [], ...query }, { project, signal }) {
          // The selection counts only when the agent gave neither selectors nor snippets. Asking
          // for snippets of an earlier answer therefore never drags in what happens to be
          // selected.
          const chosen = selectors.length || snippets.length ? undefined : selectionOf(project);
          const targets = chosen ? targetsOf(chosen) : selectors.map((selector) => ({ selector }));
          // Snippets alone are a valid question with no targets. The refusal is left for the case
          // in which nothing was named and the selection is missing or has no usable target.
          if (!targets.length && !snippets.length)
            throw new Refusal('The person has chosen nothing on the stage. Name at least one selector.');
          // A time given by the agent wins, even 0, because `??` passes over only null and
          // undefined. With a selection the time where the person stands is used; with selectors
          // and no time it stays open.
          const time = query.time ?? chosen?.currentTime;
          // `time` is left out instead of being set to undefined. `maxBytes` is fixed here and not
          // open to the agent.
          const asked = { ...query, ...(time !== undefined && { time }), targets, snippets, maxBytes: 12_000 };
          return inspectText(await inspect(project, asked, signal));
        },
      }),
      tool({
        name: 'preview.timeline',
        teaches:
          'See what happens when: clips that come and go, and every animation with its element, values and line in the script, in seconds of the whole film. Take `at` for one moment, `from` and `to` for a stretch, `boundary` for a handover: it tells whether two moves of one element overlap, meet or leave a gap. Nothing at all tells you the rhythm of the film. Good timing leaves text on screen for at least a third of a second per word.',
        input: {
          at: z.number().min(0).optional(),
          from: z.number().min(0).optional(),
          to: z.number().min(0).optional(),
          boundary: z.number().min(0).optional().describe('Where one action hands over to the next'),
          selector: word.optional().describe('Only what happens to these elements'),
          offset: z.int().min(0).default(0).describe('To go on with a long answer'),
          generation: z.string().optional().describe('Of that answer'),
        },
        async use({ from, to, selector, ...query }, { project, signal }) {
          // One end is enough for a stretch: `to` 8 alone gives [0, 8], and `from` 5 alone gives
          // [5, 86400], a whole day in seconds as the open end. The order of the two is not
          // checked here.
          const range = from !== undefined || to !== undefined ? [from ?? 0, to ?? 86_400] : undefined;
          // Optional fields that were not sent are undefined at this point and are removed before
          // the query is read. The test is against undefined, so `at` 0 and `offset` 0 stay in.
          const given = Object.entries({ ...query, range, component: selector && { selector } });
          const read = readTimelineQuery(Object.fromEntries(given.filter(([, value]) => value !== undefined)));
          return (await timeline(project, read, signal)).text;
        },
      }),
    ],
  };
}

/**
 * At most one target: `vnaId` goes before `selector`. When both are null, missing or empty the
 * list is empty, and inspect refuses.
 */
const targetsOf = ({ target: { selector, vnaId } }: Selection) =>
  vnaId ? [{ vnaId }] : selector ? [{ selector }] : [];
