/*
 * Listens on this computer for the browser's return from a platform's consent page and hands the
 * query to whoever awaits `next`. The request handler and `close` settle the same promise, so
 * whichever comes first decides its value.
 */
import { BACK_TO_APP, loopbackPage } from '@vantora/account/signIn/loopbackPage.ts';
import { openLoopback } from '@vantora/account/signIn/openLoopback.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { PublishPlatform } from '@vantora/studio-contracts/publish/publishRecords.ts';

export const platformNames: Record<PublishPlatform, string> = {
  youtube: 'YouTube',
  instagram: 'Instagram',
  linkedin: 'LinkedIn',
};

export interface PublishLoopback {
  port: number;
  /** What the browser brings back; null once it is closed. */
  next: Promise<URLSearchParams | null>;
  close: () => void;
}

/** The way back from a platform's consent page: one page, once. Null where this computer lets nobody listen. */
export async function openPublishLoopback(platform: PublishPlatform): Promise<PublishLoopback | null> {
  let answer: (query: URLSearchParams | null) => void;
  const next = new Promise<URLSearchParams | null>((settle) => (answer = settle));
  let isAnswered = false;
  const loopback = await openLoopback('[publish] no connect loopback', (request, response) => {
    // Splits at the first question mark only: `/publish/connected?ticket=a?b` gives the path and
    // `ticket=a?b`.
    const [path, query = ''] = (request.url ?? '').split(/\?(.*)/s);
    // Stray requests, such as one for an icon, get a 404 without using up the single answer.
    if (isAnswered || request.method !== 'GET' || path !== '/publish/connected') {
      response.writeHead(404, { 'cache-control': 'no-store', connection: 'close' }).end();
      return;
    }
    isAnswered = true;
    const told = new URLSearchParams(query);
    const ok = told.has('ticket');
    const name = platformNames[platform];
    const { headers, html } = loopbackPage({
      title: ok ? `${name} is connected` : `${name} was not connected`,
      help: ok
        ? `Return to ${CHANNEL.name}. You can close this tab.`
        : `Nothing was connected. Go back to ${CHANNEL.name} to try again.`,
      ok,
      backHref: BACK_TO_APP,
    });
    response.writeHead(200, headers).end(html);
    answer(told);
  });
  if (!loopback) return null;
  const { port, server } = loopback;
  return {
    port,
    next,
    close() {
      server.close();
      // `server.close()` alone leaves active connections open, and they would keep the server from
      // finishing.
      server.closeAllConnections();
      // Frees a waiter when no browser came back; after an answer it changes nothing, as a promise
      // settles once.
      answer(null);
    },
  };
}
