/*
 * Serves the plan, the API key's balance and the list of past charges. Amounts and times live in
 * the ledger, while details such as model or seconds are kept here in facts, under the same key;
 * the usage list joins the two. Charges may also be put in by POST /dev/charges, dated back by
 * minutes.
 */
import { planCreditsPerCost } from '@vantora/studio-contracts/account/credits.ts';
import { refused } from '../purses.ts';
import { randomUUID } from 'node:crypto';
import type { House } from '../house.ts';

const dayMs = 24 * 60 * 60_000;
const mostItems = 200;

interface PastCharges {
  account?: string;
  charges: ({ item: string; usd: number; minutesAgo: number } & ChargeFacts)[];
}

/** What usage lists tell besides. `by`: another member; the lists are then those of the workspace. */
interface ChargeFacts {
  model?: string;
  models?: string[];
  requests?: number;
  seconds?: number;
  by?: string;
}

/** Plans, API keys, and where the credits went. `POST /dev/purses` changes what people have. */
export function install({ account, app, ledger, purses }: House): void {
  app.post('/dev/purses', async (context) => {
    purses.change(await context.req.json());
    return context.body(null, 204);
  });

  // A charge that came into the ledger another way has no entry here, and its details are then
  // listed as null.
  const facts = new Map<string, ChargeFacts>();
  app.post('/dev/charges', async (context) => {
    const { account: accountId = 'ada', charges } = await context.req.json<PastCharges>();
    // What is left after taking out item, time and price is kept as the facts.
    for (const { item, minutesAgo, usd, ...more } of charges) {
      const key = randomUUID();
      facts.set(key, more);
      ledger.note({ key, accountId, item, usd, at: Date.now() - minutesAgo * 60_000 });
    }
    return context.body(null, 204);
  });

  app.get('/v1/payment/vantora/subscription', (context) => {
    const { features, free, left, subscribed } = purses.planOf(account(context));
    const subscription = { plan: 'studio', status: 'active', renews_at: periodOf(Date.now()).end };
    return context.json({
      subscription: subscribed ? subscription : null,
      can_manage: true,
      credits_left: left,
      features,
      free_features: free,
    });
  });

  /** Who a key belongs to, and what is left on it. */
  app.get('/v3/account', (context) => {
    const known = purses.keyOf(context.req.header('x-api-key') ?? '');
    if (!known) throw refused(401, 'invalid_api_key', 'This API key is not known.');
    return context.json({ data: { username: 'ada', email: known.email, balance_usd: known.usd } });
  });

  app.get('/v1/payment/vantora/usage', (context) => {
    const { id, name } = account(context);
    const { as_of, cursor = '0', day, limit, period, tz = 'UTC' } = context.req.query();
    // A client that sends back the as_of of its first page leaves out charges made since, so the
    // later pages do not shift.
    const until = as_of ? Date.parse(as_of) : Date.now();
    const window =
      period === 'current' ? periodOf(until) : { start: new Date(until - 30 * dayMs).toISOString(), end: null };
    // The Canadian English format writes days as 2025-01-31, the form that "day" is compared with.
    // The time zone decides which day a charge near midnight falls on.
    const dayOf = new Intl.DateTimeFormat('en-CA', { timeZone: tz, dateStyle: 'short' });
    const charges = ledger
      .list()
      .filter(({ accountId, at }) => accountId === id && at <= until && at >= Date.parse(window.start))
      .filter(({ at }) => !day || dayOf.format(at) === day)
      .toReversed();
    const from = Number(cursor);
    // The cursor is a place in the filtered list: cursor 200 with limit 50 gives items 200 to 249,
    // and next_cursor is "250" if more follow. A limit above mostItems is cut down to it.
    const to = from + Math.min(Number(limit ?? mostItems), mostItems);
    return context.json({
      as_of: new Date(until).toISOString(),
      window,
      scope: [...facts.values()].some(({ by }) => by) ? 'workspace' : 'personal',
      items: charges.slice(from, to).map(({ at, item, key, usd }) => {
        // One charge with "by" among all facts is enough for the scope "workspace"; charges
        // without it are still listed under the caller's own name.
        const { by, model = null, models, requests = null, seconds = null } = facts.get(key) ?? {};
        return {
          id: key,
          created_at: new Date(at).toISOString(),
          credits: Math.round(usd * planCreditsPerCost),
          family: familyOf(item),
          ...{ model, models, requests, duration_s: seconds },
          actor: by ? { id: `member-${by}`, display_name: by } : { id, display_name: name },
        };
      }),
      next_cursor: to < charges.length ? String(to) : null,
    });
  });
}

/** A calendar month. */
function periodOf(at: number) {
  // Months are counted in UTC. The end is the first moment of the next month, and Date.UTC carries
  // December over into January of the next year.
  const now = new Date(at);
  const first = (month: number) => new Date(Date.UTC(now.getUTCFullYear(), month)).toISOString();
  return { start: first(now.getUTCMonth()), end: first(now.getUTCMonth() + 1) };
}

/**
 * The first match wins, so the order matters: an item that names both an agent and a video is
 * "agent", and one with both video and avatar is "video".
 */
const families: [string, RegExp][] = [
  ['agent', /agent|messages/],
  ['image', /image/],
  ['video', /video|background/],
  ['avatar', /avatar/],
  ['voice', /voice|sts/],
  ['transcription', /transcription/],
  ['music', /music|sound/],
  ['render', /render/],
];
const familyOf = (route: string) => families.find(([, pattern]) => pattern.test(route))?.[0] ?? 'other';
