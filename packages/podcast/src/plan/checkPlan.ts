/*
 * Judges plans and settings that come from elsewhere before they are used. `checkPlan` reads each
 * list loosely, puts the timed ones through `checkList` under rules of their own, compares the
 * cameras of the shots, and returns all sentences together without throwing.
 * `checkEpisodeSettings` does throw, at the first name it does not know. `PlanRefused` lets a
 * caller throw a list of such sentences as one refusal.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { CutPlan } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import {
  fillerSettings,
  noiseSettings,
  productionSettings,
  silenceSettingOf,
} from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import { cutStyleOf } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

export type PlanCheck = { ok: true } | { ok: false; problems: string[]; startsPastEnd: boolean };

/** A plan that nobody can cut by; `problems` are sentences for whoever has made it. */
export class PlanRefused extends Refusal {
  readonly problems: readonly string[];
  /**
   * The message stays general; what exactly is wrong travels in `problems`.
   */
  constructor(problems: readonly string[]) {
    super('This recording could not be cut. Nothing was changed; try another style.');
    this.problems = problems;
  }
}

/** Times are rounded, and recordings end between two frames. */
const slack: Seconds = 0.01;

interface ListRules {
  kind: 'keep' | 'cut' | 'mute';
  /** One may not begin before the one before it ends. */
  apart: boolean;
  /** It may end behind the recording. */
  overrun: boolean;
}

/** A plan that somebody else has made, before anything is cut by it. All that is wrong with it is said at once. */
export function checkPlan(
  plan: Partial<Record<'keep' | 'cuts' | 'mutes' | 'shots', unknown>>,
  { duration, cameras }: { duration: Seconds; cameras: readonly string[] },
): PlanCheck {
  // A list that is missing is read as empty, so a plan without it passes.
  const [keep, cuts, mutes, shots] = [plan.keep, plan.cuts, plan.mutes, plan.shots].map(listOf) as [
    Item[],
    Item[],
    Item[],
    Item[],
  ];
  // What is kept must lie wholly inside the recording and may not overlap. Cuts may overlap, mutes
  // may not, and both may run on behind the end as long as they begin inside.
  const problems = [
    ...checkList(keep, duration, { kind: 'keep', apart: true, overrun: false }),
    ...checkList(cuts, duration, { kind: 'cut', apart: false, overrun: true }),
    ...checkList(mutes, duration, { kind: 'mute', apart: true, overrun: true }),
    ...shots.flatMap(({ camera }, at) =>
      cameras.includes(camera as string)
        ? []
        : [`Shot ${at + 1} is on camera "${String(camera)}", which this session does not have.`],
    ),
  ];
  // A start that is missing becomes NaN, which is greater than nothing, so it does not count here.
  const startsPastEnd = [...keep, ...cuts, ...mutes].some(({ start }) => Number(start) > duration + slack);
  return problems.length === 0 ? { ok: true } : { ok: false, problems, startsPastEnd };
}

interface Item {
  start?: unknown;
  end?: unknown;
  camera?: unknown;
}

/**
 * An entry that is no object becomes an empty item instead of vanishing: it is then reported, and
 * those behind it keep their numbers.
 */
const listOf = (value: unknown): Item[] =>
  Array.isArray(value) ? value.map((item: unknown) => (typeof item === 'object' && item ? item : {})) : [];

function checkList(items: readonly Item[], duration: Seconds, { kind, apart, overrun }: ListRules): string[] {
  let previous: { name: string; start: Seconds; end: Seconds } | undefined;
  return items.flatMap((item, at) => {
    const name = `${kind} ${at + 1}`;
    const { start, end } = item;
    // Nothing is converted, so the text "3" is refused too. Such an item does not become
    // `previous`: the next one is compared with the last that had both times.
    if (!Number.isFinite(start) || !Number.isFinite(end)) return [`${name} has a start or end that is not a number.`];
    const span = { name, start: start as Seconds, end: end as Seconds };
    // In a recording of 60 s, a keep from 58 to 60.005 passes by the slack and one to 60.02 does
    // not; a cut from 58 to 75 passes, as only its start is measured. Order is checked for every
    // kind, and an overlap is only named when the order is right.
    const problems = [
      span.end < span.start - slack && `${name} ends before it starts.`,
      (span.start < 0 || (overrun ? span.start : span.end) > duration + slack) &&
        `${name} is outside the recording (0.00 to ${duration.toFixed(2)} s).`,
      previous && span.start < previous.start
        ? `${name} starts before ${previous.name}.`
        : apart && previous && span.start < previous.end && `${name} overlaps ${previous.name}.`,
    ];
    // Set even when the item has problems, so the next is still measured against its direct
    // neighbour.
    previous = span;
    return problems.filter((problem) => typeof problem === 'string');
  });
}

/** Settings come from pages and agents. What is not said has its usual value. */
export function checkEpisodeSettings({
  style,
  silence,
  fillers,
  noise,
  production,
}: Partial<Record<keyof CutPlan | 'noise' | 'production', unknown>>): void {
  // Only the table's own keys count; a name that each object inherits, such as "toString", is
  // unknown.
  const has = (table: object, name: unknown) => Object.hasOwn(table, String(name));
  const wrong = (what: string, name: unknown) => new Refusal(`There is no ${what} called ${String(name)}.`);
  if (style !== undefined && !cutStyleOf(String(style))) throw wrong('style', style);
  if (silence !== undefined && !silenceSettingOf(String(silence))) throw wrong('silence setting', silence);
  // Only text is looked up here; fillers of another type are passed over.
  if (typeof fillers === 'string' && !has(fillerSettings, fillers)) throw wrong('filler setting', fillers);
  if (noise !== undefined && !has(noiseSettings, noise)) throw wrong('noise setting', noise);
  if (production !== undefined && !has(productionSettings, production)) throw wrong('setup talk setting', production);
}
