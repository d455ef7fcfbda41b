import { serve, type HttpBindings } from '@hono/node-server';
import { Hono, type Context } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { readdir } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { type Account, createAccounts } from './accounts.ts';
import { createLedger } from './ledger.ts';
import { createOrders } from './orders.ts';

type Bindings = { Bindings: HttpBindings };

/** What every service of `services/` gets. */
export interface House {
  app: Hono<Bindings>;
  accounts: ReturnType<typeof createAccounts>;
  ledger: ReturnType<typeof createLedger>;
  /** The account that asks; without one the request ends with 401. */
  account(context: Context): Account;
  /** Charges the asking account once for each idempotency key; a request without a key is refused. */
  buy<Answer>(context: Context, usd: number, make: () => Promise<Answer> | Answer): Promise<Answer>;
}

export async function openHouse({ port = 0 } = {}) {
  const app = new Hono<Bindings>();
  const accounts = createAccounts();
  const ledger = createLedger();
  const orders = createOrders();

  const house: House = {
    app,
    accounts,
    ledger,
    account(context) {
      const account = accounts.signedIn(context.req.header('authorization'));
      if (!account) throw new HTTPException(401, { res: Response.json({ error: 'unauthorized' }, { status: 401 }) });
      return account;
    },
    async buy(context, usd, make) {
      const accountId = house.account(context).id;
      const key = context.req.header('idempotency-key');
      if (!key) throw new HTTPException(400, { res: Response.json({ error: 'idempotency_key' }, { status: 400 }) });
      return ledger.buy({ key, accountId, item: context.req.path, usd }, make);
    },
  };

  app.use(orders.obey);
  app.get('/dev/ledger', (context) => context.json(ledger.list()));
  app.post('/dev/orders', async (context) => {
    orders.add(await context.req.json());
    return context.body(null, 204);
  });
  app.post('/dev/reset', (context) => {
    for (const part of [accounts, ledger, orders]) part.clear();
    return context.body(null, 204);
  });

  const folder = new URL('services/', import.meta.url);
  const files = (await readdir(folder)).filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'));
  for (const file of files) {
    const { install } = (await import(new URL(file, folder).href)) as { install: (house: House) => void };
    install(house);
  }

  const server = serve({ fetch: app.fetch, hostname: '127.0.0.1', port });
  await new Promise((listening, failed) => server.once('listening', listening).once('error', failed));
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** Signs the first person in without a page. */
    token: () => accounts.grant(accounts.people[0]!).access_token,
    /** For a test that has no person to sign in. */
    tokenOf: (id: string) => accounts.grant(accounts.find(id)!).access_token,
    close: () => new Promise<void>((closed) => void server.close(() => closed())),
  };
}
