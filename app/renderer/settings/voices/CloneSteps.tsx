/*
 * Leads from a finished take to a cloned voice. `TakeSteps` shows the recording and hands over a
 * sample, and `Review` lets the person listen, name it and consent before the bytes go to the
 * bridge. What the person entered is held above `Review`, while what concerns a single take is
 * held inside it. A take that is too short or cannot be played never reaches the form.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import { useEffect, useRef, useState } from 'react';
import { useSamplePlayer } from '../../making/useSamplePlayer.ts';
import { TakeLine } from './TakeLine.tsx';
import { RecordButton, TakeSteps, type TakeStepsProps } from './TakeSteps.tsx';
import { enoughSeconds, type useVoiceSample, type VoiceSample } from './useVoiceSample.ts';

const longestName = 64;
/**
 * For a call that threw: the voice may have been made all the same, and trying again blindly could
 * make a second one.
 */
const unsure = "Couldn't confirm this clone. Check Settings > Voices before trying again.";

interface CloneStepsProps extends Pick<TakeStepsProps, 'script'> {
  recording: ReturnType<typeof useVoiceSample>;
  defaultName: string;
  onClose: () => void;
  onMade: (voice: Voice) => void;
}

/** Read aloud, listen, name it. */
export function CloneSteps({ defaultName, onClose, onMade, recording, script = 'shown' }: CloneStepsProps) {
  // Who is signed in may be known only later; a take must not be lost to it.
  const [name = defaultName, setName] = useState<string>();
  // Name and consent are kept here because `Review` is keyed by the sample's address and mounts
  // anew for each take. Recording again therefore does not clear them.
  const [consent, setConsent] = useState(false);
  return (
    <TakeSteps recording={recording} script={script} onClose={onClose}>
      {(sample) => (
        <Review
          key={sample.address}
          sample={sample}
          {...{ name, setName, consent, setConsent, onMade }}
          onAgain={() => void recording.start()}
          onCancel={onClose}
        />
      )}
    </TakeSteps>
  );
}

interface ReviewProps extends Pick<CloneStepsProps, 'onMade'> {
  sample: VoiceSample;
  name: string;
  setName: (name: string) => void;
  consent: boolean;
  setConsent: (consent: boolean) => void;
  onAgain: () => void;
  onCancel: () => void;
}

/** Listen, name it, and say that it is one's own. */
function Review({ consent, name, onAgain, onCancel, onMade, sample, setConsent, setName }: ReviewProps) {
  // This state begins afresh with every take, so an error or a broken sample does not carry over
  // to the next.
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  const player = useSamplePlayer();
  const [isBroken, setBroken] = useState(false);
  // The message rounds the length down, so a take just under the limit is not shown as having
  // reached it: 29.9 seconds reads as 29.
  const isShort = sample.seconds < enoughSeconds;
  // Spaces at the ends are neither counted nor sent. A name of 64 passes, one of 65 shows the
  // error, and one of spaces alone only keeps the button off.
  const trimmed = name.trim();
  const canCreate = !isBusy && consent && trimmed !== '' && trimmed.length <= longestName;
  /** Whoever has left finds the voice among their own, and may be asked something else by now. */
  const isHere = useRef(true);
  useEffect(() => {
    // Set again on each run, because React's strict mode in development runs the cleanup once and
    // then the effect again on the same ref, which would otherwise stay false.
    isHere.current = true;
    return () => void (isHere.current = false);
  }, []);

  async function create() {
    // The button is not disabled while busy, so a second submit can still arrive here; `isBusy`
    // within `canCreate` stops it.
    if (!canCreate) return;
    setBusy(true);
    setError(undefined);
    try {
      const answer = await desktop.voices.clone({ at: 'recording', bytes: sample.bytes, name: trimmed, consent });
      // After leaving, neither `onMade` nor an error is passed on, though the call itself has run
      // to its end.
      if (!isHere.current) return;
      // Stays busy on success, so the form cannot be sent again before the caller takes it away.
      if (answer.at === 'ready') return onMade(answer.value);
      setError(answer.message);
    } catch (failure) {
      console.warn('[voice clone]', failure);
      setError(unsure);
    }
    // Reached after a refusal or a failure: the form opens again with name and consent as they
    // were.
    setBusy(false);
  }

  // `isBroken` comes from the audio element in the form below, which loads the metadata just to
  // find out whether the take can be played. Both cases offer only a new recording or leaving.
  if (isShort || isBroken) {
    return (
      <>
        <p role="alert">
          <b className="block font-strong">
            {isShort ? `${Math.floor(sample.seconds)} seconds is too short` : "This recording can't be played"}
          </b>
          <span className="text-read text-ink-2">
            {isShort
              ? `A voice needs ${enoughSeconds}. Read on for longer.`
              : 'No voice can be made of it. Record it again.'}
          </span>
        </p>
        <div className="flex justify-between">
          <Button size="home" onClick={onCancel}>
            Cancel
          </Button>
          <RecordButton kind="solid" size="home" onClick={onAgain}>
            Record again
          </RecordButton>
        </div>
      </>
    );
  }
  return (
    <form
      className="grid gap-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void create();
      }}
    >
      <TakeLine sample={sample} player={player} />
      <audio preload="metadata" src={sample.address} onError={() => setBroken(true)} />
      <Field
        aria-label="Name of the voice"
        size="home"
        value={name}
        disabled={isBusy}
        error={trimmed.length > longestName ? `A name has ${longestName} letters at most.` : undefined}
        onChange={({ target }) => setName(target.value)}
      />
      <Checkbox checked={consent} disabled={isBusy} onChange={setConsent}>
        This is my voice, and Zentrik may copy it
      </Checkbox>
      {error && (
        <p role="alert" className="text-read text-failed">
          {error}
        </p>
      )}
      <div className="mt-1 flex gap-2">
        <RecordButton size="home" disabled={isBusy} onClick={onAgain}>
          Again
        </RecordButton>
        <Button size="home" disabled={isBusy} onClick={onCancel}>
          Cancel
        </Button>
        <span className="flex-1" />
        <Button kind="go" size="home" type="submit" busy={isBusy} disabled={!isBusy && !canCreate}>
          {isBusy ? 'Making the voice' : 'Make the voice'}
        </Button>
      </div>
    </form>
  );
}
