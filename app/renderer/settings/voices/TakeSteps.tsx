import { Button, type ButtonProps } from '@vantora/kit/controls/Button.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { ReactNode } from 'react';
import { RecordingLengthBar } from './RecordingLengthBar.tsx';
import { ScriptToRead } from './ScriptToRead.tsx';
import type { useVoiceSample, VoiceSample } from './useVoiceSample.ts';

/** The window opens the microphone only for a press on a control that says so. */
export const RecordButton = (props: ButtonProps) => <Button {...props} data-microphone-control="" />;

interface TakeStepsProps {
  recording: ReturnType<typeof useVoiceSample>;
  /** A voice is made of any words; who has none ready reads these. */
  hasScript?: boolean;
  onClose: () => void;
  /** What becomes of the take. */
  children: (sample: VoiceSample) => ReactNode;
}

/** From the microphone to a take. */
export function TakeSteps({ children, hasScript = false, onClose, recording }: TakeStepsProps) {
  const { error, phase, sample, seconds, start, stop } = recording;
  if (phase === 'idle' && sample) return children(sample);
  if (phase !== 'idle') {
    return (
      <>
        {hasScript && <ScriptToRead isRecording={phase === 'recording'} />}
        <div className="flex items-start gap-3">
          <LiveDiamond />
          <RecordingLengthBar seconds={seconds} isVoice={hasScript} />
          <Button kind="solid" size="home" disabled={phase === 'asking'} onClick={() => void stop()}>
            {phase === 'asking' ? 'Opening microphone…' : 'Stop'}
          </Button>
        </div>
      </>
    );
  }
  return (
    <>
      {error && (
        <p role="alert" className="text-failed">
          {error}
        </p>
      )}
      <div className="flex gap-2">
        <RecordButton kind="solid" size="home" onClick={() => void start()}>
          Record
        </RecordButton>
        <Button size="home" onClick={onClose}>
          Cancel
        </Button>
      </div>
    </>
  );
}
