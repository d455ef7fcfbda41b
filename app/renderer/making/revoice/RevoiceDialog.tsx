/*
 * Leads from a video to the voice it gets, driven by the `ask` in the shared store. Setting an ask
 * opens the dialog and null closes it. An ask for a single speaker passes through the speaker list
 * first, whose choice is written back into the ask and so brings up the voices. Picking a voice
 * closes the dialog and starts the work.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useEffect } from 'react';
import { nameOf, revoiceKey, revoiceVideo, type RevoiceAsk, useRevoice } from './revoiceVideo.ts';
import { SpeakerList } from './SpeakerList.tsx';
import { useSpeakers } from './useSpeakers.ts';
import { VoiceChoice } from './VoiceChoice.tsx';

const close = () => useRevoice.setState({ ask: null });

/** Who in a video gets another voice, and whose. */
export function RevoiceDialog() {
  const ask = useRevoice((state) => state.ask);
  // Returns `close` as the cleanup, so an ask doesn't outlive the dialog's host and open again
  // with the next one.
  useEffect(() => close, []);
  if (!ask) return null;
  const { project, recording, speakers } = ask;
  // `speakers` has three meanings: undefined is the whole video, null means still to be picked,
  // and an object is who was picked.
  const asksWho = speakers === null;
  const name = nameOf(recording);
  return (
    <Dialog
      open
      onOpenChange={(open) => !open && close()}
      className="relative flex max-h-[min(640px,calc(100vh-48px))] w-[460px] flex-col"
      title={
        <span className="block pr-8 wrap-anywhere">
          {asksWho ? `Who should be re-voiced in ${name}?` : `Whose voice for ${speakers?.name ?? name}?`}
        </span>
      }
    >
      <IconButton
        label={asksWho ? 'Close speakers' : 'Close voices'}
        onClick={close}
        className="absolute top-4 right-4"
      >
        <Icon name="close" />
      </IconButton>
      <Steps key={revoiceKey(project, recording)} ask={ask} />
    </Dialog>
  );
}

/**
 * The order of the checks matters. A refusal ends every path, but a whole video or picked speakers
 * go on to the voices without waiting for the listening or minding its failure.
 */
function Steps({ ask }: { ask: RevoiceAsk }) {
  const { address, project, recording, speakers } = ask;
  const { again, heard } = useSpeakers(project, recording);
  if (heard && 'refused' in heard)
    return (
      <p role="alert" className="mt-3 text-ink-2">
        {heard.refused}
      </p>
    );
  if (speakers !== null)
    return (
      <VoiceChoice
        onPick={(voice) => {
          // The work runs on from the `ask` of this render, so emptying the store first takes
          // nothing from it.
          close();
          void revoiceVideo(ask, voice);
        }}
      />
    );
  if (!heard)
    return (
      <p role="status" className="mt-3 text-ink-2">
        Listening for who speaks…
      </p>
    );
  if ('failure' in heard)
    return (
      <div className="mt-3 flex items-center gap-3">
        <p role="alert" className="flex-1 text-failed">
          {heard.failure}
        </p>
        <Button kind="line" onClick={again}>
          Try again
        </Button>
      </div>
    );
  return (
    <SpeakerList
      address={address}
      speakers={heard.speakers}
      onPick={(picked) => useRevoice.setState({ ask: { ...ask, speakers: picked } })}
    />
  );
}
