/*
 * Follows the Twitch sign-in for one component and gives it the three commands. Reads and commands
 * all go through `take`, which lets only the latest of them set the view. A failed read is just
 * noted, while a failed command becomes the refusal that can be shown.
 */
import type { TwitchView } from '@vantora/studio-contracts/streams/streamStatus.ts';
import { useEffect, useRef, useState } from 'react';
import { failureSentence, noteError } from '../frame/reports.ts';

/** The sign-in as this page may see it. What was asked for before the last change no longer counts. */
export function useTwitch() {
  const [view, setView] = useState<TwitchView>();
  const [refusal, setRefusal] = useState<string | null>(null);
  const asked = useRef(0);

  async function take(asking: Promise<TwitchView>): Promise<void> {
    // If a read is number 1 and a press number 2, a late answer to the read finds 2 here and is
    // dropped.
    const mine = ++asked.current;
    const now = await asking;
    if (mine === asked.current) setView(now);
  }
  useEffect(() => {
    const read = () =>
      take(desktop.streamClips.twitchStatus()).catch((failure: unknown) => noteError(failure, 'twitch status'));
    void read();
    // The event serves only as a sign to read again. Its return value ends the listening on
    // unmount.
    return desktop.streamClips.onTwitchStatus(() => {
      setRefusal(null);
      void read();
    });
  }, []);

  const press = (verb: 'twitchConnect' | 'twitchCancel' | 'twitchDisconnect') => () => {
    setRefusal(null);
    take(desktop.streamClips[verb]()).catch((failure: unknown) => setRefusal(failureSentence(failure)));
  };
  return {
    view,
    refusal,
    connect: press('twitchConnect'),
    cancel: press('twitchCancel'),
    disconnect: press('twitchDisconnect'),
  };
}

export type Twitch = ReturnType<typeof useTwitch>;
