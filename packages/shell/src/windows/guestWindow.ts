/*
 * Opens a page in a private window and keeps its documents on one site. `openGuestTarget` only
 * opens it; `startGuest` takes the attached, still waiting page and checks that it shares its
 * browser context with no other target. Only then does it set up the handling of requests and let
 * the page run, so that even the first request is checked and marked.
 */
import type { Client } from '@vantora/browser/client.ts';
import type { Browser } from '@vantora/browser/startBrowser.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { openWindow } from './openWindow.ts';

export interface GuestOptions extends Size {
  address: string;
  /** A header for requests to its own site whose path begins so. */
  mark: { under: string; header: string; value: string };
  /** The page wanted to go to another site, and did not. */
  onLeave: (address: string) => void;
}

interface Attached {
  sessionId: string;
  targetId: string;
}

/** Opens the page where nobody is signed in to anything; it waits for its start. */
export async function openGuestTarget(browser: Browser, address: string): Promise<void> {
  // A visible browser gets its private window by command line, with one flag for each browser
  // family. An unseen one gets a context that goes when the client detaches.
  if (browser.visible) return openWindow(browser, address, ['--incognito', '--inprivate']);
  const { browserContextId } = await browser.client.send('Target.createBrowserContext', { disposeOnDetach: true });
  await browser.client.send('Target.createTarget', { url: address, browserContextId, newWindow: true });
}

/** Holds the page on its site, and marks its requests, before it begins. */
export async function startGuest(
  client: Client,
  { sessionId, targetId }: Attached,
  { address, height, mark, onLeave, width }: GuestOptions,
): Promise<void> {
  const session = client.session(sessionId);
  const { origin } = new URL(address);
  const contextOf = async () => (await client.send('Target.getTargetInfo', { targetId })).targetInfo.browserContextId;
  const { targetInfos } = await client.send('Target.getTargets', {});
  const browserContextId = await contextOf();
  // Another target in the same context means that the page is not by itself; it is then closed
  // before it begins.
  const isShared = targetInfos.some((one) => one.targetId !== targetId && one.browserContextId === browserContextId);
  if (isShared || !browserContextId) {
    await client.send('Target.closeTarget', { targetId });
    throw new Refusal('This browser opens no private windows. Open the page in a private window of your own.');
  }

  session.on('Fetch.requestPaused', ({ requestId, request, resourceType }) => {
    // An address that cannot be parsed counts as outside.
    const isOutside = !URL.canParse(request.url) || new URL(request.url).origin !== origin;
    const isMarked = !isOutside && new URL(request.url).pathname.startsWith(mark.under);
    const answer =
      resourceType === 'Document' && isOutside
        ? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).then(() => onLeave(request.url))
        : session.send('Fetch.continueRequest', {
            requestId,
            ...(isMarked && { headers: markedHeaders(request.headers, mark) }),
          });
    answer.catch(() => {}); // the page is gone
  });
  // Comes after the listener: a paused request stays paused until somebody answers it.
  await session.send('Fetch.enable', {
    patterns: [
      { urlPattern: '*', resourceType: 'Document', requestStage: 'Request' },
      { urlPattern: `${origin}${mark.under}*`, requestStage: 'Request' },
    ],
  });
  await session.send('Runtime.runIfWaitingForDebugger');
  const { windowId } = await client.send('Browser.getWindowForTarget', { targetId });
  await client.send('Browser.setWindowBounds', { windowId, bounds: { width, height } });
}

/** Once, whatever the page itself has said. */
function markedHeaders(headers: Record<string, string>, { header, value }: GuestOptions['mark']) {
  // The list replaces all headers of the request, so the others must be carried along. Names are
  // compared without case: for `X-Mark`, an `x-mark` from the page is dropped.
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== header.toLowerCase());
  return [...others, [header, value] as const].map(([name, text]) => ({ name, value: text }));
}
