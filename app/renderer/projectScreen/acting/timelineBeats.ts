import { easeInOut, easeOut, type Easing } from '../../guide/easings.ts';
import { flyGuide } from '../../guide/flight.ts';
import { forFrames } from '../../guide/frames.ts';
import type { Guide } from '../../guide/guideHand.ts';
import type { ClipDifference } from '../../studio/clipDifferences.ts';
import type { followClips } from '../../timeline/flights/followClips.ts';
import {
  clipElement,
  clipFlight,
  clipSelector,
  clipFlightKind,
  type ClipFlight,
} from '../../timeline/flights/clipFlight.ts';
import { carryClip } from '../../timeline/flights/carryClip.ts';
import { leavingClip } from '../../timeline/flights/leavingClip.ts';
import { markChangeRow } from './changeRow.ts';

interface Beat {
  difference: ClipDifference;
  /** None yet for a clip that the timeline has not drawn, as it lies out of sight. */
  flight: ClipFlight | undefined;
  /** Keeps a new one from being seen in its place before it has come there. */
  veil?: HTMLStyleElement | undefined;
}

/** More clips than these are in their places at once. */
const MOST_BEATS = 6;
/** From so many on each is quicker. */
const MANY = 3;
/** Milliseconds: to raise or lower a clip, to carry, to trim, to drop it; and all of that where there are many. */
const [RAISE, CARRY, TRIM, DROP, HURRY] = [110, 300, 280, 240, 240];

interface Phase {
  lasts: number;
  ease: Easing;
  /** Travel, lift and press at a share of the phase. */
  at: (progress: number) => [travel: number, lift: number, press: number];
}

const phases: Record<ClipFlight['kind'], Phase[]> = {
  move: [
    { lasts: RAISE, ease: easeOut, at: (share) => [0, share, 1] },
    { lasts: CARRY, ease: easeInOut, at: (share) => [share, 1, 1] },
    { lasts: RAISE, ease: easeOut, at: (share) => [1, 1 - share, 1] },
  ],
  trim: [{ lasts: TRIM, ease: easeInOut, at: (share) => [share, 1, 1] }],
  leave: [{ lasts: DROP, ease: easeInOut, at: (share) => [share, share, 1 - share] }],
  drop: [
    { lasts: DROP, ease: easeInOut, at: (share) => [share, share, 1 - share] },
    { lasts: 1.6 * RAISE, ease: easeOut, at: (share) => [1, 1 - share, 0] },
  ],
};

/** What comes in the hand has only to be put down, and its name to be read. */
const putDown: Phase[] = [{ lasts: 420, ease: easeOut, at: (share) => [1, 1 - share, 1 - share] }];

/** For the timeline to draw what it has been taken to. Milliseconds. */
const DRAWN = 60;

/** Puts what has changed back to where it was, at once: new clips first, then from left to right. */
export function prepareBeats(differences: readonly ClipDifference[], signal: AbortSignal): Beat[] {
  const order = ({ kind, moment }: ClipDifference) => (kind === 'added' ? 0 : 1e6) + moment;
  const beats = differences
    .filter((difference) => difference.kind === 'removed' || clipFlightKind(difference))
    .toSorted((one, other) => order(one) - order(other))
    .slice(0, MOST_BEATS)
    .map((difference): Beat => {
      const flight = flightOf(difference);
      return { difference, flight, ...(!flight && difference.kind === 'added' && { veil: veilOf(difference.key) }) };
    });
  signal.addEventListener('abort', () => {
    for (const { flight, veil } of beats) {
      veil?.remove();
      flight?.release();
    }
  });
  return beats;
}

function veilOf(key: string): HTMLStyleElement {
  const veil = document.createElement('style');
  veil.textContent = `${clipSelector(key)} { visibility: hidden }`;
  return document.head.appendChild(veil);
}

export const clipsOf = (beats: readonly Beat[]) =>
  beats.map(({ difference }) => (difference.kind === 'removed' ? difference.before : difference.after));

function flightOf(difference: ClipDifference): ClipFlight | undefined {
  if (difference.kind === 'removed') return leavingClip(difference.before);
  const kind = clipFlightKind(difference);
  const clip = kind && clipElement(difference.key);
  return clip ? clipFlight(clip, kind) : undefined;
}

interface BeatParts {
  guide: Guide;
  /** Takes the timeline to them. */
  follow: ReturnType<typeof followClips>;
  runId: string | undefined;
  signal: AbortSignal;
}

export async function playBeats(beats: readonly Beat[], { guide, follow, runId, signal }: BeatParts): Promise<void> {
  for (const [place, beat] of beats.entries()) {
    const { difference } = beat;
    if (!beat.flight) {
      await follow.show(clipsOf([beat]));
      await forFrames(DRAWN, signal, () => {});
    }
    const flight = (beat.flight ??= signal.aborted ? undefined : flightOf(difference));
    beat.veil?.remove();
    if (!flight) continue;
    const clip = place === 0 && difference.kind === 'added' ? difference.after : undefined;
    const element = clip && clipElement(difference.key);
    const isThere =
      clip && element
        ? carryClip({ clip, element, flight }, guide, signal)
        : flyGuide(guide, () => flight.point(0, 0), signal);
    if (!(await isThere)) return;
    guide.say(difference.caption);
    const { domId, vnaId } = difference.kind === 'removed' ? difference.before : difference.after;
    const unmark = markChangeRow(runId, [domId, vnaId]);
    const all = element ? putDown : phases[flight.kind];
    const pace = beats.length < MANY ? 1 : Math.min(1, HURRY / all.reduce((sum, { lasts }) => sum + lasts, 0));
    for (const { at, ease, lasts } of all) {
      await forFrames(lasts * pace, signal, (progress) => {
        const [travel, lift, press] = at(ease(progress));
        flight.show(travel, lift);
        guide.steer(flight.point(travel, lift));
        guide.squeeze(press);
      });
    }
    unmark();
    guide.squeeze(0);
    flight.release();
  }
}
