import type { PageInput } from '@vantora/shell/types.ts';
import { isPress } from '../shell/windowGuard.ts';

/** A request may be prepared for a while after the press that sent it. */
const freshMs = 120_000;

/** Presses in one window: a send that costs money must follow one of the person's, which no page can make up. */
export function createFreshPresses(now = Date.now) {
  let pressedAt: number | undefined;
  return {
    hear(input: PageInput) {
      if (isPress(input, pressedAt !== undefined)) pressedAt = now();
    },
    /** The window shows another document, or none. */
    forget: () => void (pressedAt = undefined),
    /** One press pays for one send. */
    take(): boolean {
      const age = now() - (pressedAt ?? Infinity);
      pressedAt = undefined;
      return age >= 0 && age <= freshMs;
    },
  };
}
