import { serve, type HttpBindings } from '@hono/node-server';
import { Hono, type Context } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { readdir } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { WebSocketServer } from 'ws';
import { type Account, createAccounts } from './accounts.ts';
import { createKitStore } from './brandKits/kitStore.ts';
import { createCloud } from './cloud.ts';
import { createLedger } from './ledger.ts';
import { createOrders } from './orders.ts';
import { createPurses, refused } from './purses.ts';
import { createReviewStore } from './reviews/reviewStore.ts';

type Bindings = { Bindings: HttpBindings };

/** What every service of `services/` gets. */
export interface House {
  /** Of made clips; tests need none that are large. */
  scale: number;
  /** What was uploaded, by its id. */
  assets: Map<string, { accountId: string; bytes: Uint8Array; seconds: number }>;
  app: Hono<Bindings>;
  accounts: ReturnType<typeof createAccounts>;
  ledger: ReturnType<typeof createLedger>;
  /** The projects that people keep there. */
  cloud: ReturnType<typeof createCloud>;
  /** Films that are out for review. */
  reviews: ReturnType<typeof createReviewStore>;
  brandKits: ReturnType<typeof createKitStore>;
  /** The account that asks; without one the request ends with 401. */
  account(context: Context): Account;
  purses: ReturnType<typeof createPurses>;
  /** Who pays, for what belongs to them: an account, or an API key. */
  buyer(context: Context): string;
  /**
   * Charges the plan of the signed-in account, or the API key that came with the request, once for each idempotency key. What
   * cannot be paid is refused, and so is a request without such a key.
   */
  buy<Answer>(context: Context, usd: number, make: () => Promise<Answer> | Answer): Promise<Answer>;
}

export async function openHouse({ port = 0, scale = 1 } = {}) {
  const app = new Hono<Bindings>();
  const accounts = createAccounts();
  const ledger = createLedger();
  const orders = createOrders();
  const purses = createPurses({ signedIn: accounts.signedIn, ledger });

  const house: House = {
    scale,
    assets: new Map(),
    app,
    accounts,
    cloud: createCloud(),
    ledger,
    purses,
    reviews: createReviewStore(),
    brandKits: createKitStore(),
    account(context) {
      const account = accounts.signedIn(context.req.header('authorization'));
      if (!account) throw new HTTPException(401, { res: Response.json({ error: 'unauthorized' }, { status: 401 }) });
      return account;
    },
    buyer: (context) => purses.buyer(context).accountId,
    async buy(context, usd, make) {
      const { accountId, price } = purses.buyer(context);
      const key = context.req.header('idempotency-key');
      if (!key) throw refused(400, 'idempotency_key', 'The request has no idempotency key.');
      const item = context.req.path;
      const known = ledger.find({ key, accountId, item });
      return ledger.buy({ key, accountId, item, usd: known ? known.usd : price(item, usd) }, make);
    },
  };

  app.use(orders.obey);
  app.get('/dev/ledger', (context) => context.json(ledger.list()));
  app.post('/dev/orders', async (context) => {
    orders.add(await context.req.json());
    return context.body(null, 204);
  });
  app.delete('/dev/orders', (context) => {
    orders.clear();
    return context.body(null, 204);
  });
  app.post('/dev/expire', (context) => {
    accounts.expire();
    return context.body(null, 204);
  });
  app.post('/dev/reset', (context) => {
    for (const part of [accounts, ledger, orders, purses, house.reviews, house.brandKits]) part.clear();
    return context.body(null, 204);
  });

  const folder = new URL('services/', import.meta.url);
  const files = (await readdir(folder)).filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'));
  for (const file of files) {
    const { install } = (await import(new URL(file, folder).href)) as { install: (house: House) => void };
    install(house);
  }

  const sockets = new WebSocketServer({ noServer: true });
  const server = serve({ fetch: app.fetch, hostname: '127.0.0.1', port, websocket: { server: sockets } });
  await new Promise((listening, failed) => server.once('listening', listening).once('error', failed));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    address,
    /** What the app knows of somebody who is signed in. */
    access: (id = accounts.people[0]!.id) => ({
      ...{ token: accounts.grant(accounts.find(id)!).access_token, owner: id, named: null },
      ...{ zentrik: address, zentrikApi: address, snipfoldApi: address },
    }),
    /** Signs the first person in without a page. */
    token: () => accounts.grant(accounts.people[0]!).access_token,
    accounts,
    /** For a test that has no person to sign in. */
    tokenOf: (id: string) => accounts.grant(accounts.find(id)!).access_token,
    close() {
      for (const socket of sockets.clients) socket.terminate();
      return new Promise<void>((closed) => void server.close(() => closed()));
    },
  };
}
