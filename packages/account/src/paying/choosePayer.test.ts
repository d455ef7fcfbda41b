/*
 * Checks who pays for a feature, given what is known of the plan and whether a key is saved. Each
 * row is run twice, without a key and with one, because a key often turns a need into a payer. The
 * last test checks the summary for pages against the same kinds of plan.
 */
import { expect, test } from 'vitest';
import { choosePayer, type PlanAnswer, type PlanRead, planOnly } from './choosePayer.ts';
import { planPays } from './planPays.ts';

/**
 * A plan that can pay, with the row's changes laid over it. Translation is both among what it
 * spends on and what it gives, which the row about a saved key relies on.
 */
const plan = (news: Partial<PlanRead> = {}): PlanRead => ({
  subscribed: true,
  canPay: true,
  spend: new Set(['image', 'video', 'translation']),
  free: new Set(['transcription', 'translation']),
  left: 100,
  ...news,
});
const usedUp = plan({ canPay: false });

// A need names what the person lacks, a skip tells why the plan was passed over, and a failure
// names the class of the error thrown.
test.each<{
  why: string;
  plan: PlanAnswer;
  feature?: string | string[];
  /**
   * Lets a used-up plan be asked anyway, but only while no key is saved: with one, the key pays at
   * once.
   */
  tryFirst?: true;
  alone: object;
  keyed: object;
}>([
  { why: 'plans are off', plan: null, alone: { need: 'key', skip: 'off' }, keyed: { payer: 'key', skip: 'off' } },
  { why: 'the plan pays', plan: plan(), alone: { payer: 'plan' }, keyed: { payer: 'plan' } },
  {
    why: 'what the plan gives',
    plan: plan(),
    feature: 'transcription',
    alone: { payer: 'plan', free: true },
    keyed: { payer: 'plan', free: true },
  },
  {
    why: 'a given thing that a saved key does',
    plan: plan(),
    feature: 'translation',
    alone: { payer: 'plan', free: true },
    keyed: { payer: 'key', skip: 'key_only' },
  },
  {
    why: 'a plan that only gives',
    plan: plan({ freeOnly: true }),
    alone: { need: 'key', skip: 'off' },
    keyed: { payer: 'key', skip: 'off' },
  },
  {
    why: 'a thing that the plan does not cover',
    plan: plan(),
    feature: 'avatar',
    alone: { need: 'key', skip: 'not_covered' },
    keyed: { payer: 'key', skip: 'not_covered' },
  },
  {
    why: 'one of two that it covers',
    plan: plan(),
    feature: ['avatar', 'video'],
    alone: { payer: 'plan' },
    keyed: { payer: 'plan' },
  },
  {
    why: 'credits are used up',
    plan: usedUp,
    alone: { need: 'vna_usage', skip: 'used_up' },
    keyed: { payer: 'key', skip: 'used_up' },
  },
  {
    why: 'used up, and cheap enough to ask',
    plan: usedUp,
    tryFirst: true,
    alone: { payer: 'plan' },
    keyed: { payer: 'key', skip: 'used_up' },
  },
  {
    why: 'no plan and no credits',
    plan: plan({ subscribed: false, canPay: false }),
    alone: { need: 'vna_plan', skip: 'no_plan' },
    keyed: { payer: 'key', skip: 'no_plan' },
  },
  {
    why: 'the plan was refused',
    plan: 'refused',
    alone: { failed: 'PlanUnconfirmed' },
    keyed: { payer: 'key', skip: 'off' },
  },
  {
    why: 'the plan is not known',
    plan: 'unknown',
    alone: { failed: 'PlanUnconfirmed' },
    keyed: { failed: 'PlanUnconfirmed' },
  },
  {
    why: 'the sign-in is not known',
    plan: 'rejected',
    alone: { failed: 'PlanRejected' },
    keyed: { failed: 'PlanRejected' },
  },
  {
    why: 'the app’s own words',
    plan: usedUp,
    feature: planOnly,
    alone: { payer: 'plan', free: true },
    keyed: { payer: 'plan', free: true },
  },
])('$why', ({ alone, feature = 'image', keyed, plan: answer, tryFirst }) => {
  const choose = (keySaved: boolean) => {
    try {
      return choosePayer({ feature, keySaved, plan: answer, tryFirst });
    } catch (failure) {
      // The error's class is put in place of a result, so a row can expect a throw on one side and
      // a payer on the other.
      return { failed: (failure as Error).constructor.name };
    }
  };
  // Both sides are compared whole, so an extra field such as a skip beside a paying plan would
  // fail the row.
  expect([choose(false), choose(true)]).toEqual([alone, keyed]);
});

test('pages learn for each thing whether the plan pays, also beside a key', () => {
  // A plan that could not be read is marked as unread, so pages can tell it from one that is off.
  expect(planPays('unknown')).toEqual({ on: false, isUnread: true });
  expect(planPays(plan())).toMatchObject({
    on: true,
    left: 100,
    routes: { image: 'plan', transcription: 'plan', avatar: 'key', omniRef: 'key' },
    withKey: { image: 'plan', avatar: 'key' },
  });
  // The same used-up plan asks for more usage when alone and falls to the key when there is one.
  expect(planPays(usedUp)).toMatchObject({ routes: { image: 'vna_usage' }, withKey: { image: 'key' } });
});
