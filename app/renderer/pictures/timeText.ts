import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** How long work on a recording takes, as well as that can be known: "about 4 min", "2 to 5 min". */
export function timeText(most: Seconds, least = most): string {
  const [unit, name] = most < 55 ? [1, 's'] : most < 5400 ? [60, 'min'] : [3600, 'h'];
  const [from, to] = [least, most].map((time) =>
    unit === 1 ? Math.max(5, Math.round(time / 5) * 5) : Math.max(1, Math.round(time / unit)),
  );
  return from === to ? `about ${to} ${name}` : `${from} to ${to} ${name}`;
}
