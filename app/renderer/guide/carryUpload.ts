/*
 * Animates the guide carrying an uploaded file from the element it was given to over to its tile,
 * then has him name the file. One module-wide controller lets each new upload end the one before.
 * The tile is looked for first, then the guide is claimed, moved along two arcs or placed at once
 * under reduced motion, and released after his words.
 */
import type { Point, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { reducedMotion } from '../frame/motionPreference.ts';
import { burstConfetti } from './confetti.ts';
import { between, easeInOut, within, type Easing } from './easings.ts';
import { forFrames } from './frames.ts';
import { claimGuide, type Guide } from './guideHand.ts';

/** Milliseconds. */
const LASTS = { pickUp: 320, carry: 620, words: 4_500, longestSearch: 2_000 };
/** The way rises by this share of its length. */
const LIFT = { pickUp: 0.12, carry: 0.3 };
/** Pixels. */
const CARD = 56;

let running = new AbortController();

/** Zibbo takes a file that has just come in from where it was given to its place among the media, and says where it is. */
export async function carryUpload(path: ProjectPath, source: Element): Promise<void> {
  // Measured before the wait below, since the source may have moved or gone by the time the tile
  // is found.
  const { height, left, top } = source.getBoundingClientRect();
  running.abort();
  running = new AbortController();
  const { signal } = running;
  const place = document.hidden ? null : await placeOf(path, signal);
  if (!place || signal.aborted) return;
  const name = path.slice(path.lastIndexOf('/') + 1);
  const from = { x: left + 32, y: top + height / 2 };
  // This start counts only when the guide has no last position; otherwise he sets out from there.
  const guide = claimGuide({ x: from.x - 80, y: from.y - 80 });
  if (reducedMotion()) guide.steer(middleOf(place));
  else await carry(guide, { from, name, place, signal });
  guide.say(`I put ${name} in your assets`, 'It’s in the media panel, ready to use anywhere in the video.');
  // Used as a plain timer. A newer upload aborts it, so the wait ends at once and the release
  // still follows.
  await forFrames(LASTS.words, signal, () => {});
  guide.release();
}

interface Carrying {
  from: Point;
  place: Element;
  name: string;
  signal: AbortSignal;
}

async function carry(guide: Guide, { from, name, place, signal }: Carrying): Promise<void> {
  const start = guide.at();
  await forFrames(LASTS.pickUp, signal, (progress) =>
    guide.steer(onArc(start, from, LIFT.pickUp, easeInOut(progress))),
  );
  // An abort also resolves `forFrames`, so being here does not mean that he has arrived.
  if (signal.aborted || !guide.holds()) return;
  guide.squeeze(1);
  const card = uploadCard(place.querySelector('img')?.currentSrc, name);
  const to = middleOf(place);
  // The scale at landing: a place 28 pixels high gives 28 / 56 = 0.5, one of 10 counts as 24, and
  // one above 56 leaves the card at full size.
  const small = Math.min(1, Math.max(place.getBoundingClientRect().height, 24) / CARD);
  let before = from;
  await forFrames(LASTS.carry, signal, (progress) => {
    // Whoever has taken him away carries something else.
    if (!guide.holds()) return card.remove();
    const at = onArc(from, to, LIFT.carry, easeInOut(progress));
    guide.steer(at);
    card.style.translate = `calc(${at.x}px - 50%) ${at.y + 4}px`;
    // The card leans against its movement: 10 pixels to the right since the last frame give -14
    // degrees, and no step gives more than 18 either way.
    card.style.rotate = `${-within(1.4 * (at.x - before.x), -18, 18)}deg`;
    card.style.scale = String(between(1, small, progress ** 3));
    // Fully opaque until 92% of the way, then gone by the end; at 96% it is 0.5.
    card.style.opacity = String(within((1 - progress) / 0.08));
    before = at;
  });
  // An abort settles the wait without a last draw, so the card has to be taken out here as well.
  card.remove();
  guide.squeeze(0);
  if (signal.aborted || !guide.holds()) return;
  place.animate([{ scale: 1.06 }, { scale: 1 }], { duration: 260, easing: 'ease-out' });
  burstConfetti(to, 10);
}

/** The file's tile, or what opens the media where they are folded. It takes a moment until a new file is listed. */
async function placeOf(path: ProjectPath, signal: AbortSignal): Promise<Element | null> {
  const find = () => document.querySelector(`[data-shelf-item="${CSS.escape(path)}"]`);
  const found = new AbortController();
  const until = AbortSignal.any([signal, found.signal]);
  // The first check runs at once, so a tile that is already listed ends the search without a wait.
  await forFrames(LASTS.longestSearch, until, () => find() && found.abort());
  const tile = find();
  tile?.scrollIntoView({ block: 'nearest' });
  return tile ?? document.querySelector('[data-rail-kind="media"]');
}

function middleOf(place: Element): Point {
  const { height, left, top, width } = (place.querySelector('img') ?? place).getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

function onArc(from: Point, to: Point, lift: number, progress: ReturnType<Easing>): Point {
  const top = {
    x: (from.x + to.x) / 2,
    y: Math.min(from.y, to.y) - Math.hypot(to.x - from.x, to.y - from.y) * lift,
  };
  // A quadratic curve with `top` as its control point, so it passes halfway to it: from (0, 0) to
  // (100, 0) with a lift of 0.3, `top` is (50, -30) and the middle of the way is (50, -15).
  const at = (axis: 'x' | 'y') =>
    between(between(from[axis], top[axis], progress), between(top[axis], to[axis], progress), progress);
  return { x: at('x'), y: at('y') };
}

/** What he holds: the file's picture, or its name. */
function uploadCard(picture: string | undefined, label: string): HTMLElement {
  const card = document.createElement('div');
  card.dataset.uploadCarried = '';
  card.className =
    'pointer-events-none fixed top-0 left-0 z-(--layer-guide-cursor) grid origin-top place-items-center overflow-hidden rounded-panel bg-raised text-tool font-strong whitespace-nowrap text-ink shadow-pop ring-2 ring-accent';
  card.style.height = `${CARD}px`;
  if (picture) {
    const image = new Image();
    image.src = picture;
    image.className = 'size-full object-cover';
    card.style.width = `${CARD}px`;
    card.append(image);
  } else {
    card.style.padding = '0 10px';
    card.textContent = label;
  }
  document.body.append(card);
  return card;
}
