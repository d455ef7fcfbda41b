/*
 * Ranks what was spent by kind or by member, with a bar, the credits, the share of the period and,
 * where earlier sums are known, the change since then. The same lookup serves the present and the
 * earlier sums, so a group is compared with itself under one key. Groups with two or more parts
 * can be opened; a member's parts are kinds. Bars compare with the largest entry of their own
 * list, while percentages go by all credits of the period, in the opened parts too.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { type ReactNode, useState } from 'react';
import type { Before } from './readUsage.ts';
import { dayOf, type Group, partsOf, tz, type UsageSums } from './usageSums.ts';
import { changeWords, familyOf, figure, shortDay } from './usageWords.ts';

export type Grouping = 'family' | 'member';
export const groupLabels: Record<Grouping, string> = { family: 'kind', member: 'member' };

interface GroupsProps {
  sums: UsageSums;
  before: Before | undefined;
  grouping: Grouping;
}

const groupsOf = (sums: UsageSums, grouping: Grouping) => (grouping === 'family' ? sums.families : sums.members);

/** The most expensive first. */
export function UsageGroups({ before, grouping, sums }: GroupsProps) {
  // Sorts a copy, so the map in the sums keeps its order. Groups with equal credits stay in that
  // order.
  const groups = [...groupsOf(sums, grouping)].toSorted(([, one], [, other]) => other.credits - one.credits);
  // At least 1, so that groups which all come to 0 do not divide by zero. Groups of 80 and 20
  // credits get bars of 1 and 0.25.
  const most = Math.max(1, ...groups.map(([, { credits }]) => credits));
  // A group that the earlier period did not have counts as 0 there. Without an earlier period no
  // change is drawn at all, and the column is gone.
  return (
    <ul aria-label={`Credits by ${groupLabels[grouping]}`} className="mt-3.5 text-read">
      {groups.map(([key, group]) => (
        <GroupRow
          key={key}
          id={key}
          group={group}
          grouping={grouping}
          share={group.credits / most}
          ofAll={sums.credits}
          change={
            before && (
              <Change now={group.credits} was={groupsOf(before.sums, grouping).get(key)?.credits ?? 0} {...before} />
            )
          }
        />
      ))}
    </ul>
  );
}

function Change({ end, now, start, was }: Pick<Before, 'start' | 'end'> & { now: number; was: number }) {
  const words = changeWords(now, was);
  const range = `${shortDay(dayOf(start, tz))} to ${shortDay(dayOf(end, tz))}`;
  // No words and 0% look alike, so that only real changes stand out; a rise then has another shade
  // than a fall.
  const look = !words || words === '0%' ? 'text-ink-3' : now > was ? 'text-ink' : 'text-ink-2';
  return (
    <span title={`${range}: ${figure(was)} credits`} className={`figures w-11 text-right text-micro ${look}`}>
      {words ?? <span aria-label="None">–</span>}
    </span>
  );
}

interface GroupRowProps {
  id: string;
  group: Group;
  grouping: Grouping;
  /** Of the most expensive one. */
  share: number;
  /** All credits of the period. */
  ofAll: number;
  change: ReactNode;
}

/** Where there is more to tell than its sum, a press opens it. */
function GroupRow({ change, group, grouping, id, ofAll, share }: GroupRowProps) {
  const [isOpen, setOpen] = useState(false);
  // Asked for members too, whose id is no kind. What it answers is used for the row itself only
  // when grouping by kind.
  const { all, counts, icon } = familyOf(id);
  const isFamily = grouping === 'family';
  // A member without a name is shown by the id.
  const name = isFamily ? all : (group.name ?? id);
  const parts = partsOf(group);
  // The bars of the parts are measured within this group: parts of 60 and 15 fill 100% and 25%,
  // however small the group is among the others.
  const most = Math.max(1, ...group.parts.values());
  const partName = (part: string) => (isFamily ? part : familyOf(part).all);
  // Takes for granted that a group has at least one part. Of three parts the row names the first
  // and adds +2. If the first has an empty name the row leaves out both, while the opened list
  // calls it Others.
  const first = partName(parts[0]![0]);
  const row = (
    <>
      <Icon name={isFamily ? icon : 'person'} size={16} className="flex-none text-ink-3" />
      <span className="min-w-0 flex-1 truncate text-left">
        <b className="font-strong">{name}</b>{' '}
        <span className="figures text-ink-3">
          {isFamily ? counts(group) : group.count === 1 ? '1 charge' : `${group.count} charges`}
          {first && ` · ${first}${parts.length > 1 ? ` +${parts.length - 1}` : ''}`}
        </span>
      </span>
      <Bar share={share} />
      <span className="figures w-[52px] text-right">{figure(group.credits)}</span>
      <Share of={group.credits} all={ofAll} />
      {change}
    </>
  );
  const look = 'flex h-8 w-full items-center gap-[11px]';
  // A single part is already named in the row and would only repeat its sum, so there is no
  // button.
  if (parts.length < 2) return <li className={look}>{row}</li>;
  // Where the rows have a change column, each part ends in an empty space of the same width.
  // Without it the figures of the parts would not line up with those above.
  return (
    <li>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className={`${look} hover:bg-hover`}
      >
        {row}
      </button>
      {isOpen && (
        <ul aria-label={`Of ${name}`} className="pb-1.5 pl-[27px] text-tool text-ink-2">
          {parts.map(([part, credits]) => (
            <li key={part} className="flex h-6 items-center gap-[11px]">
              <span className="min-w-0 flex-1 truncate">{partName(part) || 'Others'}</span>
              <Bar share={Math.round((credits / most) * 100) / 100} />
              <span className="figures w-[52px] text-right">{figure(credits)}</span>
              <Share of={credits} all={ofAll} />
              {change && <span className="w-11" />}
            </li>
          ))}
        </ul>
      )}
    </li>
  );
}

/** Of all credits of the period. */
const Share = ({ all, of }: { of: number; all: number }) => (
  <span className="figures w-8 text-right text-micro text-ink-3">{Math.round((of / Math.max(1, all)) * 100)}%</span>
);

/**
 * The share runs from 0 to 1. The least width leaves a sliver to see even for 0.
 */
const Bar = ({ share }: { share: number }) => (
  <span aria-hidden className="w-[120px] flex-none">
    <i className="block h-1 min-w-0.5 rounded-[2px] bg-ink-3" style={{ width: `${share * 100}%` }} />
  </span>
);
