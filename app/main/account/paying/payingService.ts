/*
 * Holds what the app knows about who pays: the signed-in account's plan, the person's own key and
 * the consent to spend. All of it hangs on the payer, so a change of account or key goes through
 * `payerChanged`, which clears plan and consent before others hear of it. `accessNow` remembers
 * the last good access, so that owner and addresses stay known while the account cannot be read.
 */
import type { PlanRead } from '@vantora/account/paying/choosePayer.ts';
import { createConsent } from '@vantora/account/paying/consent.ts';
import { keptPlanReads } from '@vantora/account/paying/keptPlanReads.ts';
import { openPayer } from '@vantora/account/paying/openPayer.ts';
import { createOwnKey } from '@vantora/account/paying/ownKey.ts';
import { createPlanReader, PlanUnread } from '@vantora/account/paying/planReader.ts';
import { keychainFor } from '@vantora/account/secrets/keychain.ts';
import type { Access } from '@vantora/account/access.ts';
import { signedInRequest } from '@vantora/account/signedInRequest.ts';
import { join } from 'node:path';
import { z } from 'zod';
import type { Host } from '../../host.ts';
import { oncePerApp } from '../../oncePerApp.ts';

/**
 * Fields not named here pass through. A missing `can_manage` counts as false and missing
 * `free_features` as an empty list, but without `credits_left` or `features` the reading fails.
 */
const subscription = z.looseObject({
  subscription: z.record(z.string(), z.unknown()).nullish(),
  can_manage: z.boolean().default(false),
  credits_left: z.number(),
  features: z.array(z.string()),
  free_features: z.array(z.string()).default([]),
});
type Subscription = z.infer<typeof subscription>;

/**
 * A subscription with 0 credits left is subscribed but cannot pay; 5 credits without a
 * subscription can pay but is not subscribed.
 */
const planOf = ({ credits_left: left, features, free_features: free, subscription: held }: Subscription): PlanRead => ({
  subscribed: Boolean(held),
  canPay: left > 0,
  spend: new Set(features),
  free: new Set(free),
  left,
});

const readMs = 20_000;

/** Who pays for what the maker's services do: the plan of the person who is signed in, or a key of their own. */
export const payingOf = oncePerApp(({ emit, joints, paths }: Pick<Host, 'emit' | 'joints' | 'paths'>) => {
  // Looked up at each use, because a copy that works alone provides no account joint. Everything
  // built on it must bear `undefined`.
  const account = () => joints.ask('account');
  const readAccess = async (refused?: string) => account()?.readAccess(refused);
  /** Also while the account cannot be reached. */
  let known: { payer: string | undefined; owner: string; at: Access } | undefined;
  async function accessNow() {
    // Taken before the wait, so what is remembered belongs to the payer for whom the reading
    // began.
    const payer = account()?.payer();
    try {
      const now = await readAccess();
      known = now?.owner ? { payer, owner: now.owner, at: now } : undefined;
    } catch {
      // After a failed reading the remembered access stays only for the same payer. Otherwise one
      // person's owner would be used for the next.
      if (known?.payer !== payer) known = undefined;
    }
    return known;
  }
  const ownerNow = async () => (await accessNow())?.owner;

  const call = signedInRequest({ access: readAccess, host: 'zentrikApi', timeoutMs: readMs, tag: 'billing' });
  const plans = createPlanReader<Subscription>({
    owner: ownerNow,
    parse: planOf,
    kept: keptPlanReads(join(paths.data, 'plans.json')),
    async readSubscription() {
      const { response } = await call('GET', '/v1/payment/vantora/subscription');
      if (response.ok) return subscription.parse(await response.json());
      await response.body?.cancel();
      const { status } = response;
      // The header counts seconds and the error wants milliseconds: 30 becomes 30000, and a
      // missing header 0.
      throw new PlanUnread(status, Number(response.headers.get('retry-after') ?? 0) * 1000);
    },
  });

  const consent = createConsent(() => account()?.payer());
  const hearers: (() => void)[] = [];
  function payerChanged() {
    plans.forget();
    consent.payerChanged();
    for (const hear of hearers) hear();
  }
  // The starting point for the comparison below; without it the first message from the account
  // would always count as a change and clear the consent.
  let last = account()?.payer();
  joints.hear('account', () => {
    const payer = account()?.payer();
    // The account also tells that it is offline: a yes that was given outlasts that.
    if (payer === last) return plans.forget();
    // Set before the others are told, so a further message about the same payer is not taken for a
    // second change.
    last = payer;
    payerChanged();
  });
  const key = createOwnKey({
    folder: join(paths.data, 'keys'),
    keychain: keychainFor({ folder: paths.data, packaged: paths.packaged, env: process.env }),
    owner: ownerNow,
    address: async () => (await accessNow())?.at.zentrikApi,
    // A key that is saved or removed changes who pays, so plan and consent are cleared before the
    // pages hear of it.
    changed(isSaved) {
      payerChanged();
      emit('zentrikKey:changed', isSaved);
    },
  });

  return {
    /** Another account is signed in, or another key is saved. */
    onPayerChanged: (hear: () => void) => void hearers.push(hear),
    key,
    consent,
    plans,
    owner: ownerNow,
    call,
    payer: openPayer({
      access: readAccess,
      // Comes from the remembered access and so is still answered when `readAccess` fails.
      address: async (api) => (await accessNow())?.at[api],
      ownKey: key.read,
      keyRejected: key.rejected,
      plan: plans.plan,
      forgetPlan: plans.forget,
      confirmed: consent.confirmed,
    }),
  };
});
