/*
 * Shows one video or audio file on a stage, with its sound wave as the seek bar and its spoken
 * words beside it. One player object links the parts: the media element joins it once its metadata
 * is known, the controls drive it, and the word list seeks through it and reads its time. A video
 * that fails, or that turns out to have no picture, gives its place to a file card. The word panel
 * appears when there are words, or for a video whose transcript row exists and is not silent.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { VolumeIcon } from '@vantora/kit/icons/VolumeIcon.tsx';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { useRef, useState, type ReactNode, type SyntheticEvent } from 'react';
import { usePlayableVideo } from '../../media/playableVideo.ts';
import { PreparingSign } from '../../media/PreparingSign.tsx';
import { SoundWave } from '../../media/SoundWave.tsx';
import { useFullscreen } from '../../player/controls/useFullscreen.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { ClipTabControls } from '../../studio/tabs/ClipTabControls.tsx';
import { createClipTabPlayer } from '../../studio/tabs/clipTabPlayer.ts';
import { FileCard } from './FileCard.tsx';
import { Room } from './Room.tsx';
import { TakeWords } from './TakeWords.tsx';
import { useTakeWords } from './useTakeWords.ts';
import type { ViewedFile } from './viewedFile.ts';

interface TakeViewProps extends ViewedFile {
  kind: 'video' | 'audio';
  action: ReactNode;
}

/** A recording with its sound as the bar, and what is said in it as its map. */
export function TakeView({ action, address, file, kind, name, path }: TakeViewProps) {
  const { id, path: project } = useFilm();
  // The factory is handed over uncalled, so React runs it on the first render alone and the same
  // player serves the element, the controls and the words until the view goes.
  const [player] = useState(createClipTabPlayer);
  // A video starts muted and a sound file audible; after that only the button changes it.
  const [muted, setMuted] = useState(kind === 'video');
  // Stays 'loading' until the metadata arrives, so the file card does not flash up before it is
  // known whether there is a picture.
  const [picture, setPicture] = useState<'loading' | 'there' | 'none'>('loading');
  const calm = useReducedMotion();
  // Holds the stage and its controls but not the word panel, so full screen keeps the controls
  // within reach and leaves the words out.
  const room = useRef<HTMLDivElement>(null);
  const [full, toggleFull] = useFullscreen(room);
  // A sound file passes undefined here and plays straight from its address in the audio element
  // below.
  const { video, hasFailed, isPreparing } = usePlayableVideo(kind === 'video' ? address : undefined);
  const said = useTakeWords(project, path);

  // Runs whenever an element has loaded its metadata. The pause must come after the join, so that
  // with reduced motion nothing the join may have set going plays on.
  function begin({ currentTarget: medium }: SyntheticEvent<HTMLMediaElement>) {
    player.join(medium);
    if (calm) medium.pause();
  }
  // Switches the layout: sound gets a tall wave and a key hint, video a low wave and a full screen
  // button. In both the wave is drawn twice, the upper copy cut off at `--at`; at 30% its right
  // inset is 70%, so only the part already played takes the stronger colour.
  const isSound = kind === 'audio';
  return (
    <>
      <Room>
        <div ref={room} data-large={isSound || undefined} className="flex min-h-0 flex-1 flex-col bg-stage">
          {isSound && <audio src={address} muted={muted} onLoadedMetadata={begin} />}
          <div className="relative m-3 mb-0 min-h-0 flex-1">
            {!isSound && !hasFailed && (
              <video
                {...video}
                muted={muted}
                playsInline
                aria-label={name}
                onClick={player.toggle}
                onLoadedMetadata={(event) => {
                  // A width of 0 means the file has no picture to show. The card then covers the
                  // stage, but the element stays mounted and the controls remain, so its sound can
                  // still be heard.
                  setPicture(event.currentTarget.videoWidth > 0 ? 'there' : 'none');
                  begin(event);
                }}
                className="absolute inset-0 size-full object-contain"
              />
            )}
            {isPreparing && <PreparingSign />}
            {!isSound && (hasFailed || picture === 'none') && (
              <div className="absolute inset-0 flex">
                <FileCard path={path} />
              </div>
            )}
          </div>
          {!hasFailed && (
            <div
              data-viewer-controls={isSound ? undefined : ''}
              data-viewer-audio={isSound ? '' : undefined}
              className="flex-none px-3.5 pt-3 pb-1.5"
            >
              <ClipTabControls
                player={player}
                of={isSound ? 'Sound' : 'Video'}
                wave={
                  <span className={`relative block ${isSound ? 'mb-[12vh] mx-14 h-[26vh]' : 'h-8'}`}>
                    <i className="absolute inset-x-0 top-1/2 h-px bg-line-strong" />
                    <span className="absolute inset-0 text-ink-3">
                      <SoundWave projectId={id} path={path} />
                    </span>
                    <span
                      className={`absolute inset-0 ${isSound ? 'text-clip-sound-edge' : 'text-ink'}`}
                      style={{ clipPath: 'inset(0 calc(100% - var(--at)) 0 0)' }}
                    >
                      <SoundWave projectId={id} path={path} />
                    </span>
                    <i className="absolute inset-y-0 left-(--at) -ml-px w-0.5 bg-accent" />
                    <i className="absolute -top-1.5 left-(--at) -ml-[4.5px] size-[9px] rotate-45 rounded-[1.5px] bg-accent" />
                  </span>
                }
              >
                {isSound && <p className="self-center truncate pr-2 text-ink-3">Space plays · ← → on the wave seeks</p>}
                <IconButton label={muted ? 'Unmute audio' : 'Mute audio'} on={muted} onClick={() => setMuted(!muted)}>
                  <VolumeIcon muted={muted} volume={1} />
                </IconButton>
                {!isSound && (
                  <IconButton label={full ? 'Exit full screen' : 'Full screen'} on={full} onClick={toggleFull}>
                    <Icon name={full ? 'fullscreenExit' : 'fullscreen'} />
                  </IconButton>
                )}
              </ClipTabControls>
            </div>
          )}
        </div>
      </Room>
      {said && (said.words.length > 0 || (!isSound && said.row && !said.row.silent)) && (
        <TakeWords project={project} {...said} player={player} description={file.description} action={action} />
      )}
    </>
  );
}
