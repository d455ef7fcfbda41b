/*
 * Opens whenever the voice ask store holds an answer function, and settles that ask once the
 * person is done. Going back or closing the dialog answers null, while a finished voice answers
 * with its id and name.
 */
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useVoiceAsk } from '../../making/voiceAsk.ts';
import { VoiceMaker } from './VoiceMaker.tsx';

/** A voice of the person's own, made in the middle of a message. */
export function VoiceDialog() {
  // The function itself is the open state: null means nobody is asking, and VoiceMaker is not
  // mounted then, so no recording outlives the ask.
  const answer = useVoiceAsk((state) => state.answer);
  return (
    <Dialog
      open={answer !== null}
      onOpenChange={(open) => !open && answer?.(null)}
      title="New voice"
      description="It is made after yours, and speaks in your films alone."
    >
      <div className="pt-4">
        {answer && (
          <VoiceMaker
            onBack={() => answer(null)}
            onMade={({ name, voice_id: id }) => answer({ t: 'voice', id, name })}
          />
        )}
      </div>
    </Dialog>
  );
}
