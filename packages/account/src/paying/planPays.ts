/*
 * Turns one answer about the plan into two tables over the paid routes: who pays with no key
 * saved, and who pays with one. Both put a route's features through `choosePayer`, then fold the
 * choices into one word per route.
 */
import type { PlanPays } from '@vantora/studio-contracts/account/planPays.ts';
import { type PaidRoute, paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import { choosePayer, type PlanAnswer } from './choosePayer.ts';

const routes = Object.entries(paidRoutes) as [PaidRoute, { feature: string | readonly string[] }][];

/** Who pays for what, for pages that tell a price or ask for a key. */
export function planPays(plan: PlanAnswer): PlanPays {
  if (plan === null) return { on: false };
  if (typeof plan === 'string') return { on: false, isUnread: true };
  const decide = (feature: string | readonly string[], keySaved: boolean) =>
    [feature].flat().map((one) => choosePayer({ feature: one, keySaved, plan }));
  return {
    on: true,
    subscribed: plan.subscribed,
    left: plan.left,
    routes: Object.fromEntries(
      routes.map(([route, { feature }]) => {
        const needs = decide(feature, false).flatMap((choice) => ('need' in choice ? choice.need : []));
        // One feature that needs a key decides for the whole route. Otherwise the first need is
        // told, and with no need at all the plan pays.
        return [route, needs.includes('key') ? 'key' : (needs[0] ?? 'plan')];
      }),
    ) as (PlanPays & { on: true })['routes'],
    withKey: Object.fromEntries(
      routes.map(([route, { feature }]) => [
        route,
        decide(feature, true).every((choice) => 'payer' in choice && choice.payer === 'plan') ? 'plan' : 'key',
      ]),
    ) as (PlanPays & { on: true })['withKey'],
  };
}
