import type { AppWindow } from '@vantora/shell/types.ts';
import { LAST_EDITS } from '@vantora/studio-contracts/lastEdits.ts';
import { setTimeout } from 'node:timers/promises';

/** A page that does not answer must not hold up its end. Milliseconds. */
const longestWait = 1000;

/** For a page that is about to close: what was typed a moment ago is saved first. */
export async function saveLastEdits(window: AppWindow): Promise<void> {
  const saved = window.run(`globalThis.${LAST_EDITS}?.().then(() => true)`).catch(() => undefined);
  await Promise.race([saved, setTimeout(longestWait, undefined, { ref: false })]);
}
