/*
 * Lets a person record something and have it spoken again in a chosen voice. TakeSteps runs the
 * microphone and hands the finished sample to Take, which sends its bytes to desktop.voices.mirror
 * together with the voice id and the project path. When the answer is ready, a notice names the
 * saved file and the dialog closes. Any other answer is shown as an error, and the same take can
 * be sent again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState } from 'react';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { nameOf } from '../../making/revoice/revoiceVideo.ts';
import { useSamplePlayer } from '../../making/useSamplePlayer.ts';
import { TakeLine } from './TakeLine.tsx';
import { RecordButton, TakeSteps } from './TakeSteps.tsx';
import { useVoiceSample, type VoiceSample } from './useVoiceSample.ts';

interface SpeakDialogProps {
  voice: Voice;
  project: RecentProject;
  onClose: () => void;
}

/** Something is said into the microphone, and a voice says it again, with the same pauses and the same stress. */
export function SpeakDialog({ onClose, project, voice }: SpeakDialogProps) {
  // The recording is held here, above the steps, so that "Again" inside the take can start the
  // same microphone session anew.
  const recording = useVoiceSample();
  return (
    <Dialog
      open
      onOpenChange={(open) => !open && onClose()}
      title={`Speak as ${voice.name}`}
      description={`Say it your way. It is spoken again in this voice and saved to the media of ${project.name}.`}
    >
      <div data-speak-as={recording.phase} className="grid gap-3 pt-4">
        <TakeSteps recording={recording} onClose={onClose}>
          {(sample) => (
            <Take
              key={sample.address}
              {...{ onClose, project, sample, voice }}
              onAgain={() => void recording.start()}
            />
          )}
        </TakeSteps>
      </div>
    </Dialog>
  );
}

/**
 * Keyed by the address of the sample, so a new recording mounts a new Take and no error or busy
 * state carries over from the last one.
 */
function Take({
  onAgain,
  onClose,
  project,
  sample,
  voice,
}: SpeakDialogProps & { sample: VoiceSample; onAgain: () => void }) {
  // One object for all three: each update replaces the whole, so starting again also clears the
  // old error and the request for a key.
  const [state, setState] = useState<{ busy: boolean; error?: string; needsKey?: boolean }>({ busy: false });
  const player = useSamplePlayer();
  // A playback failure outranks an error from speaking in the alert below, and it disables "Speak
  // it" unless a request is already running.
  const { failed } = player;

  async function speak() {
    if (state.busy) return;
    setState({ busy: true });
    try {
      const wish = { projectPath: project.path, voice_id: voice.voice_id, bytes: sample.bytes };
      const answer = await desktop.voices.mirror(wish);
      if (answer.at === 'ready') {
        noticeChannel('media').showNotice(`Saved ${nameOf(answer.value.path)} to your media`, 'info');
        // Busy stays set on this way out, so the button does not come back to life while the
        // dialog closes.
        return onClose();
      }
      // Any need whose name ends in "key" brings up the key button, and an answer without a need
      // counts as false. Once the key is given, the ask calls speak again with the same sample.
      setState({ busy: false, error: answer.message, needsKey: answer.need?.endsWith('key') ?? false });
    } catch (failure) {
      // A call that throws gives no message fit to show, so the details go to the console and the
      // person reads a general sentence.
      console.warn('[voice mirror]', failure);
      setState({ busy: false, error: "Couldn't re-voice this recording. Try again." });
    }
  }
  return (
    <>
      <TakeLine sample={sample} player={player} />
      {(failed ?? state.error) && (
        <p role="alert" className="text-read text-failed">
          {failed ? "This recording can't be played. Record it again." : state.error}
        </p>
      )}
      <div className="mt-1 flex gap-2">
        <RecordButton size="home" disabled={state.busy} onClick={onAgain}>
          Again
        </RecordButton>
        <span className="flex-1" />
        {state.needsKey && (
          <Button
            kind="line"
            size="home"
            // oxlint-disable-next-line unicorn/no-thenable -- the name is the ask's own
            onClick={() => openKeyAsk({ from: 'voices', then: () => void speak() })}
          >
            Add your key
          </Button>
        )}
        <Button
          kind="go"
          size="home"
          busy={state.busy}
          disabled={!state.busy && failed !== undefined}
          onClick={() => void speak()}
        >
          {state.busy ? 'Speaking' : 'Speak it'}
        </Button>
      </div>
    </>
  );
}
