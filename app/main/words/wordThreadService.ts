import { createWordThread } from '@vantora/words/edits/wordThread.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/** The one thread for whatever takes long of words and their sound. */
export const wordThreadOf = oncePerApp((host: Host) => {
  const { ask, end } = createWordThread();
  host.cleanup.add(end);
  return ask;
});
