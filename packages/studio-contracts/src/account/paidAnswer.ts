import type { PayNeed } from './accountState.ts';

/** How a paid service answers. `message` is a sentence for the person. */
export type PaidAnswer<Value> =
  | { at: 'ready'; value: Value; warning?: string }
  | { at: 'refused'; need?: PayNeed; message: string };
