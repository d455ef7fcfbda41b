import type { PreviewEvent } from '@vantora/studio-contracts/preview/messages.ts';

/** A film that was left a moment ago, still running out of sight. */
export interface ParkedFilm {
  src: string;
  frame: HTMLIFrameElement;
  /** What it has said of itself, for its next player. */
  told: PreviewEvent[];
  /** What the server called its page when it was left. Null: what it shows is not known. */
  tag: Promise<string | null>;
}

/** Moves an element without loading its frames anew; older browsers lack it. */
type Mover = { moveBefore?: (node: Node, before: null) => void };

const KEPT_MS = 120_000;
let parked: (ParkedFilm & { place: HTMLElement; timer: ReturnType<typeof setTimeout> }) | undefined;

export const tagOfPage = (src: string): Promise<string | null> =>
  fetch(src, { method: 'HEAD', cache: 'no-store' }).then(
    (answer) => (answer.ok ? answer.headers.get('etag') : null),
    () => null,
  );

/** Whether the film still shows what its files say. */
export type IsCurrent = () => Promise<boolean>;

/** Keeps one film for a person who only has a look at Home. Answers whether it could. */
export function parkFilm(film: Omit<ParkedFilm, 'tag'>, isCurrent: IsCurrent): boolean {
  dropParked();
  const place = Object.assign(document.createElement('div'), { inert: true });
  const room: ShadowRoot & Mover = place.attachShadow({ mode: 'closed' });
  if (!room.moveBefore || !film.frame.isConnected) return false;
  // In its own size: laying it out anew would take longer than all else.
  const [width, height] = [film.frame.offsetWidth, film.frame.offsetHeight].map((length) => `${length}px`);
  Object.assign(place.style, { position: 'fixed', top: '100%', left: '0', width, height, visibility: 'hidden' });
  document.body.append(place);
  room.moveBefore(film.frame, null);
  // Nobody tells of changes any more, so the tag may name one that the film has not seen.
  const tag = tagOfPage(film.src).then(async (named) => ((await isCurrent()) ? named : null));
  parked = { ...film, place, tag, timer: setTimeout(dropParked, KEPT_MS) };
  return true;
}

/** Moves the film of that address into `box`. Any other is let go: it would only hold memory. */
export function takeParked(src: string, box: HTMLElement & Mover): ParkedFilm | undefined {
  const film = parked?.src === src ? parked : undefined;
  if (film) box.moveBefore!(film.frame, null);
  dropParked();
  return film;
}

function dropParked() {
  clearTimeout(parked?.timer);
  parked?.place.remove();
  parked = undefined;
}
