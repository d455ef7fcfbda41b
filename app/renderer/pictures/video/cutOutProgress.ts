import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { timeText } from '../timeText.ts';

interface CutOutProgress {
  stage: 'models' | 'track' | 'write';
  /** Frames. */
  done: number;
  total: number;
}

/** The whole per cent to show; null while it is less than five further than the last one. */
export function tracksFarther({ done, total }: CutOutProgress, shown: number): number | null {
  const percent = Math.floor((100 * done) / Math.max(1, total));
  return percent - shown >= 5 || done === total ? percent : null;
}

/** `left`: seconds, once some of it is done. */
export function cutOutWords(name: string, progress: CutOutProgress, left?: Seconds): string {
  const { stage, done, total } = progress;
  if (stage === 'models') return `Getting ready to cut out ${name}…`;
  if (stage === 'write') return `Writing the cut-out of ${name}…`;
  const time = left === undefined ? '' : ` · ${timeText(left)} left`;
  return `Cutting out ${name}… ${Math.floor((100 * done) / Math.max(1, total))}%${time}`;
}
