/*
 * Lets a person answer a question with one of their own voices, or make a new one on the way. The
 * list is read on mount and again when `voices` returns to undefined; without a key the step asks
 * for one, and when reading fails it answers at once with the bare `OWN_VOICE`. A new voice goes
 * from the maker into `waiting`, is polled by `whenActive`, and is then put into the list and
 * held. Choosing reports through `onHold`, and Next gives the final answer through `onPick`.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { chatHost } from '../../frame/hosts/hosts.ts';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { QuestionOptions } from './QuestionOptions.tsx';

/** The choice that leads here, and the answer where the person's voices cannot be read. */
export const OWN_VOICE = 'Your own voice';

const notMade = 'The voice could not be finished. Try again.';
const resumeMs = 3_000;
/**
 * The first ask has no pause, so 100 asks hold 99 pauses of 3 s: about 297 s plus the time of the
 * calls.
 */
const MOST_ASKS = 100;

const isActive = ({ status }: Voice) => status === 'ACTIVE';

/**
 * A missing or unreadable date gives NaN, which becomes 0, so such voices sort last and the
 * comparison stays a number.
 */
const madeAt = ({ created_at: at }: Voice) => new Date(at as string | number).getTime() || 0;
const newestFirst = (one: Voice, other: Voice) => madeAt(other) - madeAt(one);

const answerOf = ({ name, voice_id }: Voice, isNew: boolean) =>
  `${OWN_VOICE}: ${name} (voice id ${voice_id}${isNew ? ', new' : ''})`;

/**
 * Reads back what `answerOf` wrote: `Your own voice: Mara (voice id v, new)` gives `v`. No opening
 * bracket may follow the match, so brackets in the name don't mislead it. The bare `OWN_VOICE`
 * gives undefined.
 */
