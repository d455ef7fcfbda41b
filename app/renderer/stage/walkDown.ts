import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { letGoOf, selectorOf } from '../composer/staged/chosenThing.ts';
import { keyOf } from '../studio/clipKey.ts';
import type { Film } from '../studio/film.ts';
import { groupAround, readElement, type Found } from '../studio/layers/selectElement.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { useStagePrompt } from './prompt/stagePrompt.ts';

/** Screen pixels: a hand that comes back to a spot is never quite there. */
const SPOT = 4;

export const isNear = (one: Point, other: Point, scale: number): boolean =>
  Math.hypot(one.x - other.x, one.y - other.y) * scale <= SPOT;

export interface Press {
  from: Point;
  isSame: boolean;
  /** What lies there in the chosen thing. */
  inner?: Found;
  /** With Shift on what was chosen first: let go of, unless the hand moves it along one side. */
  letsGo?: boolean;
}

/** Whether a press is where the chosen thing was last pressed: it keeps hold of that, whatever lies above. */
export function isPressedAgain(
  { altKey, shiftKey }: Pick<PointerEvent, 'altKey' | 'shiftKey'>,
  at: Point,
  scale: number,
): boolean {
  const { stageOthers, stageSelection } = useStudio.getState();
  const { pin } = useStagePrompt.getState();
  if (!pin || pin.of !== stageSelection?.handle || stageOthers.length > 0 || altKey || shiftKey) return false;
  return isNear({ x: pin.at[0], y: pin.at[1] }, at, scale);
}

/** What the last step has left: a second press in quick succession means that. */
let above: Pick<ReturnType<typeof useStudio.getState>, 'stageSelection' | 'stageClip'> | null = null;

/** A press that has moved nothing. Again at the same spot, it goes on to what lies below. */
export async function clicked(film: Film, { from, inner, isSame, letsGo }: Press, clicks: number): Promise<void> {
  if (clicks < 2) above = null;
  if (letsGo) letGoOfFirst();
  if (inner) useStudio.getState().selectOnStage(inner.selection, inner.clip ? keyOf(inner.clip) : null);
  if (clicks < 2 && isSame) await walkDown(film, from);
  const { stageSelection: chosen } = useStudio.getState();
  const at: Points[number] = [Math.round(from.x), Math.round(from.y)];
  useStagePrompt.setState({ pin: chosen && { of: chosen.handle, at } });
}

function letGoOfFirst() {
  const { selectOnStage, stageOthers, stageSelection } = useStudio.getState();
  if (stageSelection && stageOthers.length > 0) letGoOf(selectorOf(stageSelection)!);
  else selectOnStage(null, null);
}

/** All that lies at a point of the picture, the front first. */
export async function stackAt({ player }: Pick<Film, 'player'>, at: Point): Promise<Found[]> {
  const link = player.link();
  if (!link) return [];
  const { elements } = useStudio.getState();
  const [handles = []] = (await link.request('at', [[at.x, at.y]])) ?? [];
  const found = (await Promise.all(handles.map((handle) => readElement(link, handle, elements)))).filter(
    (one) => one !== null,
  );
  const stack = new Map<string, Found>();
  // A press means the whole group first, then its parts.
  const top = found[0] && (await groupAround(link, found[0], undefined, elements));
  for (const one of top ? [top, ...found] : []) stack.set(one.selection.handle, one);
  return [...stack.values()];
}

/** Whether it fills the whole picture, as what a film is painted on does. */
export function isGround({ selection: { boundingBox: box } }: Found, { player }: Pick<Film, 'player'>): boolean {
  const { height, width } = player.store.getState().size;
  return box.width >= width && box.height >= height;
}

/** Chooses what lies below the chosen thing at this point, and behind the lowest the topmost again. */
async function walkDown(film: Film, at: Point): Promise<void> {
  const { selectOnStage, stageClip, stageSelection } = useStudio.getState();
  if (!stageSelection) return;
  const all = await stackAt(film, at);
  if (all.length > 1 && isGround(all.at(-1)!, film)) all.pop();
  const place = all.findIndex(({ selection }) => selection.handle === stageSelection.handle);
  const next = all[(place + 1) % all.length];
  if (!next || useStudio.getState().stageSelection !== stageSelection) return;
  above = { stageSelection, stageClip };
  selectOnStage(next.selection, next.clip ? keyOf(next.clip) : null);
}

/** The first press of two was no step. */
export function stepBack(): void {
  if (above) useStudio.getState().selectOnStage(above.stageSelection, above.stageClip);
  above = null;
}
