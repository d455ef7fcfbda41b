/*
 * Shows the account row of the settings, signed in or signed out, with the backend choice below
 * it. Which of the two appears follows from the state in the account store; the buttons start a
 * sign-in or sign-out and keep only their own progress or failure locally.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import { useState } from 'react';
import { useAccount } from '../../account/accountStore.ts';
import { signInNow } from '../../account/signInFor.ts';
import { signOut } from '../../account/signOut.ts';
import { systemWords } from '../../frame/platform.ts';
import { BackendRow } from './BackendRow.tsx';
import { SettingRow } from '../rows/SettingRow.tsx';

export function AccountPane() {
  const account = useAccount((state) => state.account);
  // Until the store has an account state, the pane draws nothing, the backend row included.
  if (!account) return null;
  return (
    <>
      {account.state === 'signed-in' ? <SignedIn account={account} /> : <SignedOut account={account} />}
      <BackendRow />
    </>
  );
}

/**
 * The Extract type lets this component read fields such as `space` and `sessionOnly` without
 * checking the state again.
 */
function SignedIn({ account }: { account: Extract<AccountState, { state: 'signed-in' }> }) {
  const { email, name, noKeyring, offline, sessionOnly, space } = account;
  const [isLeaving, setLeaving] = useState(false);
  async function leave() {
    setLeaving(true);
    await signOut();
    setLeaving(false);
  }
  // Being offline takes precedence: name and email are not shown then, even if they are known.
  const row = offline
    ? { label: 'You’re offline', hint: 'You’re still signed in.' }
    : { label: name ?? 'Zentrik account', hint: email ?? '' };
  // `sessionOnly` decides whether the note appears; `noKeyring` merely picks its wording, so on
  // its own it shows nothing.
  return (
    <>
      <SettingRow setting="account" masked {...row}>
        <Button kind="line" size="home" busy={isLeaving} onClick={() => void leave()}>
          Sign out
        </Button>
      </SettingRow>
      {sessionOnly && (
        <p
          role="note"
          className="mb-3.5 flex items-center gap-2.5 rounded-panel bg-waiting-soft px-3 py-2 text-read text-waiting"
        >
          <Icon name="warn" size={17} />
          {noKeyring
            ? `This ${systemWords.computer} can’t keep your sign-in. It lasts until you quit.`
            : 'Your sign-in couldn’t be saved. It lasts until you quit.'}
        </p>
      )}
      {space && (
        <section className="border-t border-line py-[13px]">
          <h2 className="text-tool text-ink-3">Workspace</h2>
          <p data-private title={space.name} className="truncate font-strong">
            {space.name}
          </p>
          <p className="text-read text-ink-2">Your plan and credits come from this workspace.</p>
        </section>
      )}
    </>
  );
}

function SignedOut({ account }: { account: AccountState }) {
  const [hasFailed, setFailed] = useState(false);
  async function begin() {
    // Cleared first, so that the message of an earlier attempt does not stand beside a new one.
    setFailed(false);
    await signInNow().catch(() => setFailed(true));
  }
  // A failure of this attempt hides the hint about an unreadable sign-in, which returns when the
  // next attempt clears it.
  const hint = hasFailed
    ? 'Couldn’t open sign-in. Try again.'
    : account.state === 'unreadable'
      ? 'Your last sign-in can’t be read. Unlock this computer’s keychain and start Vantora again, or sign in anew.'
      : undefined;
  // The button's busy look comes from the account state, not from `begin`, so a sign-in begun
  // elsewhere shows here as well.
  return (
    <SettingRow setting="account" label="Not signed in" hint={hint}>
      <Button kind="solid" size="home" busy={account.state === 'signing-in'} onClick={() => void begin()}>
        {account.state === 'signing-in' ? 'Signing in' : 'Sign in with Zentrik'}
      </Button>
    </SettingRow>
  );
}
