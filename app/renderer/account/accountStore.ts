import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import { create } from 'zustand';
import { noteError } from '../frame/reports.ts';

/** Null where this copy works without the maker's services, and until that is known: then nothing of them shows. */
export const useAccount = create<{ account: AccountState | null }>(() => ({ account: null }));

export const accountNow = (): AccountState | null => useAccount.getState().account;

export function followAccount(): () => void {
  let isHeard = false;
  const stop = desktop.account.onEvent((account) => {
    isHeard = true;
    useAccount.setState({ account });
  });
  desktop.account.status().then(
    (account) => isHeard || useAccount.setState({ account }),
    (failure: unknown) => noteError(failure, 'account'),
  );
  return stop;
}
