/*
 * Fills the share panel while no sharing status is known: a spinner during work, a notice when the
 * review project was removed, or a failure with ways to go on. What shows is worked out from the
 * share store on each render, and the buttons start operations that change that store.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { useEffect, useState } from 'react';
import { Note } from './Note.tsx';
import { shareAgain, shareHere, switchAccount } from './shareOperations.ts';
import { REMOVED } from './shareRecords.ts';
import { useBusy, useShare, useSharing } from './SharingContext.ts';

/**
 * How long a spinner keeps its first words before it says that work is still going on.
 */
const patienceMs = 4_000;

/** Before it is known how the project is shared, and where that could not be found out. */
export function NotShared() {
  const { share } = useSharing();
  const isBusy = useBusy();
  const isChecking = useShare(({ running }) => running === 'checking');
  const issue = useShare((state) => state.issue);
  const failure = useShare((state) => state.failure);
  // Tested first because a running check also counts as busy, and would otherwise show the vaguer
  // words further down.
  if (isChecking) return <StillWorking words="Checking share status…" />;
  // Comes before the busy test, so during another share the notice stays in place with its button
  // disabled.
  if (issue?.reason === REMOVED) {
    return (
      <div className="grid gap-3 pb-1">
        <Note tone="waiting">
          This review project was removed. Share again creates a new link and discussion; the old discussion stays
          removed.
        </Note>
        {failure && <Note tone="failed">{failure}</Note>}
        <Button kind="go" size="home" disabled={isBusy} onClick={() => void shareAgain(share)}>
          Share again with anyone who has the link
        </Button>
      </div>
    );
  }
  return isBusy ? <StillWorking words="One moment…" /> : <StatusFailure />;
}

function StillWorking({ words }: { words: string }) {
  // React keeps this state when a check passes straight into another run, so the wait is counted
  // over both.
  const [isLong, setLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLong(true), patienceMs);
    // Stops the timer when the spinner goes before the four seconds are over.
    return () => clearTimeout(timer);
  }, []);
  return (
    <p role="status" className="flex items-center gap-2 pb-2 text-ink-2">
      <Spinner /> {isLong ? 'Still working…' : words}
    </p>
  );
}

function StatusFailure() {
  const { share } = useSharing();
  // The store may hold no failure at all, for instance when nothing has run yet, so there is a
  // general sentence to fall back on.
  const failure = useShare((state) => state.failure) ?? "Couldn't check sharing status.";
  const refusal = useShare((state) => state.refusal);
  const again = () => void share.press();
  if (!refusal) {
    return (
      <div className="grid justify-items-start gap-3 pb-1">
        <Note tone="failed">{failure}</Note>
        <Button kind="go" onClick={again}>
          Try again
        </Button>
      </div>
    );
  }
  // With a refusal, trying again shrinks to a text button, and the main choices are to share anew
  // from this account or to switch.
  return (
    <div className="grid gap-3 pb-1">
      <Note tone="failed">
        {failure} <TextButton onClick={again}>Try again</TextButton>
      </Note>
      <span className="flex gap-2">
        <Button kind="go" onClick={() => void shareHere(share)}>
          Share from this account
        </Button>
        <Button kind="line" onClick={() => void switchAccount()}>
          Switch account
        </Button>
      </span>
      <p className="text-tool text-ink-3">
        The old link and its comments stay with {refusal.owner ?? 'the account that shared it'}.
      </p>
    </div>
  );
}
