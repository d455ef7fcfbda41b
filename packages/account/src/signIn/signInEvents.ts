/*
 * Turns the stream of account states into usage reports by comparing each state with the one
 * before. A start time and two flags carry an attempt from one call to the next, so one tracker
 * has to hear all states in order.
 */
import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import type { track } from '@vantora/system/reports/track.ts';

const dayMs = 24 * 3600_000;

/** Tells from the states of the account how far each sign-in gets. */
export function trackSignInEvents(report: typeof track, now: () => Epoch = Date.now): (state: AccountState) => void {
  let last: AccountState['state'] | undefined;
  let since: Epoch | undefined;
  let isBrowserTold = false;
  let isCallbackTold = false;
  // Needs a start time. A clock that was set back gives 0, and 3.6 seconds become 4.
  const waited = () => ({ waited_s: Math.max(0, Math.round((now() - since!) / 1000)) });

  return (account) => {
    const { state } = account;
    const before = last;
    last = state;
    if (state === 'signing-in') {
      // A link in the state counts as a browser that did not open; the flag keeps repeated states
      // from telling it twice.
      if (account.link && !isBrowserTold) report('desktop_signin_browser_failed');
      isBrowserTold ||= account.link !== undefined;
      if (account.finishing && since !== undefined && !isCallbackTold) {
        isCallbackTold = true;
        report('desktop_signin_callback_heard', waited());
      }
    } else isBrowserTold = false;

    if (state !== before) {
      if (state === 'signing-in') {
        since = now();
        isCallbackTold = false;
        report('desktop_signin_started');
      } else if (state === 'error') {
        const { detail, reason } = account;
        // An error leaves the start time in place, so this is true after signing-in and false when
        // no attempt was running.
        report('desktop_signin_failed', { reason, ...detail, during_attempt: since !== undefined });
      } else if (state === 'signed-in' && before === 'signing-in') {
        const { registeredAt } = account;
        const age = registeredAt && { account_age_days: Math.floor((now() - registeredAt) / dayMs) };
        report('desktop_signin_succeeded', { ...age });
      } else if (state === 'signed-out' && before === 'signed-in') report('desktop_signed_out');
      else if (state !== 'signed-in' && since !== undefined) report('desktop_signin_cancelled', waited());
    }
    // Comes last because the reports above still read the start time. After an error it is kept,
    // so going on to signed-out also counts as cancelled.
    if (state !== 'signing-in' && state !== 'error') since = undefined;
  };
}
