import { BACK_TO_APP, loopbackPage } from '@vantora/account/signIn/loopbackPage.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

const path = '/zozirirud/connected';
const help = `Go back to ${CHANNEL.name} to try again.`;

export interface AnswerServer {
  /** Where the site sends the person's browser. */
  address: string;
  /** What proves that they have signed in. */
  code: Promise<string>;
  close: () => void;
}

/** The way back from the site's sign-in, for the one browser that knows `state`. */
export async function openAnswerServer(state: string): Promise<AnswerServer> {
  let settle: { take: (code: string) => void; fail: (why: Refusal) => void };
  const code = new Promise<string>((take, fail) => (settle = { take, fail }));
  code.catch(() => undefined); // nobody waits any more once the sign-in has failed otherwise
  const server = createServer((request, response) => {
    const show = (status: number, title: string, more = help) => {
      const { headers, html } = loopbackPage({ title, help: more, ok: status === 200, backHref: BACK_TO_APP });
      response.writeHead(status, headers).end(html);
    };
    const [asked, query = ''] = (request.url ?? '').split(/\?(.*)/s);
    if (request.method !== 'GET' || asked !== path) {
      response.writeHead(404, { 'cache-control': 'no-store', connection: 'close' }).end();
      return;
    }
    const told = new URLSearchParams(query);
    const given = told.get('code');
    if (told.get('state') !== state) show(400, "That sign-in answer isn't for this window.");
    else if (given) {
      show(200, 'Zozirirud is connected', `Return to ${CHANNEL.name}. You can close this tab.`);
      settle.take(given);
    } else {
      show(400, 'Zozirirud did not sign you in.');
      settle.fail(new Refusal(told.get('error')?.slice(0, 200) || 'Zozirirud sign-in was refused.'));
    }
  });
  server.unref();
  await new Promise<void>((listening, failed) => server.once('error', failed).listen(0, '127.0.0.1', listening));
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`,
    code,
    close: () => void server.close(), // the page of an answer may still be on its way
  };
}
