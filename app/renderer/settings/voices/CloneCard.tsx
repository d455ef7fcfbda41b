/*
 * Shows a card that is closed until the person records, and then holds the steps from the take to
 * the finished voice. The recording lives in this component and is handed down, so the button here
 * can start it and closing can discard it.
 */
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import { useState } from 'react';
import { CloneSteps } from './CloneSteps.tsx';
import { RecordButton } from './TakeSteps.tsx';
import { useVoiceSample } from './useVoiceSample.ts';

interface CloneCardProps {
  defaultName: string;
  onMade: (voice: Voice) => void;
}

/** From reading aloud to a voice of one's own. */
export function CloneCard({ defaultName, onMade }: CloneCardProps) {
  const [isOpen, setOpen] = useState(false);
  const recording = useVoiceSample();
  const close = () => {
    // Closing by any way goes through here, so no take is left over for the next opening.
    recording.reject();
    setOpen(false);
  };
  return (
    <section
      aria-labelledby="clone-title"
      data-setting="cloneVoice"
      data-voice-clone={isOpen ? recording.phase : 'closed'}
      className="pt-8"
    >
      <div className="mb-3 flex items-center gap-3">
        <h2 id="clone-title" className="cut-wide flex-1 text-title">
          Clone your voice
        </h2>
        <span className="text-read text-ink-2">Read aloud for 30 seconds or more.</span>
        {!isOpen && (
          <RecordButton
            kind="solid"
            onClick={() => {
              // Opens and starts in one click; the steps then follow the phase of the recording.
              setOpen(true);
              void recording.start();
            }}
          >
            Record
          </RecordButton>
        )}
      </div>
      {isOpen && (
        <div className="grid gap-3 rounded-sheet bg-raised px-[18px] py-3.5 shadow-sheet">
          <CloneSteps
            recording={recording}
            defaultName={defaultName}
            onClose={close}
            onMade={(voice) => {
              // Closes first, so the card is already on its way back to its first state when the
              // caller hears of the voice.
              close();
              onMade(voice);
            }}
          />
        </div>
      )}
    </section>
  );
}
