/*
 * Walks the person through a sign-in with one dialog whose words change. stepOf makes a Step out
 * of two sources, the ask and the account state, and the dialog draws whatever Step it gets. The
 * buttons don't pick the next stage themselves: they call beginSignIn or giveUpSignIn, and the
 * next Step follows from what the two sources then hold.
 */
import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { type ReactNode, useState } from 'react';
import { copyText } from '../frame/copyText.ts';
import { systemWords } from '../frame/platform.ts';
import { useAccount } from './accountStore.ts';
import { type SignInAsk, beginSignIn, giveUpSignIn, isInBrowser, useSignInAsk } from './signInFor.ts';

interface Step {
  title: string;
  description: string;
  body?: ReactNode;
  /** How the person leaves it. */
  leave: 'Not now' | 'Cancel';
  action?: ReactNode;
}

const waiting = (more?: ReactNode): Step => ({
  title: 'Finish in your browser',
  description: 'Vantora goes on by itself when you’re back.',
  body: (
    <p role="status" className="mt-4 flex items-center gap-[9px] text-read text-ink-2">
      <Spinner /> Waiting for your browser
    </p>
  ),
  leave: 'Cancel',
  action: more,
});

/**
 * The link alone doesn't tell whether the browser opened, so isInBrowser decides. If it says yes,
 * the person just waits and the link is an extra way in; if not, the link itself is shown to
 * select or copy.
 */
function byHand(link: string): Step {
  if (isInBrowser())
    return waiting(
      <ExternalLinkButton href={link} size="home">
        Open the page
      </ExternalLinkButton>,
    );
  return {
    title: 'Your browser didn’t open',
    description: `Open this link yourself, on this ${systemWords.computer}.`,
    body: (
      <p className="mt-3.5 truncate rounded-control bg-field px-3 py-2 font-mono text-read inset-ring inset-ring-line-control select-all">
        {link}
      </p>
    ),
    leave: 'Cancel',
    action: <CopyLink link={link} />,
  };
}

function CopyLink({ link }: { link: string }) {
  // Follows what copyText resolves to, and no timer sets it back: the button goes on saying Copied
  // until a later copy resolves to false.
  const [isCopied, setCopied] = useState(false);
  return (
    <Button kind="solid" size="home" onClick={() => void copyText(link).then(setCopied)}>
      {isCopied ? 'Copied' : 'Copy link'}
    </Button>
  );
}

const whyFailed: Record<string, string> = {
  access_denied: 'Nothing was connected. Try again any time.',
  expired_code: 'It took too long to come back from your browser. Try again.',
  timed_out: 'It took too long to come back from your browser. Try again.',
};

function failed({ detail, reason }: Extract<AccountState, { state: 'error' }>): string {
  // A token failure without an http_ code is taken as no answer at all. So a code of http_500
  // gives "Something went wrong", and a missing code gives "Zentrik didn’t answer". Reasons listed
  // in whyFailed win over both.
  const isSilent = reason === 'token_failed' && !detail?.code?.startsWith('http_');
  return (
    whyFailed[reason] ??
    (isSilent
      ? 'Zentrik didn’t answer. Check your connection, then try again.'
      : 'Something went wrong on the way back. Try again.')
  );
}

function stepOf(ask: SignInAsk, account: AccountState | null): Step {
  if (ask.at === 'asking') {
    return {
      title: `Sign in to ${ask.purpose}`,
      description: `Your browser opens for a moment. Cutting and exporting on this ${systemWords.computer} need no account.`,
      leave: 'Not now',
      action: (
        <Button kind="go" size="home" onClick={() => void beginSignIn()}>
          Sign in
        </Button>
      ),
    };
  }
  const again = (
    <Button kind="solid" size="home" onClick={() => void beginSignIn()}>
      Try again
    </Button>
  );
  const title = 'Couldn’t sign in';
  if (ask.at === 'not-started')
    return { title, description: 'Try again in a moment.', leave: 'Not now', action: again };
  // The asking stage has returned above already, so an error left in the account by an earlier try
  // doesn't hide the offer to sign in.
  if (ask.at === 'under-way' && account?.state === 'error')
    return { title, description: failed(account), leave: 'Not now', action: again };
  // Only a link brings the step by hand. While the account is signing in without one, or hasn't
  // changed yet, the plain waiting step shows.
  return account?.state === 'signing-in' && account.link ? byHand(account.link) : waiting();
}

/** From a press that needs the account to the browser and back. */
export function SignInDialog() {
  const { ask, isOpen } = useSignInAsk();
  const account = useAccount((state) => state.account);
  if (!ask) return null;
  const { action, body, description, leave, title } = stepOf(ask, account);
  return (
    <Dialog
      open={isOpen}
      onOpenChange={(open) => open || giveUpSignIn()}
      disablePointerDismissal
      title={title}
      description={description}
      actions={
        <>
          <Button size="home" onClick={giveUpSignIn}>
            {leave}
          </Button>
          {action}
        </>
      }
    >
      {body}
    </Dialog>
  );
}
