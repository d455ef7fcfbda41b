/*
 * Reads from a film's texts what edits by words did to each speaking clip. In every scene the
 * items that have recordings are placed on the clock; the cuts at their edges are turned back into
 * seconds of the recording and split by who made them. They are filed under the key of the clip,
 * or of a neighbour from the same family where the clip itself is out of the film. Where no key is
 * found for such a clip, an entry of zero length carries its cuts.
 */
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { SILENCE, WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import type { CutStretch, FilmMarks, SpeakingClip } from '@vantora/studio-contracts/words/script.ts';
import { SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { sourceTimeAt } from '../../lanes/rateLane.ts';
import { readClipTiming } from '../../timing/clipTiming.ts';
import { tidy, withoutStretches, type Stretch } from '../hiddenTime.ts';
import { openFilm, type FilmTexts, type Scene } from '../openFilm.ts';
import { isCutClip, type Item, type Timeline } from '../openTimeline.ts';
import { newWordsId } from '../silenceWords.ts';
import { placeItems, type Placed } from '../placeItems.ts';
import { readSpeakerNames } from '../speakers.ts';

/**
 * Copies made by spreading share these Maps and Sets, so put a new one in place of a field and add
 * nothing to it.
 */
export const NO_MARKS: FilmMarks = {
  cuts: new Map(),
  gone: [],
  muted: new Set(),
  replaced: new Set(),
  newWords: new Map(),
  families: new Map(),
  seconds: 0,
  speakers: { names: {}, into: {} },
};

/** What edits by words have left in a film's files. */
export function readFilmMarks(texts: FilmTexts, clips: readonly SpeakingClip[]): FilmMarks {
  // A clip can be found by either of its ids, under the file it stands in; without a `sourceFile`
  // that is the film's page.
  const keys = new Map(
    clips.flatMap(({ key, vnaId, domId, sourceFile = FILM_PAGE }) =>
      [vnaId, domId].flatMap((id) => (id ? [[`${sourceFile}#${id}`, key] as const] : [])),
    ),
  );
  const cuts = new Map<string, CutStretch[]>();
  const gone: (SpeakingClip & { cuts: CutStretch[] })[] = [];
  const muted = new Set<string>();
  const replaced = new Set<string>();
  const newWords = new Map<string, string>();
  const families = new Map<string, string>();
  const { scenes } = openFilm(texts);

  for (const scene of scenes) {
    const { timeline } = scene;
    const keyOf = ({ id, element }: Item) =>
      keys.get(`${timeline.path}#${id}`) ?? keys.get(`${timeline.path}#${element.id}`);
    const places = placeItems(
      timeline.items.filter(({ recordings }) => recordings.length > 0),
      timeline.clock,
    );
    for (const place of places.values()) {
      const { item, isOut } = place;
      const missing = missingFrom(timeline, place);
      const key = isOut ? neighbourOf(item, places, keyOf) : keyOf(item);
      // Added to what is there, because several clips that are out can share one neighbour.
      if (key !== undefined && missing.length > 0) cuts.set(key, [...(cuts.get(key) ?? []), ...missing]);
      if (key === undefined && isOut) gone.push(goneClip(scene, place, missing));
      if (key === undefined || isOut) continue;
      if (isCutClip(item)) families.set(key, takeOf(timeline.path, item));
      const fix = item.element.getAttribute(WORD_ATTRIBUTES.fix);
      // A fix that is no silence is shared by two clips: the one whose id is made from the fix
      // plays the new words, the other one is replaced by them.
      if (fix?.startsWith(SILENCE)) muted.add(key);
      else if (fix && item.element.id !== newWordsId(fix)) replaced.add(key);
      else if (fix) {
        const under = timeline.items.find(
          (one) => one !== item && one.element.getAttribute(WORD_ATTRIBUTES.fix) === fix,
        );
        if (under) newWords.set(key, takeOf(timeline.path, under));
      }
    }
  }
  const seconds = tidy(scenes[0]?.timeline.clock.total ?? 0);
  return { cuts, gone, muted, replaced, newWords, families, seconds, speakers: readSpeakerNames(texts.html) };
}

/**
 * The path keeps equal family names of two files apart.
 */
const takeOf = (path: ProjectPath, { family }: Item) => `${path}#${family}`;

/** In seconds of the recording, with who took it. */
function missingFrom({ clock, byAgent }: Timeline, { item, startCut, endCut }: Placed): CutStretch[] {
  const { whole, media, speed } = item;
  if (!isCutClip(item)) return [];
  const end = whole.to ?? whole.from;
  const parts: Stretch[] = [];
  if (startCut) parts.push({ from: whole.from, to: Math.min(startCut.to, end) });
  // One cut that covers the whole clip is both `startCut` and `endCut`, and must count once.
  if (endCut && endCut !== startCut) parts.push({ from: endCut.from, to: end });
  const second = (at: number) => tidy(media + sourceTimeAt(speed, at - whole.from));
  return parts.flatMap((part) => {
    // Subtracting twice finds the overlap: for a part 2–6 and an agent's stretch 3–4, `own` is 2–3
    // and 4–6, and `agents` is 3–4.
    const own = withoutStretches([part], byAgent);
    const agents = withoutStretches([part], own);
    const named = [
      ...own.map((one) => ({ ...one, by: 'person' as const })),
      ...agents.map((one) => ({ ...one, by: 'agent' as const })),
    ];
    // Slivers are dropped while still in the clock's seconds. The person's pieces come before the
    // agent's in `named`, hence the sorting.
    return named
      .filter(({ from, to }) => to - from > SAME_MOMENT && clock.total > 0)
      .map(({ from, to, by }) => ({ from: second(from), to: second(to), by }))
      .toSorted((a, b) => a.from - b.from);
  });
}

/** What is out of the film altogether stands beside what is left of its clip. */
function neighbourOf(
  item: Item,
  places: ReadonlyMap<Item, Placed>,
  keyOf: (item: Item) => string | undefined,
): string | undefined {
  const left = [...places.values()]
    .filter((one) => !one.isOut && one.item.family === item.family)
    .map((one) => one.item);
  // This is the nearest one only as long as `places` runs in the order of time.
  const before = left.filter(({ whole }) => whole.from < item.whole.from).at(-1);
  const beside = before ?? left[0];
  return beside && keyOf(beside);
}

/**
 * Has no duration, because nothing of it plays. The host's start turns a time inside a scene into
 * one of the film. `recordings[0]` exists, since only items with recordings are placed.
 */
function goneClip({ timeline, host }: Scene, { item, start }: Placed, cuts: CutStretch[]) {
  const { element, id, media, rate, recordings } = item;
  return {
    key: `${timeline.path}#${element.id || id}`,
    vnaId: id,
    sourceFile: timeline.path,
    tag: element.localName,
    src: recordings[0]!,
    start: tidy(start + (host?.item.start ?? 0)),
    duration: 0,
    track: readClipTiming(element).trackIndex,
    playbackStart: media,
    playbackRate: rate,
    hasAudio: true,
    label: element.getAttribute(ATTRIBUTE.label) ?? recordings[0]!.split('/').at(-1)!,
    cuts,
  };
}
