/*
 * Builds a payer that reads its access from the signed-in account at each call, reports a plan
 * that can spend on every paid feature, and confirms without asking.
 */
import { openPayer } from '@vantora/account/paying/openPayer.ts';
import type { Payer } from '@vantora/account/paying/payer.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/**
 * `flatMap` takes a route's feature as one name or as a list, and the set drops repeats.
 */
const features = new Set<string>(Object.values(paidRoutes).flatMap(({ feature }) => feature));

/** Pays from the account that is signed in. */
export const payerOf = oncePerApp((host: Pick<Host, 'joints' | 'paths'>): Payer =>
  openPayer({
    access: async (refused) => host.joints.ask('account')?.readAccess(refused),
    address: () => '',
    ownKey: async () => undefined,
    plan: async () => ({ subscribed: true, canPay: true, spend: features, free: new Set(), left: 0 }),
    forgetPlan: () => {},
    confirmed: async () => true,
  }),
);
