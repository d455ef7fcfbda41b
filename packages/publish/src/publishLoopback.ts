import { BACK_TO_APP, loopbackPage } from '@vantora/account/signIn/loopbackPage.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { PublishPlatform } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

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
  const server = createServer((request, response) => {
    const [path, query = ''] = (request.url ?? '').split(/\?(.*)/s);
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
  server.unref();
  try {
    await new Promise<void>((listening, failed) => server.once('error', failed).listen(0, '127.0.0.1', listening));
  } catch (failure) {
    console.warn('[publish] no connect loopback:', codeOf(failure));
    return null;
  }
  server.on('error', (failure) => console.warn('[publish] no connect loopback:', codeOf(failure)));
  return {
    port: (server.address() as AddressInfo).port,
    next,
    close() {
      server.close();
      server.closeAllConnections();
      answer(null);
    },
  };
}
