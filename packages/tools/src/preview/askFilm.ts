/*
 * Answers questions about a film by combining what its open page reports with what its source
 * files say. A question that needs the page runs in one look at the project's preview, and a
 * second look checks that the version still holds; the time is measured around both. Inspections
 * and timelines treat the preview as a film with its own file reader, while the element map starts
 * from the files and asks the page for clips alone. Timelines share a set of previews, which tells
 * whether a page has answered one before.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { FilmEvent } from '@vantora/core/frame/inspection.ts';
import { PAGE_GLOBALS } from '@vantora/core/marks.ts';
import { filmEvents, foundElements } from '@vantora/studio-server/captures/answers.ts';
import { type FilmToInspect, type InspectedFilm, inspectFilm, pageTarget, refOf } from '../film/inspectFilm.ts';
import { elementMapOf } from '../film/elementMap.ts';
import type { InspectQuery } from '../film/inspectQuery.ts';
import { withSources } from '../film/eventSources.ts';
import type { ReadText } from '../film/snippets.ts';
import type { TimelineQuery } from '../film/timelineQuery.ts';
import { type TimelineAnswer, timelineReport } from '../film/timelineReport.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { track } from '@vantora/system/reports/track.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { clearlyIn } from './clearlyIn.ts';
import { type AgentPreview, type AgentPreviews, NoFilm } from './agentPreviews.ts';

const inspection = `window.${PAGE_GLOBALS.inspection}`;

/** Each file is read once for a question. */
export function readerOf(project: Folder): ReadText {
  // Holds promises instead of texts, so that two questions for a file at the same time share one
  // read. A file that cannot be read gives null, and that is kept too.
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

function filmOf(project: Folder, { page, version }: AgentPreview): FilmToInspect {
  return {
    seconds: page.seconds,
    generation: version,
    read: readerOf(project),
    // The moment is held between 0 and a thirtieth of a second before the end: in a film of 10
    // seconds, 10 becomes about 9.97. The targets go into the expression as JSON, so quotes in a
    // selector do not break it.
    elementsAt: (at, targets, most) =>
      page.askAt(
        clearlyIn(at, page.seconds),
        foundElements,
        `${inspection}.elements(${JSON.stringify(targets)}, ${most})`,
      ),
  };
}

const slowMs = 2000;

/** Notes answers that let an agent wait, and those that never came. */
async function timed<Answer>(query: string, work: Promise<Answer>): Promise<Answer> {
  // The time includes waiting for the project's turn and both looks. A success is noted above 2000
  // ms, a failure at any speed, Refusals included.
  const began = performance.now();
  const note = (outcome: string, variant: string, reason: string) =>
    track('desktop_inspection', {
      outcome,
      variant,
      reason,
      waited_ms: Math.round(performance.now() - began),
      hidden: true,
    });
  try {
    const answer = await work;
    if (performance.now() - began > slowMs) note('answered', 'none', 'na');
    return answer;
  } catch (failure) {
    note('failed', query, (failure as Error).name);
    throw failure;
  }
}

/** What agents ask about a film beyond its picture. */
export function createFilmQuestions({ look }: Pick<AgentPreviews, 'look'>) {
  const answered = new WeakSet<AgentPreview>();
  /** What is read of the files has to fit the film that was asked: once more where they have changed meanwhile. */
  async function lookAtOne<Answer>(
    project: Folder,
    signal: AbortSignal,
    work: (preview: AgentPreview) => Promise<Answer>,
  ): Promise<Answer> {
    const { answer, version } = await look(project, signal, async (preview) => ({
      answer: await work(preview),
      version: preview.version,
    }));
    // With the same version the first answer stands and no work is repeated. Otherwise the work
    // runs on the new preview, and that answer is returned without a third look.
    return look(project, signal, async (now) => (now.version === version ? answer : work(now)));
  }
  const ask = <Answer>(
    query: string,
    project: Folder,
    signal: AbortSignal,
    work: (preview: AgentPreview) => Promise<Answer>,
  ) => timed(query, lookAtOne(project, signal, work));
  return {
    inspect: (project: Folder, query: InspectQuery, signal: AbortSignal): Promise<InspectedFilm> =>
      ask('inspect', project, signal, (preview) => inspectFilm(filmOf(project, preview), query)),

    timeline: (project: Folder, query: TimelineQuery, signal: AbortSignal): Promise<TimelineAnswer> =>
      ask('timeline', project, signal, async (preview) => {
        const film = filmOf(project, preview);
        const { generation, read, seconds } = film;
        // A query that names a generation continues an earlier answer, and parts of two versions
        // must not be mixed. The work may run again on a newer version, so the second run can
        // refuse as well.
        if (query.generation !== undefined && query.generation !== generation)
          throw new Refusal('The files have changed since that answer. Ask from the start again.');
        // This has to be read before the preview is added, or the first answer would count as
        // reused. A reloaded page comes as a new object and starts as not reused.
        const facts = { generation, seconds, reused: answered.has(preview) };
        answered.add(preview);
        const events = await withSources(await eventsOf(preview), read);
        if (!query.component) return timelineReport(events, query, facts);
        const { own, missed } = await eventsOfComponent(film, query.component, events);
        return timelineReport(own, query, { ...facts, missed });
      }),

    /** The elements of the film's files; unless it has to be `quick`, also when each of its clips is on the screen. */
    async elementMap(project: Folder, quick: boolean, signal: AbortSignal) {
      const elements = await elementMapOf(readerOf(project));
      // Decided from the files, so that a project without a film is refused before a page is
      // opened.
      if (!elements.some(({ compositionId }) => compositionId)) throw new NoFilm();
      if (quick) return { elements };
      return ask('element-map', project, signal, async (preview) => ({
        generation: preview.version,
        elements,
        clips: (await eventsOf(preview)).filter(({ kind }) => kind === 'clip'),
      }));
    },
  };
}

const mostInComponent = 2000;
/** A row of like things is one component; more than these are a selector that is too wide. */
const mostRoots = 24;

/** What happens to an element and to all that is in it. */
async function eventsOfComponent<Event extends FilmEvent>(
  film: FilmToInspect,
  component: NonNullable<TimelineQuery['component']>,
  events: Event[],
) {
  const target = await pageTarget(component, film.read);
  const inside = { selector: '*', within: target.source?.selector ?? target.selector };
  const [roots = [], inner = []] = (await film.elementsAt(0, [target, inside], mostInComponent)).map(
    ({ elements }) => elements,
  );
  if (roots.length && roots.length <= mostRoots) {
    // The elements and the events come from separate answers of the page, so their targets are
    // compared as JSON text, not by identity.
    const targets = new Set([...roots, ...inner].map((element) => JSON.stringify(element.target)));
    return { own: events.filter(({ element }) => targets.has(JSON.stringify(element.target))) };
  }
  // With 30 matches the status is ambiguous and the first 24 are offered. With none it is
  // not_found, and the elements of the first clip events are offered instead, again up to 24.
  const meant = roots.length ? roots : events.filter(({ kind }) => kind === 'clip').map(({ element }) => element);
  const candidates = await Promise.all(
    meant.slice(0, mostRoots).map(async (element) => ({ element, ...(await refOf(element, film.read)) })),
  );
  return { own: [], missed: { status: roots.length ? ('ambiguous' as const) : ('not_found' as const), candidates } };
}

const eventsOf = ({ page }: AgentPreview) => page.askAt(0, filmEvents, `${inspection}.events()`);

export type FilmQuestions = ReturnType<typeof createFilmQuestions>;
