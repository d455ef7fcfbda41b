import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import { hashText } from '@vantora/studio-contracts/hashText.ts';
import { isPinned } from './orderMoments.ts';

/** What a person has done with moments so far. */
export interface Taste {
  seed: string;
  actions: readonly { moment: string }[];
}

/** With fewer, their choice may be chance. */
const fewestActions = 3;
/** So many until it counts in full. */
const sureAfter = 20;
/** Every so many places there is something of which the person has taken nothing yet. */
const discoveryEvery = 5;

const featuresOf = ({ film, formatSkill, mechanic, role, x }: Moment) =>
  [
    ['role', role],
    ['mechanic', mechanic],
    ['format', formatSkill],
    ['film', film],
    ['by', x?.handle],
  ].flatMap(([name, value]) => (value ? [`${name}:${value}`] : []));

/** How much more often the person takes what has a feature than the library has it. */
function weigh(moments: readonly Moment[], { actions }: Taste) {
  const acted = new Set(actions.map(({ moment }) => moment));
  const taken = moments.filter(({ id }) => acted.has(id));
  if (taken.length < fewestActions) return undefined;
  const shares = (some: readonly Moment[]) => {
    const counts = new Map<string, number>();
    for (const feature of some.flatMap(featuresOf)) counts.set(feature, (counts.get(feature) ?? 0) + 1 / some.length);
    return counts;
  };
  const usual = shares(moments);
  const pulls = new Map([...shares(taken)].map(([feature, share]) => [feature, share - usual.get(feature)!]));
  return { acted, pulls, damping: Math.min(1, taken.length / sureAfter) };
}

const areAlike = (a: Moment | undefined, b: Moment) =>
  a !== undefined &&
  ((a.film !== undefined && a.film === b.film) ||
    (a.mechanic !== undefined && a.mechanic === b.mechanic && a.role === b.role));

/** Nothing when too little is known of the person. Pinned moments stay where they are. */
export function rankByTaste(moments: readonly Moment[], taste: Taste, day: string): Moment[] | undefined {
  const weights = weigh(moments, taste);
  if (!weights) return undefined;
  const { acted, damping, pulls } = weights;
  const free = moments.filter((moment) => !isPinned(moment));
  const scored = free.map((moment, place) => {
    const pull = featuresOf(moment).reduce((sum, feature) => sum + (pulls.get(feature) ?? 0), 0);
    return {
      moment,
      score: (1 + damping * pull) / Math.log2(place + 2),
      roll: hashText(`${taste.seed}${day}${moment.id}`),
    };
  });
  const inOrder = {
    score: scored.toSorted((a, b) => b.score - a.score).map(({ moment }) => moment),
    roll: scored.toSorted((a, b) => a.roll - b.roll).map(({ moment }) => moment),
  };

  const left = new Set(free);
  let unknownLeft = free.filter(({ id }) => !acted.has(id)).length;
  const picks: Moment[] = [];
  while (left.size > 0) {
    // A library of thousands would be searched thousands of times.
    if (picks.length % 64 === 0)
      for (const key of ['score', 'roll'] as const) inOrder[key] = inOrder[key].filter((moment) => left.has(moment));
    const discovers = (picks.length + 1) % discoveryEvery === 0;
    const isCandidate = (moment: Moment) => left.has(moment) && !(discovers && unknownLeft > 0 && acted.has(moment.id));
    const candidates = inOrder[discovers ? 'roll' : 'score'];
    const last = picks.at(-1);
    const pick =
      candidates.find((moment) => isCandidate(moment) && !areAlike(last, moment)) ?? candidates.find(isCandidate)!;
    left.delete(pick);
    if (!acted.has(pick.id)) unknownLeft--;
    picks.push(pick);
  }
  const next = picks.values();
  return moments.map((moment) => (isPinned(moment) ? moment : next.next().value!));
}
