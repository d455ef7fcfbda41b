import type { Seconds } from '../units.ts';
import type { StageMark, Still } from './stageMark.ts';

/** What the person showed with a request. */
export interface Shown {
  mark?: StageMark;
  /** 0 counts as given. */
  moment?: Seconds;
  still?: Still;
}
