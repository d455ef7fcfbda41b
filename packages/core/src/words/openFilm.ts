/** A film with all its scenes, open for edits by words. What is cut out of a scene is missing in whatever shows the scene. */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { scenePathOf } from '../references/projectPaths.ts';
import { openWithEditIds } from '../source/editIds.ts';
import type { OpenSource } from '../source/openSource.ts';
import { readElementPlaybackRate, readMediaStart } from '../timing/mediaTiming.ts';
import { createRuntimeStartTimeResolver } from '../timing/startTimeResolver.ts';
import { tidy, type Stretch } from './hiddenTime.ts';
import { openTimeline, type Item, type Timeline } from './openTimeline.ts';
import { writeTimeline } from './writeTimeline.ts';

/** `files`: the texts of the film's scenes by path, as far as they are known. */
export interface FilmTexts {
  html: string;
  files: Record<ProjectPath, string>;
}

export interface Scene {
  timeline: Timeline;
  /** What shows it; the film's own page has none. */
  host?: { scene: Scene; item: Item };
  /** Why its words cannot be edited. */
  refusal?: string;
}

export interface OpenFilm {
  /** The film's own page first; whatever shows a scene stands before it. */
  scenes: Scene[];
  /** Answers the new texts, of scenes only those that have changed. */
  write: () => FilmTexts;
}

export function openFilm({ html, files }: FilmTexts): OpenFilm {
  const pages = new Map<ProjectPath, { html: string; source: OpenSource }>();
  const scenes: Scene[] = [];

  const openPage = (path: ProjectPath, written: string, host?: Scene['host']) => {
    const page = openWithEditIds(written);
    const { html: text, source } = page;
    pages.set(path, page);
    const root = source.page.querySelector(`[${ATTRIBUTE.compositionId}]`);
    if (!root?.sourceCodeLocation) return;
    const times = createRuntimeStartTimeResolver({ documentRef: source.page });
    const open = (element: typeof root, shownBy?: Scene['host']) => {
      const scene: Scene = {
        timeline: openTimeline(source, element, { path, html: text, times }),
        ...(shownBy && { host: shownBy, ...refusalOf(shownBy.item) }),
      };
      scenes.push(scene);
      for (const item of scene.timeline.items) {
        const address = item.element.getAttribute(ATTRIBUTE.compositionSrc);
        if (address === null && item.element.hasAttribute(ATTRIBUTE.compositionId)) open(item.element, { scene, item });
        if (address !== null) mount(address, path, { scene, item });
      }
    };
    open(root, host);
  };

  function mount(address: string, page: ProjectPath, host: NonNullable<Scene['host']>): void {
    const path = scenePathOf(address, page, (file) => Object.hasOwn(files, file));
    if (path === null || !Object.hasOwn(files, path)) return;
    if (pages.has(path)) {
      const shared = 'The film shows this scene more than once. Give each its own file, then edit its words.';
      for (const scene of scenes) if (scene.timeline.path === path) scene.refusal = shared;
      return;
    }
    openPage(path, files[path]!, host);
  }

  openPage(FILM_PAGE, html);
  return {
    scenes,
    write() {
      for (const { timeline, host } of scenes.toReversed())
        writeTimeline(timeline, { isHosted: host?.item.element === timeline.root });
      const written = [...pages].map(([path, page]) => ({ path, before: page.html, after: page.source.text() }));
      const [film, ...others] = written;
      const changed = others.filter(({ before, after }) => before !== after);
      return { html: film!.after, files: Object.fromEntries(changed.map(({ path, after }) => [path, after])) };
    },
  };
}

function refusalOf({ element }: Item): Pick<Scene, 'refusal'> {
  const isPlain = readMediaStart(element) === 0 && readElementPlaybackRate(element) === 1;
  return isPlain
    ? {}
    : {
        refusal:
          'The film shows this scene from its middle, or at another speed. Its words are edited in the scene itself.',
      };
}

/** The same time in whatever shows the scene; null where that does not show it. `isHidden`: it is missing there already. */
export function stretchInHost({ timeline, host }: Scene, stretch: Stretch, isHidden: boolean): Stretch | null {
  if (!host) return null;
  const { whole, start } = host.item;
  const around = host.scene.timeline;
  const within = ({ from, to }: Stretch) => {
    const clipped = { from: Math.max(from, whole.from), to: Math.min(to, whole.to ?? Infinity) };
    return clipped.to - clipped.from > SAME_MOMENT ? clipped : null;
  };
  if (isHidden) return within({ from: whole.from + stretch.from, to: whole.from + stretch.to });
  const inHost = (at: Seconds) => tidy(start + at);
  return within({
    from: around.clock.wholeStart(inHost(timeline.clock.filmStart(stretch.from).at)),
    to: around.clock.wholeEnd(inHost(timeline.clock.filmEnd(stretch.to).at)),
  });
}
