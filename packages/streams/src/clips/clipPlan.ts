import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { Moment } from '../moments/pickMoments.ts';
import { labelReasons, otherReason, reasons } from '../moments/reasons.data.ts';
import { flashSeconds, freezeSeconds } from './clipFrame.ts';

export interface ClipPlan {
  /** The camera's share of the frame. */
  camRatio: number;
  accent: string;
  /** 0: none. */
  teaserLen: Seconds;
  /** When the moment comes, in the finished clip. */
  peakOut: Seconds;
  holdEnd: Seconds;
  totalLen: Seconds;
}

const camRatios = [0.4, 0.36, 0.44];
const accents = ['#FFD166', '#2DE2E6', '#FF3EA5', '#3DDC97', '#B388FF'];
const teaserSeconds: Seconds = 2.5;
const shortestWithTeaser: Seconds = 10;

/** How a moment becomes a clip. `index`: its number in the stream, from 0. */
export function planClip({ end, index, peak, start, why }: Omit<Moment, 'score'> & { index: number }): ClipPlan {
  const has = deservesTeaser(why) && end - start >= shortestWithTeaser && peak - start >= teaserSeconds;
  const lead = has ? teaserSeconds + flashSeconds : 0;
  const peakOut = lead + peak - start;
  const totalLen = lead + end - start + freezeSeconds;
  return {
    camRatio: camRatios[index % camRatios.length]!,
    accent: accents[index % accents.length]!,
    teaserLen: has ? teaserSeconds : 0,
    peakOut,
    holdEnd: Math.min(totalLen, peakOut + freezeSeconds + 1),
    totalLen,
  };
}

/** Only what is fun before one knows why: a win that is shown first is none any more. */
function deservesTeaser(why: string): boolean {
  const parts = why.split(' + ');
  const last = parts.at(-1)!;
  const onScreen = [...Object.values(labelReasons), otherReason].includes(last);
  if (onScreen && last !== labelReasons.funny && last !== otherReason) return false;
  const rest = (onScreen ? parts.slice(0, -1) : parts).join(' + ');
  return rest.includes(reasons.laughs) || rest === reasons.sound;
}