export const voiceIdIn = (answer = ''): string | undefined =>
  answer.startsWith(`${OWN_VOICE}: `) ? /\(voice id ([^,)]+)[^(]*$/.exec(answer)?.[1] : undefined;

interface VoicePickStepProps {
  /** The id of the voice that was the answer before the person went on. */
  earlier: string | undefined;
  /** Chosen, and not yet given. */
  onHold: (answer: string) => void;
  onPick: (answer: string) => void;
}

/** Which of the person's own voices speaks. */
export function VoicePickStep({ earlier, onHold, onPick }: VoicePickStepProps) {
  const [voices, setVoices] = useState<Voice[] | 'needs-key'>();
  const [chosenId, setChosenId] = useState(earlier);
  const [madeHere, setMadeHere] = useState<string[]>([]);
  const [making, setMaking] = useState(false);
  const [waiting, setWaiting] = useState<Voice>();
  const [error, setError] = useState('');
  const pick = useRef(onPick);

  function hold(voice: Voice, isNew = madeHere.includes(voice.voice_id)) {
    setChosenId(voice.voice_id);
    onHold(answerOf(voice, isNew));
  }
  // An effect event sees the latest `madeHere` and `onHold` without being a dependency, so a
  // render doesn't restart the polling. `true` is passed since the new `madeHere` isn't visible
  // until the next render.
  const holdNew = useEffectEvent((voice: Voice) => {
    setMadeHere([...madeHere, voice.voice_id]);
    hold(voice, true);
  });

  const isUnread = voices === undefined;
  useEffect(() => {
    if (!isUnread) return;
    let isOver = false;
    // A rejected call turns into undefined and takes the last branch, like a refusal.
    void desktop.voices
      .list({ type: 'private' })
      .catch(() => undefined)
      .then((answer) => {
        if (isOver) return;
        if (answer?.at === 'ready') setVoices(answer.value.filter(isActive).toSorted(newestFirst));
        else if (answer?.need === 'key') setVoices('needs-key');
        else pick.current(OWN_VOICE);
      });
    return () => {
      isOver = true;
    };
  }, [isUnread]);

  useEffect(() => {
    if (!waiting) return;
    const stop = new AbortController();
    void whenActive(waiting, stop.signal).then((voice) => {
      if (stop.signal.aborted) return;
      setWaiting(undefined);
      if (typeof voice === 'string') return setError(voice);
      // The finished voice replaces an entry with its id, so it isn't listed twice.
      setVoices((all) => [
        voice,
        ...(Array.isArray(all) ? all : []).filter(({ voice_id }) => voice_id !== voice.voice_id),
      ]);
      holdNew(voice);
    });
    return () => stop.abort();
  }, [waiting]);

  const list = Array.isArray(voices) ? voices : [];
  // Undefined while the id isn't in the list, for instance when the earlier voice is gone. Next
  // then works only if the list was read and is empty and no voice is in the making, and it gives
  // the bare `OWN_VOICE`.
  const chosen = list.find(({ voice_id }) => voice_id === chosenId);
  // Two voices may have one name.
  const labelOf = (voice: Voice) => {
    // Two voices named Mara become `Mara 1` and `Mara 2`. Labels have to differ, since `onChoose`
    // gets back a label and finds the voice by it.
    const same = list.filter(({ name }) => name === voice.name);
    return same.length > 1 ? `${voice.name} ${same.indexOf(voice) + 1}` : voice.name;
  };
  return (
    <>
      <p className="font-strong">{making ? 'Make your voice' : 'Pick your voice'}</p>
      {voices === 'needs-key' ? (
        <>
          <p className="text-ink-2">Your voices are kept in your Zentrik account. Add its API key to use them.</p>
          <Button
            kind="solid"
            size="tool"
            className="self-start"
            // oxlint-disable-next-line unicorn/no-thenable -- the name is the ask's own
            onClick={() => openKeyAsk({ from: 'chat', then: () => setVoices(undefined) })}
          >
            Add your key
          </Button>
        </>
      ) : making ? (
        <chatHost.VoiceMaker
          onBack={() => setMaking(false)}
          onMade={(voice) => {
            setMaking(false);
            setError('');
            setWaiting(voice);
          }}
        />
      ) : (
        <>
          {(isUnread || waiting) && (
            <p role="status" className="flex items-center gap-2 text-ink-2">
              <Spinner />
              {waiting ? `Making ${waiting.name}` : 'Reading your voices'}
            </p>
          )}
          <QuestionOptions
            item={{
              question: 'Your voices',
              options: list.map((voice) => ({ label: labelOf(voice), description: '' })),
            }}
            chosen={chosen ? [labelOf(chosen)] : []}
            onChoose={(label) => hold(list.find((voice) => labelOf(voice) === label)!)}
          />
          {error && (
            <p role="alert" className="text-tool text-failed">
              {error}
            </p>
          )}
          <div className="flex justify-end gap-1.5">
            {'VoiceMaker' in chatHost && (
              <Button size="tool" kind="line" disabled={waiting !== undefined} onClick={() => setMaking(true)}>
                Make a new voice
              </Button>
            )}
            <Button
              size="tool"
              kind="solid"
              disabled={!chosen && (isUnread || waiting !== undefined || list.length > 0)}
              onClick={() => onPick(chosen ? answerOf(chosen, madeHere.includes(chosen.voice_id)) : OWN_VOICE)}
            >
              Next
            </Button>
          </div>
        </>
      )}
    </>
  );
}

/** The voice once it can speak, or a sentence that says why it cannot. */
async function whenActive(made: Voice, signal: AbortSignal): Promise<Voice | string> {
  let voice = made;
  // A voice that is already active returns without a single ask.
  for (let asks = 0; asks < MOST_ASKS && !isActive(voice); asks += 1) {
    if (asks > 0) await new Promise((resolve) => setTimeout(resolve, resumeMs));
    // An abort doesn't cut the pause short; this check stops the ask that would follow it.
    if (signal.aborted) break;
    const answer = await desktop.voices.clone({ at: 'resume', voice_id: voice.voice_id }).catch(() => undefined);
    if (answer?.at !== 'ready') return answer?.message || notMade;
    voice = answer.value;
  }
  return isActive(voice) ? voice : notMade;
}
