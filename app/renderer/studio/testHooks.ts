/*
 * Builds a set of handles on a film and the studio's stores, and puts it on the global object
 * where a flag there asks for it. Loading a fixture resets the studio, notes the generated HTML as
 * the film's page, then sets clips, duration and zoom, all from one build. The diagnostics count
 * what is mounted in the document when they are called and add the media loader's own figures.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { elementWithSelector } from './layers/selectElement.ts';
import { useScale } from './tracks/timelineScale.ts';
import { keyOf } from './clipKey.ts';
import type { Film } from './film.ts';
import { collectLayerTargets } from './layers/layerList.ts';
import { followOffCanvas } from './layers/offCanvas.ts';
import { BUDGETS } from './media/assetLoader.ts';
import { mediaAssets } from './media/mediaAssets.ts';
import { resetStudio, useStudio } from './store/studioStore.ts';
import { buildTimelineFixture, type FixtureOptions } from './timelineFixture.ts';

/** Times as close as the whole film. */
const FIXTURE_ZOOM = 20;

function createTestHooks(film: Film) {
  return {
    runtimeMode: import.meta.env.MODE,
    film,
    studio: useStudio.getState,
    layers: () => collectLayerTargets(film.player.link()!),
    async selectByDomId(id: string): Promise<boolean> {
      // Read before the await: the element is matched against the clips of the moment at which the
      // call began.
      const [link, { elements, selectOnStage }] = [film.player.link(), useStudio.getState()];
      // Escaping keeps an id such as `1a` or `a.b` a valid selector; without a link the result is
      // false.
      const found = link && (await elementWithSelector(link, `#${CSS.escape(id)}`, elements));
      if (found) selectOnStage(found.selection, found.clip ? keyOf(found.clip) : null);
      return Boolean(found);
    },
    loadTimelinePerformanceFixture(options: FixtureOptions) {
      const { elements, expandedClipIds, html, summary } = buildTimelineFixture(options);
      resetStudio();
      // Lanes are read from the page that the film is taken to show.
      film.picture.note([{ path: FILM_PAGE, before: '', after: html }]);
      useStudio.setState({ expandedClipIds });
      useStudio.getState().setElements(elements);
      film.player.store.setState({ duration: summary.duration });
      // For a width of 1000 and a duration of 100 this gives 20 * 1000 / 100 = 200.
      useScale.setState(({ width }) => ({ zoom: (FIXTURE_ZOOM * width) / summary.duration }));
      return summary;
    },
    resetTimelinePerformanceFixture() {
      resetStudio();
      film.picture.reload();
    },
    timelineViewportBudgets: BUDGETS,
    followOffCanvas: (tell: (layers: unknown[]) => void) => followOffCanvas(film, tell),
    readTimelinePerformanceDiagnostics: () => collectTimelineDiagnostics(document),
  };
}

type TestHooks = ReturnType<typeof createTestHooks>;

/** For programs that drive the page: `__studioTest`, only where they have asked for it before it loaded. Returns its stop. */
export function offerTestHooks(film: Film): () => void {
  const page = globalThis as { __studioAutomation?: true; __studioTest?: TestHooks };
  // The flag is read once, at this call: set later, it brings no hooks.
  if (page.__studioAutomation) page.__studioTest = createTestHooks(film);
  return () => delete page.__studioTest;
}

function collectTimelineDiagnostics(page: Document) {
  const roots = [...page.querySelectorAll('[aria-label="Timeline track view"]')];
  // Sums over the elements in `within`, so a match below two of them, one nested in the other,
  // counts twice.
  const count = (selector: string, within: readonly Element[] = roots) =>
    within.reduce((sum, one) => sum + one.querySelectorAll(selector).length, 0);
  const rows = roots.flatMap((root) => [...root.querySelectorAll('[data-timeline-row]')]);
  const { queued, active, failed, cacheEntries, cacheBytes } = mediaAssets.getDiagnostics();
  // The 0 in `Math.max` keeps the maximum at 0 without rows, where it would be -Infinity.
  return Object.freeze({
    timelineRoots: roots.length,
    mountedRows: rows.length,
    mountedClipRoots: count('[data-clip="true"]'),
    maxMountedClipRootsInOneRow: Math.max(0, ...rows.map((row) => count('[data-clip="true"]', [row]))),
    mountedTimeGridCells: count('[data-timeline-grid-cell]'),
    mountedTimelineDescendants: count('*'),
    schedulerQueued: queued,
    schedulerActive: active,
    cacheBytes,
    posterStates: { queued, loading: active, ready: cacheEntries, error: failed },
  });
}
