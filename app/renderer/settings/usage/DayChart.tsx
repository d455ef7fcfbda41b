/*
 * Draws a bar for each day against a scale of four lines, with a label for the day under the
 * pointer or in focus. The days come as a list of their own beside the sums, so a day without
 * charges still has its bar and can be pressed. Which day is picked belongs to the parent: a press
 * reports the day, or undefined if it was picked already. Only the day the label speaks of is kept
 * here.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { useRoving } from '@vantora/kit/surfaces/useRoving.ts';
import { useState } from 'react';
import { chartTop, type UsageSums } from './usageSums.ts';
import { figure, shortDay } from './usageWords.ts';

interface DayChartProps {
  days: readonly string[];
  sums: UsageSums;
  /** Only its charges are listed. */
  picked: string | undefined;
  onPick: (day: string | undefined) => void;
}

/** px */
const highest = 96;
/**
 * Days without charges keep a bar this high, so that they can be seen as days at all.
 */
const lowest = 2;
/**
 * The lines of the scale, from the base to the full height. With a top of 300 they read 0, 100,
 * 200 and 300.
 */
const thirds = [0, 1, 2, 3];

/** What was spent on each day. A press lists that day's charges alone. */
export function DayChart({ days, onPick, picked, sums }: DayChartProps) {
  const [shown, setShown] = useState<string>();
  const roving = useRoving<HTMLDivElement>('horizontal');
  const spent = (day: string) => sums.days.get(day)?.credits ?? 0;
  // Needs at least one day, as the greatest of no numbers is -Infinity. When nothing was spent it
  // is 0, and the scale then shows a figure on its base line alone.
  const most = Math.max(...days.map(spent));
  const top = chartTop(most);
  // It is -1 when no day is shown, and also when the shown day is not among the days, and then no
  // label is drawn.
  const place = shown === undefined ? -1 : days.indexOf(shown);
  // The middle of the day's bar in percent of the width. Of 30 days the first gives 0.5 / 30,
  // about 1.7, and the last 29.5 / 30, about 98.3.
  const along = ((place + 0.5) / days.length) * 100;
  // Beneath the bars each seventh day is named, starting with the first. The later ones show the
  // day of the month alone, turned into a number so that 08 reads 8.
  return (
    <div className="relative mt-3 pr-[52px]">
      <div aria-hidden className="absolute inset-x-0 top-[30px]" style={{ height: highest }}>
        {thirds.map((part) => (
          <span
            key={part}
            className="figures absolute inset-x-0 flex items-center border-b border-line text-micro leading-none text-ink-3"
            style={{ bottom: (part / 3) * highest }}
          >
            <span className="absolute right-0 bottom-1">{(part === 0 || most > 0) && figure((top / 3) * part)}</span>
          </span>
        ))}
      </div>
      <div
        {...roving}
        role="group"
        aria-label="Credits by day"
        className="relative flex h-[126px] items-end gap-1"
        onPointerLeave={() => setShown(undefined)}
      >
        {days.map((day) => {
          const isPicked = day === picked;
          const credits = spent(day);
          // The button takes the full height of the chart, so a low bar is as easy to hit as a
          // high one. With a top of 200, 50 credits give 24 of the 96 px, while 1 credit would
          // give about half a pixel and is raised to the lowest height.
          return (
            <button
              key={day}
              type="button"
              data-rove
              aria-pressed={isPicked}
              aria-label={`${shortDay(day)}, ${figure(credits)} credits`}
              onPointerEnter={() => setShown(day)}
              onFocus={() => setShown(day)}
              onBlur={() => setShown(undefined)}
              onClick={() => onPick(isPicked ? undefined : day)}
              className="group flex h-full min-w-0 flex-1 items-end rounded-t-[3px]"
            >
              <i
                className={classNames(
                  'w-full rounded-t-[3px] transition-colors group-hover:bg-ink group-hover:opacity-100',
                  isPicked ? 'bg-ink' : credits > 0 ? 'bg-line-control opacity-55' : 'bg-line-control opacity-25',
                )}
                style={{ height: Math.max(lowest, (credits / top) * highest) }}
              />
            </button>
          );
        })}
        {place >= 0 && (
          <span
            role="status"
            className="figures pointer-events-none absolute top-0 rounded-control bg-solid px-2 py-0.5 text-tool whitespace-nowrap text-on-solid"
            // Shifted by as much of its own width, so that it stays inside at both ends.
            style={{ left: `${along}%`, transform: `translateX(-${along}%)` }}
          >
            {shortDay(shown!)} · {figure(spent(shown!))} credits ·{' '}
            {shown === picked ? 'Click to show every day' : "Click to show only this day's charges"}
          </span>
        )}
      </div>
      <div aria-hidden className="figures mt-[5px] flex text-micro text-ink-3">
        {days.map((day, at) => (
          <span key={day} className="min-w-0 flex-1 whitespace-nowrap">
            {at % 7 === 0 && (at === 0 ? shortDay(day).replace(/^\w+ /, '') : Number(day.slice(8)))}
          </span>
        ))}
      </div>
    </div>
  );
}
