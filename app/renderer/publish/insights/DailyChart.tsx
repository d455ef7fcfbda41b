/*
 * Shows one measure over a span of days, as a sum in the heading and a line below it. The metric
 * is this component's own state, while the range belongs to the caller: picking another calls
 * onRange, and new days come back through props. LineChart draws the points prepared here.
 */
import { Select } from '@vantora/kit/controls/Select.tsx';
import { insightMetrics, type InsightDay, type InsightMetric } from '@vantora/studio-contracts/publish/insights.ts';
import { useState, type ReactNode } from 'react';
import { LineChart } from './LineChart.tsx';
import { dateText, numberText, watchTime } from './numbers.ts';

const metrics: Record<InsightMetric, string> = {
  views: 'Views',
  likes: 'Likes',
  comments: 'Comments',
  watch_time_minutes: 'Watch time',
};
/**
 * Integer keys are listed in ascending order by Object.entries, so the menu runs from the shortest
 * range to the longest. The keys come out as strings, hence the String and Number conversions
 * around the Select.
 */
const ranges = { 7: 'Last 7 days', 28: 'Last 28 days', 90: 'Last 3 months', 365: 'Last year' };

interface DailyChartProps {
  days: readonly InsightDay[];
  range: number;
  onRange: (days: number) => void;
  isBusy?: boolean;
  /** "Across your videos, daily" */
  name: string;
  /** Beside the sum. */
  about?: string | undefined;
  children?: ReactNode;
}

/** The sum of a measure, and its days as a line. */
export function DailyChart({ about, children, days, isBusy = false, name, onRange, range }: DailyChartProps) {
  const [metric, setMetric] = useState<InsightMetric>('views');
  const write = metric === 'watch_time_minutes' ? watchTime : numberText;
  // A day without this measure adds nothing to the sum, and is drawn at zero in the line.
  const sum = days.reduce((all, day) => all + (day[metric] ?? 0), 0);
  // Spaces the dates below the chart. For 28 days this is 6, which marks days 0, 6, 12, 18 and 24,
  // and the last day, 27, is marked as well. A mark closer to the end than half a step is left out
  // so that it can't crowd the last one: with 26 days, day 24 goes unmarked.
  const every = Math.max(1, Math.ceil(days.length / 5));
  return (
    <section className="mt-6">
      <header className="flex items-center gap-2 text-tool">
        <h2 className="cut-wide text-title font-title">
          {write(sum)} {metric === 'watch_time_minutes' ? 'watched' : metrics[metric].toLowerCase()}
        </h2>
        {about && <span className="text-ink-2">{about}</span>}
        <span className="ml-auto flex">
          <Select
            bare
            label="Metric"
            value={metric}
            options={insightMetrics.map((value) => ({ value, label: metrics[value] }))}
            onChange={setMetric}
          />
          <Select
            bare
            label="Range"
            value={String(range)}
            options={Object.entries(ranges).map(([value, label]) => ({ value, label }))}
            onChange={(value) => onRange(Number(value))}
          />
        </span>
      </header>
      <div className={`mt-3 transition-opacity ${isBusy ? 'opacity-50' : ''}`}>
        {days.length > 0 ? (
          <LineChart
            label={`${name} ${metrics[metric].toLowerCase()}`}
            points={days.map((day, at) => ({
              label: dateText(`${day.date}T12:00:00`),
              value: day[metric] ?? 0,
              readout: write(day[metric]),
              tick:
                at === days.length - 1 || (at % every === 0 && at < days.length - every / 2)
                  ? dateText(`${day.date}T12:00:00`)
                  : undefined,
            }))}
          />
        ) : (
          <p className="py-6 text-ink-2">No numbers yet. YouTube counts for a day or two first.</p>
        )}
        {children}
      </div>
    </section>
  );
}
