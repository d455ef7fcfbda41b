/*
 * Joins the recording and the default name to CloneSteps for use outside the settings pane. The
 * advice on how long to read shows only before a take exists, since it is of no use during or
 * after one.
 */
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import { CloneSteps } from './CloneSteps.tsx';
import { useOwnVoiceName } from './useOwnVoiceName.ts';
import { useVoiceSample } from './useVoiceSample.ts';

/** A voice of the person's own, made where a film asks for one. */
export function VoiceMaker({ onBack, onMade }: { onBack: () => void; onMade: (voice: Voice) => void }) {
  const recording = useVoiceSample();
  // May be an empty string, when nobody is signed in or the account has no name.
  const name = useOwnVoiceName();
  return (
    <div data-voice-maker={recording.phase} className="grid gap-3">
      {recording.phase === 'idle' && !recording.sample && (
        <p className="text-ink-2">Read aloud for 30 seconds or more.</p>
      )}
      <CloneSteps script="offered" recording={recording} defaultName={name} onClose={onBack} onMade={onMade} />
    </div>
  );
}
