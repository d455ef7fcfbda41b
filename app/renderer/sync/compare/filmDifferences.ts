import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath, Span } from '@vantora/studio-contracts/units.ts';
import { fileOf, keyOf } from '../../studio/clipKey.ts';
import type { Side } from './pairPlayers.ts';
import { readPage, type Page } from './readPage.ts';

/** One clip that the two films do not have in common. */
export interface ClipRow {
  key: string;
  stretch: Span;
  /** What became of it on each side; undefined: nothing. */
  mine: SideOfClip;
  theirs: SideOfClip;
}

interface SideOfClip {
  /** Absent: this film does not have it. */
  clip?: TimelineElement | undefined;
  words?: string | undefined;
}

interface FilmVersion {
  clips: readonly TimelineElement[];
  /** Its page. */
  html: string;
}

export interface Versions {
  mine: FilmVersion;
  theirs: FilmVersion;
  /** The page from which both began; without it every difference is told on both sides. */
  start: string | null;
  /** Pages of scenes that are not the same in both, with the sides that have changed them. */
  scenes: ReadonlyMap<ProjectPath, Record<Side, boolean>>;
}

/** Where two versions of a film differ, clip by clip in the order of the film. */
export function filmDifferences({ mine, scenes, start, theirs }: Versions): ClipRow[] {
  const [own, other] = [readPage(mine.html), readPage(theirs.html)];
  const began = start === null ? null : readPage(start);
  // What lies inside a scene is told with it.
  const [ownClips, otherClips] = [mine, theirs].map(
    ({ clips }) => new Map(clips.flatMap((clip) => (fileOf(clip) === FILM_PAGE ? [[keyOf(clip), clip] as const] : []))),
  );
  const isOther = (one: TimelineElement, two: TimelineElement) =>
    own.lookOf(one) !== other.lookOf(two) || scenes.has(one.compositionSrc ?? '');

  const rows = [...new Set([...ownClips!.keys(), ...otherClips!.keys()])].flatMap((key): ClipRow[] => {
    const [one, two] = [ownClips!.get(key), otherClips!.get(key)];
    if (one && two && !isOther(one, two)) return [];
    const there = [one, two].filter((clip) => clip !== undefined);
    const stretch = {
      start: Math.min(...there.map((clip) => clip.start)),
      end: Math.max(...there.map((clip) => clip.start + clip.duration)),
    };
    const side = (name: Side, page: Page, clip?: TimelineElement, opposite?: TimelineElement): SideOfClip => {
      const hasNewScene = clip && scenes.get(clip.compositionSrc ?? '')?.[name];
      return {
        clip,
        words: wordsFor(clip, opposite, page, began) ?? (hasNewScene ? `${clip.label} has changed` : undefined),
      };
    };
    return [{ key, stretch, mine: side('mine', own, one, two), theirs: side('theirs', other, two, one) }];
  });
  return rows.sort((one, two) => one.stretch.start - two.stretch.start);
}

/** What one side has made of the clip; nothing where it is as both began. */
function wordsFor(
  clip: TimelineElement | undefined,
  opposite: TimelineElement | undefined,
  page: Page,
  began: Page | null,
): string | undefined {
  // The other side's own, or gone from this one.
  if (!clip) return began && !began.lookOf(opposite!) ? undefined : `Without ${opposite!.label}`;
  const [now, was] = [page.lookOf(clip), began?.lookOf(clip)];
  if (was === now) return undefined;
  if (was === '') return `${clip.label} is new`;
  const { duration, label, start } = clip;
  const text = page.textOf(clip);
  if (text && text !== began?.textOf(clip)) return text === label ? text : `${label}: ${text}`;
  if (opposite && opposite.start !== start) return `${label} starts at ${filmTime(start)}`;
  if (opposite && opposite.duration !== duration) return `${label} lasts ${Number(duration.toFixed(1))} s`;
  return began ? `${label} has changed` : label;
}

/** Where the films differ at all, each stretch once. */
export function differingStretches(rows: readonly ClipRow[]): Span[] {
  const merged: Span[] = [];
  for (const { stretch } of rows) {
    const last = merged.at(-1);
    if (last && stretch.start <= last.end) last.end = Math.max(last.end, stretch.end);
    else merged.push({ ...stretch });
  }
  return merged;
}
