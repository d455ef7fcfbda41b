import { createWordThread } from '@vantora/words/edits/wordThread.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/** The one thread for whatever takes long of words and their sound. */
export const wordThreadOf = oncePerApp((host: Host) => {
  const { end, ...thread } = createWordThread();
  host.cleanup.add(end);
  return thread;
});
