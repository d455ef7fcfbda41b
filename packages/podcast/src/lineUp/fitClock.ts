import type { FileSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Hit } from './findHits.ts';

/** No quartz is further off; what is steeper is a jump, or chance. */
const mostDrift = 500e-6;
/** What is left of echo and noise between two hits. */
const slack: FileSeconds = 0.004;
/** A shorter stretch says nothing about a clock. */
const leastSpan: FileSeconds = 20;

/** Files and their places on one clock, from `from` until the next stretch begins. */
interface Stretch {
  from: FileSeconds;
  /** The other recording's time at the file's start, were it all like this stretch. */
  offset: FileSeconds;
}

export interface FittedClock {
  /** How much longer a second of the other recording is, less 1: negative for a file whose clock runs fast. */
  drift: number;
  stretches: Stretch[];
  maxResidualMs: number;
  /** Hits that fit into no stretch. */
  strays: number;
}

/** One clock through all hits, with a new stretch wherever the recording has jumped. */
export function fitClock(hits: readonly Hit[]): FittedClock | undefined {
  const groups = groupsOf(hits);
  if (!groups.length) return undefined;
  const kept = groups.flat();
  const drift = driftOf(groups);
  const stretches = groups.map((group, at) => ({
    // The jump lies somewhere between the two hits around it.
    from: at === 0 ? 0 : (groups[at - 1]!.at(-1)!.at + group[0]!.at) / 2,
    offset: median(group.map(({ at: time, offset }) => offset - drift * time)),
  }));
  const errors = groups.flatMap((group, index) =>
    group.map(({ at, offset }) => Math.abs(offset - drift * at - stretches[index]!.offset)),
  );
  return { drift, stretches, maxResidualMs: Math.max(...errors) * 1000, strays: hits.length - kept.length };
}

function groupsOf(hits: readonly Hit[]): Hit[][] {
  const groups: Hit[][] = [];
  for (const hit of hits) {
    // A stretch may go on behind a stray hit.
    const group = groups.slice(-2).findLast((one) => follows(one.at(-1)!, hit));
    if (group) {
      group.push(hit);
      if (group !== groups.at(-1)) groups.pop();
    } else groups.push([hit]);
  }
  const firm = groups.filter(({ length }) => length > 1);
  return firm.length ? firm : groups.slice(0, 1);
}

const follows = (before: Hit, after: Hit) =>
  Math.abs(after.offset - before.offset) <= slack + mostDrift * (after.at - before.at);

/** The slope that all stretches share. */
function driftOf(groups: readonly Hit[][]): number {
  let [products, squares, span] = [0, 0, 0];
  for (const group of groups) {
    const [time, offset] = [mean(group.map(({ at }) => at)), mean(group.map((hit) => hit.offset))];
    for (const hit of group) {
      products += (hit.at - time) * (hit.offset - offset);
      squares += (hit.at - time) ** 2;
    }
    span = Math.max(span, group.at(-1)!.at - group[0]!.at);
  }
  return span < leastSpan ? 0 : products / squares;
}

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;

function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  return (sorted[(sorted.length - 1) >> 1]! + sorted[sorted.length >> 1]!) / 2;
}
