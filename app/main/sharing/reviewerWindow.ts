import { isWebPage } from '@vantora/sharing/links/webPage.ts';
import type { Host } from '../host.ts';

const size = { width: 1280, height: 820 };

/**
 * Shows a review page as its reviewers see it: it learns nothing of the person or of the app. The service does not count
 * this visit, nor show it to others.
 */
export async function openAsGuest(
  { log, openExternal, quit, shell }: Pick<Host, 'log' | 'openExternal' | 'quit' | 'shell'>,
  address: string,
  service: string | undefined,
): Promise<void> {
  if (!isWebPage(address, service)) throw new Error('not an https review page');
  if (quit.begun) return;
  const opening = shell.windows.openGuest({
    ...size,
    address,
    mark: { under: '/v1/vantora/reviews/', header: 'X-Vantora-Review-Preview', value: 'owner' },
    onLeave: (to) => void openExternal(to).catch(() => undefined),
  });
  await opening.catch((failure: unknown) => {
    log(`[review] guest window failed: ${(failure as Error).message}`);
    throw failure;
  });
}
