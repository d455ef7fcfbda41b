/*
 * Keeps a list of ordered failures and a Hono middleware that spends them on requests. A request
 * takes the first order whose path prefix and method fit, and its answer is then replaced,
 * delayed, dropped or cut in half. Without an order it goes on as usual.
 */
import type { HttpBindings } from '@hono/node-server';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { Context, MiddlewareHandler } from 'hono';
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';

const order = z.object({
  /** Begins the paths that it is for. */
  path: z.string(),
  method: z.string().optional(),
  how: z.enum(['refuse', 'busy', 'delay', 'drop', 'cut']),
  times: z.number().int().positive().default(1),
  status: z.number().int().default(400),
  body: z.unknown().default({ error: 'refused' }),
  headers: z.record(z.string(), z.string()).default({}),
  seconds: z.number().default(1),
});

type Order = z.infer<typeof order>;

/** Lets a test or a person make answers go wrong in the ways that networks and services do. */
export function createOrders() {
  let waiting: Order[] = [];

  function take(method: string, path: string): Order | undefined {
    const next = waiting.find((one) => path.startsWith(one.path) && (!one.method || one.method === method));
    // Counts down in place: an order with `times` 2 serves two matching requests, and the third
    // finds the next order or none.
    if (next && --next.times === 0) waiting = waiting.filter((one) => one !== next);
    return next;
  }

  const obey: MiddlewareHandler<{ Bindings: HttpBindings }> = async (context, next) => {
    // Without this exemption an order for "/" would also catch the requests under /dev/.
    const given = context.req.path.startsWith('/dev/') ? undefined : take(context.req.method, context.req.path);
    const { outgoing } = context.env;
    switch (given?.how) {
      case 'refuse':
        return Response.json(given.body, { status: given.status, headers: given.headers });
      case 'busy':
        return Response.json({ error: 'busy' }, { status: 429, headers: { 'retry-after': String(given.seconds) } });
      case 'drop':
        // The handler runs first, so its effects have happened although the caller gets no answer.
        await next();
        outgoing.destroy();
        return sent(context);
      case 'cut': {
        await next();
        const bytes = new Uint8Array(await context.res.arrayBuffer());
        // Announces the full length but sends half: of 1001 bytes, 500 go out, and only then is
        // the connection destroyed.
        outgoing.writeHead(context.res.status, { 'content-length': bytes.length });
        outgoing.write(bytes.subarray(0, bytes.length >> 1), () => outgoing.destroy());
        return sent(context);
      }
      case 'delay':
        await wait(given.seconds * 1000);
        return next();
      case undefined:
        return next();
    }
  };

  return {
    obey,
    add: (wish: unknown) => void waiting.push(order.parse(wish)),
    clear: () => void (waiting = []),
  };
}

/** Takes the place of the answer that the service has made. */
function sent(context: Context): void {
  // Hono carries the headers of a response already set over to the one assigned next, so it is
  // emptied first.
  context.res = undefined;
  context.res = RESPONSE_ALREADY_SENT;
}
