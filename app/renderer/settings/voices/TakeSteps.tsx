/*
 * Leads from a press on Record to a finished take, drawing whatever the phase of the given
 * recording calls for. Idle without a sample shows the Record button and the last error, asking
 * and recording show the script, level and length, and idle with a sample hands over to children.
 * It keeps no recording state itself: start and stop change the shared recording, and the next
 * render follows.
 */
import { Button, type ButtonProps } from '@vantora/kit/controls/Button.tsx';
import { Fold } from '@vantora/kit/controls/Fold.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import type { ReactNode } from 'react';
import { LevelBars } from '../../composer/dictation/LevelBars.tsx';
import { RecordingLengthBar } from './RecordingLengthBar.tsx';
import { ScriptToRead } from './ScriptToRead.tsx';
import type { useVoiceSample, VoiceSample } from './useVoiceSample.ts';

/** The window opens the microphone only for a press on a control that says so. */
export const RecordButton = (props: ButtonProps) => <Button {...props} data-microphone-control="" />;

export interface TakeStepsProps {
  /**
   * Created by the caller with useVoiceSample, so that the caller can start another take from
   * inside children.
   */
  recording: ReturnType<typeof useVoiceSample>;
  /** A voice is made of any words; who has none ready reads a script. */
  script?: 'shown' | 'offered' | undefined;
  onClose: () => void;
  /** What becomes of the take. */
  children: (sample: VoiceSample) => ReactNode;
}

/** From the microphone to a take. */
export function TakeSteps({ children, onClose, recording, script }: TakeStepsProps) {
  const isStill = useReducedMotion();
  const { error, level, phase, sample, seconds, start, stop } = recording;
  // Starting again clears the sample and leaves idle, so children is unmounted and the microphone
  // view returns.
  if (phase === 'idle' && sample) return children(sample);
  // Covers asking as well as recording: Stop stands in its place at once but stays disabled until
  // there is a take to end. A script, shown or offered, also tells the length bar that a voice is
  // being made.
  if (phase !== 'idle') {
    return (
      <>
        {script === 'shown' && <ScriptToRead label="Script to read" isRecording={phase === 'recording'} />}
        {script === 'offered' && (
          <Fold label="Don't know what to say? Read this script.">
            <p className="pb-2 text-ink-2">This is optional. You can also talk about anything you like.</p>
            <ScriptToRead label="Sample script" isRecording={phase === 'recording'} />
          </Fold>
        )}
        <div className="flex items-start gap-3">
          {phase === 'recording' && !isStill ? (
            <span className="-mt-1.5 text-running">
              <LevelBars level={level} />
            </span>
          ) : (
            <LiveDiamond />
          )}
          <RecordingLengthBar seconds={seconds} isVoice={script !== undefined} />
          <Button kind="solid" size="home" disabled={phase === 'asking'} onClick={() => void stop()}>
            {phase === 'asking' ? 'Opening microphone…' : 'Stop'}
          </Button>
        </div>
      </>
    );
  }
  // Reached before the first take and after one that failed, when error says why.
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
