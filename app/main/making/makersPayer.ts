import { openPayer } from '@vantora/account/paying/openPayer.ts';
import type { Payer } from '@vantora/account/paying/payer.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { Host } from '../host.ts';
import { makersAccount } from '../makersAccount.ts';
import { oncePerApp } from '../oncePerApp.ts';

const features = new Set<string>(Object.values(paidRoutes).flatMap(({ feature }) => feature));

/** Pays from the account that is signed in, or that the environment of a copy from sources names. */
export const payerOf = oncePerApp((host: Pick<Host, 'joints' | 'paths'>): Payer => {
  const accessNow = async () => makersAccount(host)?.access();
  return openPayer({
    async access() {
      const { address, token } = (await accessNow()) ?? {};
      const owner = host.joints.ask('account')?.payer() ?? 'this copy';
      return address && token
        ? { token, owner, named: null, zentrik: address, zentrikApi: address, snipfoldApi: address }
        : undefined;
    },
    address: () => '',
    ownKey: async () => undefined,
    plan: async () => ({ subscribed: true, canPay: true, spend: features, free: new Set(), left: 0 }),
    forgetPlan: () => {},
    confirmed: async () => true,
  });
});
