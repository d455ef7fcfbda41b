import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useEffect } from 'react';
import { nameOf, revoiceKey, revoiceVideo, useRevoice } from './revoiceVideo.ts';
import { SpeakerList } from './SpeakerList.tsx';
import { VoiceChoice } from './VoiceChoice.tsx';

const close = () => useRevoice.setState({ ask: null });

/** Who in a video gets another voice, and whose. */
export function RevoiceDialog() {
  const ask = useRevoice((state) => state.ask);
  useEffect(() => close, []);
  if (!ask) return null;
  const { project, recording, speakers } = ask;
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
      {asksWho ? (
        <SpeakerList
          key={revoiceKey(project, recording)}
          ask={ask}
          onPick={(picked) => useRevoice.setState({ ask: { ...ask, speakers: picked } })}
        />
      ) : (
        <VoiceChoice
          onPick={(voice) => {
            close();
            void revoiceVideo(ask, voice);
          }}
        />
      )}
    </Dialog>
  );
}
