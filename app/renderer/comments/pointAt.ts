import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Box, Point, Seconds, Size, Span } from '@vantora/studio-contracts/units.ts';
import { elementAt, type Found } from '../studio/layers/selectElement.ts';
import type { Film } from '../studio/film.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import type { TrackRow } from '../studio/tracks/trackRows.ts';
import { selectorOf } from '../composer/staged/chosenThing.ts';
import {
  commentDraftOf,
  isEmptyComment,
  type CommentDraft,
  type PointedElement,
  withThings,
} from '../composer/comments/commentDraft.ts';
import type { PenStroke } from '../composer/comments/penStroke.ts';
import { stageComment } from '../composer/comments/stageComment.ts';
import type { PreviewLink } from '../player/previewLink.ts';
import { boundsOf } from './pen/strokeShape.ts';
import { middleOf, pointOnThing } from './placeNearSpot.ts';
import { thingsInLoop } from './pen/thingsInLoop.ts';

type Place = Pick<CommentDraft, 'point' | 'end' | 'track'> & { time?: Seconds; strokes?: PenStroke[] };

/** More lines at once are no drawing any more. */
const MOST_STROKES = 200;

/**
 * Begins a comment. What was said elsewhere before goes into the list of the next request first. Where none can be kept
 * now, the person reads why.
 */
function beginComment(film: Film, { time = film.player.playhead.time(), strokes = [], ...place }: Place): string {
  const off = useStudio.getState().toolsOff.comment;
  if (off) {
    film.edits.onNotice(off, 'error');
    return '';
  }
  holdFilm(film);
  stageComment(film);
  const { scene } = film.store.getState();
  const id = crypto.randomUUID();
  const shown = scene && { scene: { path: scene.path, start: scene.start } };
  commentDraftOf(film.path).setState({ draft: { id, time, words: '', strokes, ...place, ...shown } });
  return id;
}

/** Stops the film at the very picture that the person has seen, not where it comes to rest. */
export function holdFilm({ player }: Pick<Film, 'player'>): void {
  if (!player.store.getState().playing) return;
  const time = player.playhead.time();
  player.pause();
  player.seek(time);
}

/** At a point of the picture: what lies on top there is what it is about. */
export async function commentAtPoint(film: Film, [x, y]: Points[number]): Promise<void> {
  const id = beginComment(film, { point: [x, y] });
  const found = await thingAt(film, { x, y });
  if (found) changeDraft(film, id, { element: pointed(found) });
}

/** Strokes that follow one another at the same moment are one drawing. */
export async function addStroke(film: Film, stroke: PenStroke): Promise<void> {
  const { draft } = commentDraftOf(film.path).getState();
  const isSame = draft && draft.strokes.length > 0 && Math.abs(draft.time - film.player.playhead.time()) < 0.01;
  if (isSame && draft.strokes.length >= MOST_STROKES) return;
  const id = isSame ? draft.id : beginComment(film, { strokes: [stroke] });
  if (isSame) changeDraft(film, id, { strokes: [...draft.strokes, stroke] });
  // A line beside what the drawing is about says more of that; a loop takes in something else, too.
  if (isSame && (draft.element ?? draft.around) && !stroke.loop) return;
  const inLoop = stroke.loop
    ? await askFilm(film, (link) => thingsInLoop(link, stroke.points, useStudio.getState().elements))
    : null;
  const { height, width, x, y } = boundsOf(stroke.points);
  const found = inLoop?.length ? inLoop : [await thingAt(film, { x: x + width / 2, y: y + height / 2 })];
  const things = found.flatMap((thing) => thing ?? []);
  const [only] = things;
  // A line over the picture's ground is about a place rather than about the ground.
  if (!only || (things.length === 1 && fillsFilm(only.selection.boundingBox, film.player.store.getState().size)))
    return;
  commentDraftOf(film.path).setState((now) =>
    now.draft?.id === id ? { draft: withThings(now.draft, things.map(pointed)) } : {},
  );
}

export function commentAtTime(film: Film, time: Seconds): void {
  holdFilm(film);
  film.player.seek(time);
  beginComment(film, { time });
}

/** About one row of the timeline, and the clip that it shows then; beside the rows, about that moment. */
export function commentOnTrack(film: Film, time: Seconds, row: TrackRow | undefined): void {
  holdFilm(film);
  film.player.seek(time);
  const id = beginComment(film, { time, ...(row && { track: row.authored }) });
  const clip = row?.clips.find(({ duration, start }) => time >= start && time < start + duration);
  const selector = clip && selectorOf({ ...clip, id: clip.domId });
  if (!selector) return;
  const { domId, label, sourceFile = FILM_PAGE, start, vnaId } = clip;
  changeDraft(film, id, {
    element: { label, selector, ...(domId && { id: domId }), ...(vnaId && { vnaId }), sourceFile, start },
  });
}

