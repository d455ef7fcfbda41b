/*
 * Starts a platform's sign-in and shows how it stands, as a bare control or inside a card for an
 * empty place. What is drawn comes from the shared publish state under ACCOUNT: a click calls
 * connect, the state changes, and the control renders again as waiting, late or failed. It keeps
 * no state of its own, so two controls on screen tell of the same attempt.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import type { PublishPlatform } from '@vantora/studio-contracts/publish/publishRecords.ts';
import type { ReactNode } from 'react';
import { platformWords } from '../platforms.data.ts';
import { freshState } from '../publishState.ts';
import { usePublish } from '../publishStates.ts';
import { ACCOUNT, cancelConnect, connect } from '../publishStore.ts';

/** Leads to the platform's sign-in, and says how that went. */
export function ConnectControl({ platform = 'youtube', small }: { platform?: PublishPlatform; small?: boolean }) {
  // The account may have no entry yet, and a fresh state then stands in so that the fields below
  // can be read.
  const state = usePublish((all) => all[ACCOUNT]) ?? freshState();
  const { name, signIn } = platformWords[platform];
  if (state.connect === 'connecting')
    return (
      <span className="flex items-center gap-2 text-tool text-ink-2">
        <Spinner />
        Finish signing in in your browser
        <Button onClick={cancelConnect}>Cancel</Button>
      </span>
    );
  // A late sign-in keeps the same click handler and changes only the words.
  const isLate = state.connect === 'timed_out';
  // An error from 'read' while the status is still null shows no alert here.
  const couldNot = state.status !== null && state.error?.from === 'read';
  return (
    <span className="flex flex-wrap items-center gap-2 text-tool">
      {isLate && <span className="text-ink-2">Sign-in didn’t finish.</span>}
      {couldNot && (
        <span role="alert" className="text-failed">
          Couldn’t open {signIn}. Try again.
        </span>
      )}
      <Button kind="solid" size={small ? 'tool' : 'control'} onClick={() => void connect(ACCOUNT, platform)}>
        {isLate ? 'Try again' : `Connect ${name}`}
      </Button>
    </span>
  );
}

export function ConnectCard({
  children,
  title = 'Connect YouTube to publish',
}: {
  title?: string;
  children?: ReactNode;
}) {
  // No platform is passed on, so the button takes ConnectControl's default.
  return (
    <EmptyPlace
      zibbo
      title={title}
      actions={<ConnectControl />}
      className="mx-auto my-10 max-w-[380px] gap-2 px-6 py-7"
    >
      {children ??
        'Connect your channel to post finished videos from Vantora. Past posts stay listed here if you disconnect.'}
    </EmptyPlace>
  );
}
