/*
 * Tells whether a YouTube channel is connected and offers the way to connect one, both from the
 * publish store's entry under `ACCOUNT`. `useYoutube` has that entry opened; `YoutubeLine` reads
 * how far the connecting is and starts or cancels it.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { useEffect, useState } from 'react';
import { usePublish } from '../publish/publishStates.ts';
import { ACCOUNT, cancelConnect, connect, openPublish } from '../publish/publishStore.ts';

/** Whether the person's channel can be posted to. */
export function useYoutube(): boolean {
  // `void` keeps the result from React, which would take it for a clean-up function.
  useEffect(() => void openPublish(ACCOUNT, ''), []);
  return usePublish((all) => all[ACCOUNT]?.status?.connection.connected === true);
}

/** The way to a channel; nothing once there is one. */
export function YoutubeLine() {
  const at = usePublish((all) => all[ACCOUNT]?.connect) ?? 'idle';
  const [hasTried, setHasTried] = useState(false);
  // An error that stood in the entry before a press here is not told as a failed sign-in.
  const hasFailed = usePublish((all) => Boolean(all[ACCOUNT]?.error)) && hasTried;
  if (at === 'connecting')
    return (
      <>
        Connecting YouTube… <TextButton onClick={cancelConnect}>Cancel</TextButton>
      </>
    );
  return (
    <>
      {at === 'timed_out' && 'Sign-in didn’t finish. '}
      {hasFailed && (
        <span role="alert" className="block text-failed">
          Couldn’t open Google sign-in. Try again.
        </span>
      )}
      <TextButton
        onClick={() => {
          setHasTried(true);
          void connect(ACCOUNT, 'youtube');
        }}
      >
        {at === 'timed_out' ? 'Try again' : 'Connect YouTube'}
      </TextButton>
    </>
  );
}
