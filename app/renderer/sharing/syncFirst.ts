/*
 * Reads the state of sync and decides whether sharing may go on; only `not-synced` and `changes`
 * can lead to a send. Any result but `ready` tells the caller to stop, and `refused` brings the
 * sentence to show.
 */
import type { ProjectSync } from '@vantora/studio-contracts/sync/projectSync.ts';

type First = { at: 'ready'; sent: boolean } | { at: 'conflict' | 'opened' } | { at: 'refused'; sentence: string };

const needsALook = 'Sync needs a look first. Open Sync, then try again.';

/** Sends a project's changes to the cloud before its share page is made or renewed. Without sync there is nothing to do. */
export async function syncFirst(
  sync: ProjectSync | null,
  { sending }: { sending: (changes: number) => void },
): Promise<First> {
  const view = sync?.view;
  switch (view?.at) {
    case 'not-synced':
    case 'changes': {
      if (view.at === 'changes' && view.toSend === 0) return { at: 'ready', sent: false };
      // A project that was never synced has no count, so 0 is told.
      sending(view.at === 'changes' ? view.toSend : 0);
      const answer = await sync!.send();
      // `not-offered` lets sharing go on as well, but with `sent` false.
      if (answer === 'synced' || answer === 'not-offered') return { at: 'ready', sent: answer === 'synced' };
      return { at: answer };
    }
    case 'both':
      return { at: 'conflict' };
    case 'failed':
      return sync!.details() ? { at: 'opened' } : { at: 'refused', sentence: needsALook };
    case 'working':
      return { at: 'refused', sentence: 'Sync is still at work. Try again once it is done.' };
    case 'offline':
      return { at: 'refused', sentence: 'You’re offline. Try again once you’re back.' };
    case 'up-to-date':
    case 'update':
    case 'other':
    // Covers a `sync` of null.
    case undefined:
      return { at: 'ready', sent: false };
  }
}
