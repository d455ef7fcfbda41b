import type { StageElement } from '@vantora/studio-contracts/stage/stageElement.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';

/** One thing that a person sees has changed. */
export type StageChange =
  | { kind: 'moved' | 'recoloured' | 'resized' | 'retexted'; before: StageElement; after: StageElement }
  | { kind: 'added'; after: StageElement }
  | { kind: 'removed'; before: StageElement };

type Test = (element: StageElement) => boolean;

interface Pair {
  before: StageElement;
  after: StageElement;
}

/** Pixels of the film: less is rounding. */
const STILL = 1;
/** Text that has grown pushes what stands beside it by as much, and by the halves of what is centred. */
const REFLOW = 2;

/**
 * What became of the stage between two looks at one moment, without what only follows from something else: children that
 * ride along, colours that are inherited, neighbours that were pushed aside.
 */
export function diffStageElements(before: readonly StageElement[], after: readonly StageElement[]): StageChange[] {
  // A place says who somebody is, and where, only while as many stand beside it as before.
  const [countBefore, countAfter] = [siblings(before), siblings(after)];
  const isSteady: Test = ({ parent }) => countBefore.get(parent) === countAfter.get(parent);
  const pairs = matchElements(before, after, isSteady);
  const pairOf = new Map(pairs.map((pair) => [pair.after.key, pair]));
  const pushes = reflowIn(pairs);
  const changesOf = new Map(
    pairs.map((pair) => [pair.after, changesIn(pair, pairOf.get(pair.after.parent ?? ''), pushes, isSteady)]),
  );

  const kept = new Set(pairs.map((pair) => pair.before));
  const isNew = new Set(after.filter((element) => !changesOf.has(element)).map(({ key }) => key));
  const isGone = new Set(before.filter((element) => !kept.has(element)).map(({ key }) => key));
  // Of what came or went as a whole only the top is told.
  return [
    ...after.flatMap(
      (element): StageChange[] =>
        changesOf.get(element) ?? (isNew.has(element.parent ?? '') ? [] : [{ kind: 'added', after: element }]),
    ),
    ...before.flatMap((element): StageChange[] =>
      kept.has(element) || isGone.has(element.parent ?? '') ? [] : [{ kind: 'removed', before: element }],
    ),
  ];
}

/** By the surest sign first. What has been matched takes no further part. */
function matchElements(before: readonly StageElement[], after: readonly StageElement[], isSteady: Test): Pair[] {
  const [old, fresh] = [new Set(before), new Set(after)];
  const pairs: Pair[] = [];
  const pass = (sign: (element: StageElement) => string | null) => {
    const bySign = new Map<string, StageElement[]>();
    for (const element of old) {
      const own = sign(element);
      if (own !== null) bySign.set(own, [...(bySign.get(own) ?? []), element]);
    }
    for (const element of fresh) {
      const own = sign(element);
      const match = own === null ? undefined : bySign.get(own)?.shift();
      if (!match) continue;
      pairs.push({ before: match, after: element });
      old.delete(match);
      fresh.delete(element);
    }
  };
  pass(({ vnaId }) => vnaId);
  pass(({ id, tag }) => (id === null ? null : `${tag}#${id}`));
  pass(({ tag, text }) => (text === '' ? null : `${tag}:${text}`));
  pass((element) => (element.vnaId === null && isSteady(element) ? element.key : null));
  pass((element) => (element.vnaId === null && !isSteady(element) ? shapeOf(element) : null));
  return pairs;
}

function siblings(elements: readonly StageElement[]): Map<string | null, number> {
  const counts = new Map<string | null, number>();
  for (const { parent } of elements) counts.set(parent, (counts.get(parent) ?? 0) + 1);
  return counts;
}

const shapeOf = ({ background, box, parent, tag }: StageElement) =>
  [parent, tag, Math.round(box.width), Math.round(box.height), background].join();

const displacement = ({ after, before }: Pair): Point => ({
  x: after.box.x - before.box.x,
  y: after.box.y - before.box.y,
});
const growth = ({ after, before }: Pair): Point => ({
  x: Math.abs(after.box.width - before.box.width),
  y: Math.abs(after.box.height - before.box.height),
});
const isMore = ({ x, y }: Point, than: number) => Math.abs(x) > than || Math.abs(y) > than;

/** By parent: how much the one of its children that has grown or shrunk most did so. */
function reflowIn(pairs: readonly Pair[]): Map<string | null, Point> {
  const most = new Map<string | null, Point>();
  for (const pair of pairs) {
    const by = growth(pair);
    if (!isMore(by, STILL) && pair.before.text === pair.after.text) continue;
    const { x, y } = most.get(pair.after.parent) ?? { x: 0, y: 0 };
    most.set(pair.after.parent, { x: Math.max(x, by.x), y: Math.max(y, by.y) });
  }
  return most;
}

function changesIn(
  pair: Pair,
  around: Pair | undefined,
  pushes: ReadonlyMap<string | null, Point>,
  isSteady: Test,
): StageChange[] {
  const { after, before } = pair;
  const way = displacement(pair);
  const others = around && displacement(around);
  const ridesAlong =
    others && isMore(others, STILL) && !isMore({ x: way.x - others.x, y: way.y - others.y }, 2 * STILL);
  const push = pushes.get(after.parent);
  const isInReach = push && Math.abs(way.x) <= push.x + REFLOW && Math.abs(way.y) <= push.y + REFLOW;
  // What comes or goes beside it pushes it too.
  const isPushed = !(before.placed && after.placed) && (!isSteady(after) || isInReach);
  const isInherited =
    before.background === after.background &&
    around?.before.color === before.color &&
    around.after.color === after.color;
  const isRecoloured = before.color !== after.color || before.background !== after.background;
  const kinds = [
    isMore(way, STILL) && !ridesAlong && !isPushed && 'moved',
    isRecoloured && !isInherited && 'recoloured',
    before.fontSize !== after.fontSize && before.text !== '' && after.text !== '' && 'resized',
    before.text !== after.text && 'retexted',
  ] as const;
  return kinds.flatMap((kind) => (kind ? [{ kind, before, after }] : []));
}
