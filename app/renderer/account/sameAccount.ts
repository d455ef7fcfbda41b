import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import { accountNow, useAccount } from './accountStore.ts';

/** The person and their workspace; the same after a renewal, and while the service is out of reach. */
const whoIs = (account: AccountState | null) =>
  account?.state === 'signed-in' ? [account.email, account.name, account.space?.space_id].join('\n') : null;

/**
 * What is asked for one account must not show for the next: `const isSame = sameAccount()` before, and what comes is
 * dropped once `isSame()` is false.
 */
export function sameAccount(): () => boolean {
  const asked = whoIs(accountNow());
  return () => whoIs(accountNow()) === asked;
}

/** Somebody signs in or out, or changes the workspace. Answers the stop. */
export const onOtherAccount = (hear: () => void): (() => void) =>
  useAccount.subscribe(({ account }, { account: before }) => {
    if (whoIs(account) !== whoIs(before)) hear();
  });
