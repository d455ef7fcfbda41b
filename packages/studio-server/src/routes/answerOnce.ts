import { WRITE_TOKEN_HEADER } from '@vantora/studio-contracts/history/write.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import type { MiddlewareHandler } from 'hono';
import { createRecentlyUsed } from '../media/recentlyUsed.ts';

const kept = 100;

interface Answered {
  status: number;
  headers: Headers;
  body: string;
}
const restore = ({ body, ...init }: Answered) => new Response(body, init);

/** A change that is sent again with its token, as after a lost answer, is answered as before and not done twice. */
export function answerOnce(): MiddlewareHandler {
  const answers = createRecentlyUsed<Promise<Answered | undefined>>({ count: kept });
  return async (context, next) => {
    const { method, url } = context.req;
    const token = context.req.header(WRITE_TOKEN_HEADER);
    if (token === undefined || method === 'GET' || method === 'HEAD') return next();
    // One edit may take several requests, all with its token.
    const type = context.req.header('content-type') ?? '';
    // A form is not read twice; its type holds its boundary, which is new for each.
    const body = type.startsWith('application/json') ? await context.req.text() : type;
    const { pathname, search } = new URL(url);
    const key = [method, pathname + search, token, contentHash(body)].join('\n');
    const before = await answers.get(key);
    if (before) return restore(before);

    let settle!: (answer: Answered | undefined) => void;
    const answer = new Promise<Answered | undefined>((done) => (settle = done));
    void answers.keep(key, answer);
    try {
      await next();
      // After a fault of ours, or while the project is held, trying again is right.
      const isFinal = context.res.status < 423;
      if (!isFinal) answers.forget(key);
      const { status, headers } = context.res;
      settle(isFinal ? { status, headers: new Headers(headers), body: await context.res.clone().text() } : undefined);
    } catch (failure) {
      answers.forget(key);
      settle(undefined);
      throw failure;
    }

    return undefined;
  };
}
