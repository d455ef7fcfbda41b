/*
 * Answers agents' questions about a film by asking its preview page and, for sources, the
 * project's files. Each question goes through `ask`, which lets `look` supply the preview and
 * `timed` watch the wait. `filmOf` then turns the preview into the shape that the inspecting code
 * expects, with the preview's version as `generation`, so that answers can be tied to one state of
 * the files.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { FilmEvent, PageInspection } from '@vantora/core/frame/inspection.ts';
import { PAGE_GLOBALS } from '@vantora/core/marks.ts';
import { type FilmToInspect, type InspectedFilm, inspectFilm } from '@vantora/agent-runtime/tools/film/inspectFilm.ts';
import type { InspectQuery } from '@vantora/agent-runtime/tools/film/inspectQuery.ts';
import { withSources } from '@vantora/agent-runtime/tools/film/eventSources.ts';
import type { ReadText } from '@vantora/agent-runtime/tools/film/snippets.ts';
import type { TimelineQuery } from '@vantora/agent-runtime/tools/film/timelineQuery.ts';
import { type TimelineAnswer, timelineReport } from '@vantora/agent-runtime/tools/film/timelineReport.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { track } from '@vantora/system/reports/track.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import type { AgentPreview, AgentPreviews } from './agentPreviews.ts';
import { clearlyIn } from './words.ts';

const inspection = `window.${PAGE_GLOBALS.inspection}`;

/** Each file is read once for a question. */
function readerOf(project: Folder): ReadText {
  // The promise is kept and not the text, so two readers that ask at the same moment share one
  // read. A file that cannot be read gives null, and that is remembered too.
  const texts = new Map<string, Promise<string | null>>();
  return (file) => {
    const text =
      texts.get(file) ??
      readInside(project, file).then(
        (bytes) => bytes.toString('utf8'),
        () => null,
      );
    texts.set(file, text);
    return text;
  };
}

/**
 * Makes a new reader at each call, so no text outlives the question and a later one sees the file
 * as it is then.
 */
function filmOf(project: Folder, { page, version }: AgentPreview): FilmToInspect {
  return {
    seconds: page.seconds,
    generation: version,
    read: readerOf(project),
    // The question is sent as code to run in the page. `JSON.stringify` keeps quotes in a selector
    // from breaking it: `#a` with a limit of 200 ends in `.elements([{"selector":"#a"}], 200)`.
    elementsAt: (at, targets, most) =>
      page.askAt(clearlyIn(at, page.seconds), `${inspection}.elements(${JSON.stringify(targets)}, ${most})`),
  };
}

const slowMs = 2000;

/** Notes answers that let an agent wait, and those that never came. */
async function timed<Answer>(query: string, work: Promise<Answer>): Promise<Answer> {
  // The work is already under way when it is passed in, so the clock starts just after it. An
  // answer after 1500 ms leaves no note, one after 2400 ms does, and a failure is noted however
  // quick it was.
  const began = performance.now();
  const note = (outcome: string, reason: string) =>
    track('desktop_inspection', { outcome, variant: query, reason, waited_ms: Math.round(performance.now() - began) });
  try {
    const answer = await work;
    if (performance.now() - began > slowMs) note('answered', 'na');
    return answer;
  } catch (failure) {
    note('failed', (failure as Error).name);
    // Thrown again so that the note changes nothing for the caller.
    throw failure;
  }
}

/** What agents ask about a film beyond its picture. */
export function createFilmQuestions({ look }: Pick<AgentPreviews, 'look'>) {
  const ask = <Answer>(
    query: string,
    project: Folder,
    signal: AbortSignal,
    work: (preview: AgentPreview) => Promise<Answer>,
  ) => timed(query, look(project, signal, work));
  return {
    inspect: (project: Folder, query: InspectQuery, signal: AbortSignal): Promise<InspectedFilm> =>
      ask('inspect', project, signal, (preview) => inspectFilm(filmOf(project, preview), query)),

    timeline: (project: Folder, query: TimelineQuery, signal: AbortSignal): Promise<TimelineAnswer> =>
      ask('timeline', project, signal, async (preview) => {
        const { generation, read, seconds, elementsAt } = filmOf(project, preview);
        // Checked before the page is asked for anything, so a follow-up question cannot mix two
        // states of the film. A first question carries no generation and passes.
        if (query.generation !== undefined && query.generation !== generation)
          throw new Refusal('The files have changed since that answer. Ask from the start again.');
        const events = await withSources(await eventsOf(preview), read);
        const { selector, vnaId } = query.component ?? {};
        if (!query.component) return timelineReport(events, query, { generation, seconds });
        // A selector wins over an id; the id `title` becomes `[data-vna-id="title"]`. One target
        // is asked for, so the first entry is its answer, with at most 200 elements.
        const [found] = await elementsAt(0, [{ selector: selector ?? `[data-vna-id=${JSON.stringify(vnaId)}]` }], 200);
        // Targets are objects, which a set would compare by identity, so their JSON text stands
        // for them. If nothing was found the set is empty and the report is made from no events.
        const targets = new Set(found!.elements.map(({ target }) => JSON.stringify(target)));
        const own = events.filter(({ element }) => targets.has(JSON.stringify(element.target)));
        return timelineReport(own, query, { generation, seconds });
      }),

    /** Everything with a time of its own. */
    elementMap: (project: Folder, signal: AbortSignal): Promise<{ generation: string; elements: FilmEvent[] }> =>
      ask('element-map', project, signal, async (preview) => ({
        generation: preview.version,
        elements: (await eventsOf(preview)).filter(({ kind }) => kind === 'clip'),
      })),
  };
}

/**
 * Stands below its uses, which is fine because they run after the module has loaded.
 */
const eventsOf = ({ page }: AgentPreview) =>
  page.askAt<ReturnType<PageInspection['events']>>(0, `${inspection}.events()`);

export type FilmQuestions = ReturnType<typeof createFilmQuestions>;
