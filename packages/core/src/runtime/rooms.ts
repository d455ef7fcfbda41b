/**
 * A clip that is off stage keeps its room in the flow, so that its neighbours stand still. Two kinds do not, because they
 * would push what follows them out of its place: the pieces of a cut clip have one room between them, and a scene that
 * fills its composition needs none while it is away.
 */
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { ROOMLESS_ATTR } from './contract.ts';

interface Timed {
  element: Element;
  start: number;
}

/** Pieces that have one room, in the order of their times. */
export interface Room {
  pieces: Timed[];
  /** One of them holds it while all are off stage. */
  isKept: boolean;
}

export function findRooms(page: Document, timed: readonly Timed[]): Room[] {
  const rooms: Room[] = [];
  withRoomForAll(page, () => {
    const inFlow = timed
      .filter(({ element }) => element.hasAttribute(names.room) || fillsComposition(element))
      .filter(({ element }) => !/absolute|fixed/.test(getComputedStyle(element).position));
    for (const piece of inFlow.toSorted((one, other) => one.start - other.start)) {
      const room = rooms.find(({ pieces }) => areOfOneClip(pieces[0]!.element, piece.element));
      if (room) room.pieces.push(piece);
      else rooms.push({ pieces: [piece], isKept: !fillsComposition(piece.element) });
    }
  });
  const found = new Set(rooms.flatMap(({ pieces }) => pieces.map(({ element }) => element)));
  for (const element of roomlessIn(page)) if (!found.has(element)) element.removeAttribute(ROOMLESS_ATTR);
  return rooms;
}

export function shareRoom({ pieces, isKept }: Room, time: number, isOff: (element: Element) => boolean): void {
  const isEmpty = pieces.every(({ element }) => isOff(element));
  const keeper = isKept && isEmpty && (pieces.findLast(({ start }) => start <= time) ?? pieces[0]);
  for (const piece of pieces) piece.element.toggleAttribute(ROOMLESS_ATTR, isOff(piece.element) && piece !== keeper);
}

/** For whoever reads styles: out of the flow, an element has another `position`, `top` and `width` than its own. */
export function withRoomForAll<Result>(page: Document, read: () => Result): Result {
  const roomless = roomlessIn(page);
  for (const element of roomless) element.removeAttribute(ROOMLESS_ATTR);
  try {
    return read();
  } finally {
    for (const element of roomless) element.setAttribute(ROOMLESS_ATTR, '');
  }
}

const roomlessIn = (page: Document) => page.querySelectorAll(`[${ROOMLESS_ATTR}]`);

function areOfOneClip(one: Element, other: Element): boolean {
  const name = one.getAttribute(names.room);
  return name !== null && name === other.getAttribute(names.room) && one.parentElement === other.parentElement;
}

function fillsComposition(host: Element): boolean {
  if (!host.hasAttribute(names.compositionSrc) || !host.parentElement?.hasAttribute(names.compositionId)) return false;
  const size = (root: Element | null, side: string) => Number(root?.getAttribute(side) ?? Number.NaN);
  const [width, height] = [size(host.parentElement, names.width), size(host.parentElement, names.height)];
  const scene = host.firstElementChild;
  if (!(size(scene, names.width) >= width && size(scene, names.height) >= height)) return false;
  // Its mount may be a tile among others. One that is not displayed just now has no size to tell that by.
  const { offsetWidth, offsetHeight } = host as HTMLElement;
  return offsetWidth === 0 || (offsetWidth >= width && offsetHeight >= height);
}
