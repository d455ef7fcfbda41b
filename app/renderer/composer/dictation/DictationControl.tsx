/*
 * Leads a dictation from the press that opens the microphone, through listening and transcribing,
 * to text handed to insert or an alert that says what failed. What is drawn follows the state,
 * while a ref holds a token for the take under way. Work that comes back after a wait compares its
 * own token with that ref, so a take that was cancelled or left behind changes nothing.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useCallback, useEffect, useRef, useState } from 'react';
import { accountNow } from '../../account/accountStore.ts';
import { isInBrowser, signInFor } from '../../account/signInFor.ts';
import { payersMayHaveChanged } from '../../account/whoPays.ts';
import type { DictationProps } from '../../frame/hosts/hosts.ts';
import { failureSentence } from '../../frame/reports.ts';
import { DictationAlert } from './DictationAlert.tsx';
import { ListeningIndicator } from './ListeningIndicator.tsx';
import { type MicrophoneTake, recordMicrophone } from './recordMicrophone.ts';
import { TranscribingIndicator } from './TranscribingIndicator.tsx';

type Dictation =
  | { at: 'idle' }
  | { at: 'opening' }
  | { at: 'listening'; take: MicrophoneTake }
  | { at: 'transcribing'; since: number; seconds: number }
  | { at: 'failed'; message: string };

const notOpened = 'The microphone could not be opened. Allow it for Vantora, then try again.';
/**
 * Kept outside the component, so the service is asked once however many controls are mounted; a
 * failed question counts as no and is kept as well.
 */
let offered: Promise<boolean> | undefined;

/** Only where there is a speech service. */
function useOffered(): boolean {
  const [isOffered, setOffered] = useState(false);
  useEffect(() => {
    offered ??= desktop.dictation.isThere().catch(() => false);
    void offered.then(setOffered);
  }, []);
  return isOffered;
}

/** Speaking in place of typing: one press opens the microphone, the next one makes text of what was said. */
export function DictationControl({ disabled, insert, surface }: DictationProps) {
  const isOffered = useOffered();
  const [state, setState] = useState<Dictation>({ at: 'idle' });
  const [seconds, setSeconds] = useState(0);
  /** What is under way; what ends later than its end is dropped. */
  const current = useRef<{ take?: MicrophoneTake }>(undefined);
  const isListening = state.at === 'listening';
  const since = isListening ? state.take.since : null;

  // Emptying the ref comes first: it makes the answers still on their way stale. The take is
  // missing while the microphone is still opening.
  const cancel = useCallback((reason: string) => {
    const { take } = current.current ?? {};
    current.current = undefined;
    take?.drop();
    desktop.dictation.cancel(reason).catch(console.warn);
  }, []);
  useEffect(
    () => () => {
      // As cancel never changes, this cleanup runs when the control goes away, not between
      // renders.
      if (current.current) cancel('left');
    },
    [cancel],
  );
  useEffect(() => {
    if (since === null) return;
    // Reckoned from the start each time rather than counted up, so late or skipped ticks lose no
    // time.
    const clock = setInterval(() => setSeconds((Date.now() - since) / 1000), 250);
    return () => clearInterval(clock);
  }, [since]);
  // Kept the same between renders, so the alert does not take its key listener off and on again.
  const dismiss = useCallback(() => setState({ at: 'idle' }), []);

  async function listen() {
    // Read before the sign-in, which may change it; an account that is not known yet counts as
    // signed in.
    const { state = 'signed-in' } = accountNow() ?? {};
    if (!(await signInFor('speak your requests'))) return;
    // In a window only a fresh press opens the microphone.
    if (state !== 'signed-in' && !isInBrowser()) return;
    // A fresh object is the token: it is compared by identity, not by content.
    const own: { take?: MicrophoneTake } = (current.current = {});
    setState({ at: 'opening' });
    try {
      const take = await recordMicrophone();
      // If the control went away while the microphone opened, cancel had no take to drop, so it is
      // let go here; otherwise it would stay open.
      if (current.current !== own) return take.drop();
      // From here on cancel can reach the take and release the microphone.
      own.take = take;
      setSeconds(0);
      setState({ at: 'listening', take });
    } catch {
      if (current.current === own) setState({ at: 'failed', message: notOpened });
    }
  }

  async function transcribe(take: MicrophoneTake) {
    const own = current.current;
    try {
      const { bytes, seconds } = await take.finish();
      // This time starts the progress guess, not the recording; the seconds are the length of the
      // take.
      setState({ at: 'transcribing', since: Date.now(), seconds });
      const { text } = await desktop.dictation.transcribe({ bytes, surface });
      if (current.current !== own) return;
      if (text) insert(text);
      setState(text ? { at: 'idle' } : { at: 'failed', message: 'No words were heard. Record again.' });
    } catch (failure) {
      if (current.current === own) setState({ at: 'failed', message: failureSentence(failure) });
    }
    // Reached after a failure too, not just after text.
    payersMayHaveChanged();
  }

  if (!isOffered) return null;
  if (state.at === 'transcribing')
    return (
      <span className={surface === 'home' ? 'flex h-home items-center' : 'contents'}>
        <TranscribingIndicator
          {...state}
          onCancel={() => {
            // Only drops the work and leaves the state alone, so the next line has to bring the
            // button back.
            cancel('button');
            setState({ at: 'idle' });
          }}
        />
      </span>
    );
  // While listening, the button works even when the composer is disabled, so that an open
  // microphone can be stopped.
  return (
    <>
      {state.at === 'failed' && <DictationAlert message={state.message} onDismiss={dismiss} />}
      {isListening && <ListeningIndicator level={state.take.level} seconds={seconds} />}
      <IconButton
        data-microphone-control=""
        label={isListening ? 'Stop and write it down' : 'Dictate'}
        size={surface === 'home' ? 'home' : 'control'}
        on={isListening}
        busy={state.at === 'opening'}
        disabled={disabled && !isListening}
        onClick={() => void (isListening ? transcribe(state.take) : listen())}
      >
        <Icon name={isListening ? 'stop' : 'microphone'} size={surface === 'home' ? 18 : 17} />
      </IconButton>
    </>
  );
}
