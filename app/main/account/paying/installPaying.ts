/*
 * Answers the pages' questions about plan, balance, subscription and usage, and lets them manage
 * the person's own key. The state lies in the service from `payingOf`; the handlers here turn its
 * answers into what pages show, or into a `Refusal` with words for the person. What goes to the
 * usage request and what comes back from it are both checked against a schema.
 */
import { planPays } from '@vantora/account/paying/planPays.ts';
import { readErrorBody } from '@vantora/account/paying/readErrorBody.ts';
import { usdAmount } from '@vantora/studio-contracts/account/credits.ts';
import { noBillingCycle, usageOff, type UsagePage } from '@vantora/studio-contracts/account/usage.ts';
import type { billingBridge, UsageQuery } from '@vantora/studio-contracts/bridge/areas/billing.ts';
import type { zentrikKeyBridge } from '@vantora/studio-contracts/bridge/areas/zentrikKey.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { z } from 'zod';
import type { Host } from '../../host.ts';
import { payingOf } from './payingService.ts';

/** Below this the page warns that the key runs out. */
const lowUsd = 1;

/**
 * Bounds each free text that a page may put into the request's address.
 */
const word = z.string().max(200);
const usageQuery: z.ZodType<UsageQuery> = z.object({
  period: z.enum(['current', '30d']),
  tz: word,
  limit: word.optional(),
  day: word.optional(),
  as_of: word.optional(),
  cursor: word.optional(),
});
/**
 * `next_cursor` and `end` must be present but may be null, while `nullish` fields may also be
 * absent. An answer of another shape makes the request fail.
 */
const usagePage: z.ZodType<UsagePage> = z.object({
  as_of: z.string(),
  window: z.object({ start: z.string(), end: z.string().nullable() }),
  scope: z.string(),
  items: z.array(
    z.object({
      id: z.string(),
      created_at: z.string(),
      credits: z.number(),
      family: z.string(),
      model: z.string().nullish(),
      models: z.array(z.string()).optional(),
      requests: z.number().nullish(),
      duration_s: z.number().nullish(),
      actor: z.object({ id: z.string(), display_name: z.string() }).nullish(),
    }),
  ),
  next_cursor: z.string().nullable(),
});
/**
 * The service's error codes and the words for each. Other codes fall back to the general sentence
 * in `billing:usage`.
 */
const refusals: Record<string, string> = { usage_off: usageOff, no_billing_cycle: noBillingCycle };

/** What pages ask about money. */
export function installPaying(host: Host): void {
  const { call, key, owner, plans } = payingOf(host);
  const signInFirst = () => new Refusal(host.joints.ask('account')?.signInFirst ?? 'This needs a Zentrik account.');

  host.handlers.add({
    async 'billing:planPays'() {
      const now = await owner();
      // Without an owner the plan is not asked for at all.
      return now === undefined ? { on: false } : planPays(await plans.plan(now));
    },
    async 'billing:balance'() {
      const saved = await key.status();
      // Null stands both for no saved key and for a key whose amount is not known, so no balance
      // is made up.
      if (saved?.at !== 'saved' || typeof saved.usd !== 'number') return null;
      // An amount of 0.4 is low; exactly 1 is not.
      return { usd: saved.usd, words: `${usdAmount(saved.usd)} left`, low: saved.usd < lowUsd };
    },
    async 'billing:subscription'() {
      const read = await plans.subscription();
      // A `reason` in place of a subscription is answered by asking for sign-in, whatever the
      // reason says.
      if ('reason' in read) throw signInFirst();
      const { can_manage, subscription } = read.subscription;
      // The field is left out, not set to null, when there is no subscription.
      return { can_manage, ...(subscription && { subscription }) };
    },
    async 'billing:usage'(_event, query) {
      if ((await owner()) === undefined) throw signInFirst();
      // `parse` runs before the request, so a bad query fails without reaching the service. It
      // also drops fields that the schema does not name: a period of 30d and the zone UTC give
      // `period=30d&tz=UTC`.
      const { response } = await call(
        'GET',
        `/v1/payment/vantora/usage?${new URLSearchParams({ ...usageQuery.parse(query) })}`,
      );
      if (response.ok) return usagePage.parse(await response.json());
      // A body that cannot be read as an error leaves the code empty, which leads to the general
      // sentence.
      const { code = '' } = (await readErrorBody(response)) ?? {};
      await response.body?.cancel();
      throw new Refusal(refusals[code] ?? 'Zentrik could not tell where your credits went. Try again in a moment.');
    },
  } satisfies Handlers<typeof billingBridge>);

  host.handlers.add({
    'zentrikKey:peek': key.peek,
    'zentrikKey:status': key.status,
    'zentrikKey:save': async (_event, typed) => key.save(String(typed)),
    'zentrikKey:remove': key.remove,
  } satisfies Handlers<typeof zentrikKeyBridge>);
}