/** `words`: what the comment begins with. */
export function commentOnStretch(film: Film, { start, end }: Span, words = ''): void {
  film.player.seek(start);
  const id = beginComment(film, { time: start, end });
  if (words) changeDraft(film, id, { words });
}

/** A comment by the keyboard alone: on what is chosen, or else on the middle of the picture. */
export function commentOnChosen(film: Film): void {
  const { elements, rangeSelection, stageClip, stageSelection } = useStudio.getState();
  if (rangeSelection) return commentOnStretch(film, rangeSelection);
  const sight = boxInSight(film.player.store.getState().size);
  if (!stageSelection) return void (sight ? commentAtPoint(film, middleOf(sight)) : beginComment(film, {}));
  const id = beginComment(film, { point: pointOnThing(stageSelection.boundingBox, sight) });
  const clip = elements.find((element) => (element.key || element.id) === stageClip);
  changeDraft(film, id, { element: pointed({ selection: stageSelection, clip }) });
}

/** Screen pixels: so far a comment stays from the edge of what is seen. */
const INSET = 12;

/** What is in sight of the picture, which may be larger than its room. Pixels of the film. */
function boxInSight({ height, width }: Size): Box | undefined {
  const [picture, room] = ['[data-film-box]', '[data-stage]'].map((part) =>
    document.querySelector(part)?.getBoundingClientRect(),
  );
  if (!picture?.width || !room) return undefined;
  const left = Math.max(picture.left, room.left) + INSET;
  const top = Math.max(picture.top, room.top) + INSET;
  const wide = Math.min(picture.right, room.right) - INSET - left;
  const high = Math.min(picture.bottom, room.bottom) - INSET - top;
  if (wide <= 0 || high <= 0) return undefined;
  const [across, down] = [width / picture.width, height / picture.height];
  return {
    x: (left - picture.left) * across,
    y: (top - picture.top) * down,
    width: wide * across,
    height: high * down,
  };
}

/** Only while it is still the one that is being written. */
export function changeDraft({ path }: Pick<Film, 'path'>, id: string, change: Partial<CommentDraft>): void {
  commentDraftOf(path).setState(({ draft }) => (draft?.id === id ? { draft: { ...draft, ...change } } : {}));
}

export function dropDraft({ path }: Pick<Film, 'path'>): void {
  commentDraftOf(path).setState({ draft: null });
}

/** Whether there was an empty one to take away. */
export function dropEmptyDraft(film: Pick<Film, 'path'>): boolean {
  const { draft } = commentDraftOf(film.path).getState();
  if (!draft || !isEmptyComment(draft)) return false;
  dropDraft(film);
  return true;
}

/** What lies there at the playhead. */
const thingAt = (film: Film, point: Point): Promise<Found | null> =>
  askFilm(film, (link) => elementAt(link, point, useStudio.getState().elements));

/** A film that is still on its way to the playhead would answer for another moment. */
async function askFilm<Answer>(
  { player }: Film,
  ask: (link: PreviewLink) => Promise<Answer | null>,
): Promise<Answer | null> {
  const { store } = player;
  if (store.getState().at !== 'painted') {
    await new Promise<void>((resolve) => {
      const stop = store.subscribe(({ at }) => {
        if (at !== 'painted' && at !== 'empty') return;
        stop();
        resolve();
      });
    });
  }
  // A frame that computes answers nothing for a while; the person writes meanwhile.
  for (let tries = 0; tries < 4; tries += 1) {
    const link = player.link();
    await link?.request('presented');
    const answer = link ? await ask(link) : null;
    if (answer) return answer;
  }
  return null;
}

export const fillsFilm = ({ height, width }: Size, film: Size): boolean =>
  width * height > film.width * film.height * 0.9;

function pointed({ clip, selection }: Found): PointedElement {
  const { boundingBox: box, id, label, selector, sourceFile = FILM_PAGE, tagName, textContent, vnaId } = selection;
  const isNameless = label.toLowerCase() === tagName.toLowerCase();
  return {
    label: (isNameless && clip?.label) || label,
    // An edit id outlives what an agent does around it; a path of tags does not.
    selector: id ? `#${CSS.escape(id)}` : vnaId ? `[data-vna-id="${CSS.escape(vnaId)}"]` : selector!,
    ...(id && { id }),
    ...(vnaId && { vnaId }),
    sourceFile,
    box,
    ...(clip && { start: clip.start }),
    ...(textContent && { text: textContent }),
  };
}
