import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import type { PaidRoute } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { PlanPays } from '@vantora/studio-contracts/account/planPays.ts';
import type { SavedKey } from '@vantora/studio-contracts/bridge/areas/zentrikKey.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import { noteError } from '../frame/reports.ts';
import { useAccount } from './accountStore.ts';

/** `undefined`: not known yet. */
interface Purses {
  plan: PlanPays | undefined;
  key: SavedKey | undefined;
  /** What is left on the key. */
  balance: Awaited<ReturnType<typeof desktop.billing.balance>>;
}

const usePurses = create<Purses>(() => ({ plan: undefined, key: undefined, balance: null }));
let readers = 0;
let stops: (() => void)[] = [];
let latest = 0;

async function read(): Promise<void> {
  const mine = ++latest;
  const keep = (change: Partial<Purses>) => mine === latest && usePurses.setState(change);
  try {
    const [plan, key] = await Promise.all([desktop.billing.planPays(), desktop.zentrikKey.peek()]);
    keep({ plan, key });
    if (key?.at !== 'saved') return void keep({ balance: null });
    // This asks the service, which may not take the key any more.
    const balance = await desktop.billing.balance();
    keep({ balance, key: await desktop.zentrikKey.peek() });
  } catch (failure) {
    noteError(failure, 'whoPays');
  }
}

/** After something that may have cost, of which nobody else tells. */
export const payersMayHaveChanged = (): void => void (readers > 0 && read());

/** Agents spend from the same purse, and so do other computers. */
const lookEveryMs = 5 * 60_000;

/**
 * What is left changes with the account, the key, and with everything that is made; and on the maker's site, from where
 * the person comes back to this window.
 */
function follow(): () => void {
  if (++readers === 1) {
    const again = () => void read();
    const { account, assetCreation, zentrikKey } = desktop;
    const clock = setInterval(() => document.hidden || again(), lookEveryMs);
    window.addEventListener('focus', again);
    stops = [
      account.onEvent(again),
      zentrikKey.onChanged(again),
      assetCreation.onChanged(again),
      () => clearInterval(clock),
      () => window.removeEventListener('focus', again),
    ];
    again();
  }
  return () => {
    if (--readers > 0) return;
    for (const stop of stops) stop();
    stops = [];
  };
}

export type WhoPays =
  | { payer: 'plan'; /** Credits. */ left: number }
  | { payer: 'key'; usd: number | null }
  | { need: PayNeed };

/** Who would pay for it now. Nothing while that is not known, and where nobody is signed in. */
export function useWhoPays(route: PaidRoute): WhoPays | undefined {
  const isSignedIn = useAccount(({ account }) => account?.state === 'signed-in');
  useEffect(() => (isSignedIn ? follow() : undefined), [isSignedIn]);
  const purses = usePurses();
  return isSignedIn ? whoPays(route, purses) : undefined;
}

/** The same at the moment of use, while something shows it. */
export const whoPaysNow = (route: PaidRoute): WhoPays | undefined => whoPays(route, usePurses.getState());

/** The same for a moment at which nothing shows it. */
export async function findPayer(route: PaidRoute): Promise<WhoPays | undefined> {
  const [plan, key] = await Promise.all([desktop.billing.planPays(), desktop.zentrikKey.peek()]);
  return whoPays(route, { plan, key });
}

function whoPays(route: PaidRoute, { key, plan }: Pick<Purses, 'key' | 'plan'>): WhoPays | undefined {
  if (!plan || key === undefined) return undefined;
  const ownKey = key?.at === 'saved' && !key.rejected ? key : undefined;
  // Nobody is told to buy a key because their plan could not be read.
  if (!plan.on && plan.isUnread && !ownKey) return undefined;
  const payer = plan.on ? (ownKey ? plan.withKey : plan.routes)[route] : ownKey ? 'key' : 'need';
  if (payer === 'plan' && plan.on) return { payer, left: plan.left };
  if (ownKey) return { payer: 'key', usd: ownKey.usd ?? null };
  if (key?.at === 'saved') return { need: 'new_key' };
  return { need: payer === 'plan' || payer === 'need' ? 'key' : payer };
}

/** The signed-in person's plan and key, while something shows them. */
export function usePursesNow(): Purses {
  useEffect(follow, []);
  return usePurses();
}

/** Credits of the signed-in person's plan. */
export function usePlanLeft(): number | undefined {
  const { plan } = usePursesNow();
  return plan?.on ? plan.left : undefined;
}
