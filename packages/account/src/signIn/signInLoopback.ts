import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { ServerResponse } from 'node:http';

import { BACK_TO_APP, type ResultWords, loopbackPage } from './loopbackPage.ts';
import { openLoopback } from './openLoopback.ts';

export interface Loopback {
  port: number;
  close: () => void;
}

/** How a callback ended for the sign-in that waited for it. */
export type SignInEnd = { state: 'signed-in' } | { state: 'error' } | { reason: string };

const { name } = CHANNEL;
const notWaiting: ResultWords = {
  title: "This sign-in isn't waiting",
  help: `Go back to ${name} and sign in again from there.`,
  ok: false,
};

function wordsFor(end: SignInEnd): ResultWords {
  if ('state' in end && end.state === 'signed-in')
    return { title: "You're connected", help: `Return to ${name}. You can close this tab.`, ok: true };
  if ('reason' in end && end.reason === 'access_denied')
    return { title: 'Not authorized', help: `Nothing was connected. Go back to ${name} to try again.`, ok: false };
  const help = `Something went wrong on the way back. Go back to ${name} to try again.`;
  return { title: "Couldn't connect", help, ok: false };
}

function showPage(response: ServerResponse, status: number, words: ResultWords) {
  const { headers, html } = loopbackPage({ ...words, backHref: BACK_TO_APP });
  response.writeHead(status, headers).end(html);
}

/**
 * The way back from the person's browser. `vouch` answers the link for a browser that the sign-in site has sent to ask. Null
 * where it cannot listen: then the way back is a link of the app's own.
 */
export async function openSignInLoopback(
  onCallback: (query: string) => Promise<SignInEnd>,
  vouch: (query: URLSearchParams) => string | null,
): Promise<Loopback | null> {
  const loopback = await openLoopback('[account] no sign-in loopback', (request, response) => {
    const [path, query = ''] = (request.url ?? '').split(/\?(.*)/s);
    if (request.method === 'GET' && path === '/confirm') {
      const location = vouch(new URLSearchParams(query));
      if (!location) return showPage(response, 404, notWaiting);
      const headers = { 'cache-control': 'no-store', 'referrer-policy': 'no-referrer', connection: 'close' };
      response.writeHead(302, { location, ...headers }).end();
    } else if (request.method === 'GET' && path === '/callback') {
      void onCallback(query)
        .catch((): SignInEnd => ({ state: 'error' }))
        .then((end) => showPage(response, 200, wordsFor(end)));
    } else response.writeHead(404, { connection: 'close' }).end();
  });
  return loopback && { port: loopback.port, close: () => void loopback.server.close() };
}
