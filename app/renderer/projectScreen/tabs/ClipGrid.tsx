/*
 * Draws the clips of one video tab in a grid and ties them to a single player. Each `GridClip`
 * hands its video element to that player once its metadata is there and takes it back when the
 * element goes; the bar below works on the player, not on single videos. Which clip is heard lives
 * in the project's tabs, so a press there changes the store and comes back through `tab`. Looping
 * is kept here and is passed down to every clip.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { VolumeIcon } from '@vantora/kit/icons/VolumeIcon.tsx';
import { useCallback, useState } from 'react';
import { PreparingSign } from '../../media/PreparingSign.tsx';
import { usePlayableVideo } from '../../media/playableVideo.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useFileAddress } from '../../studio/frameToken.ts';
import { ClipTabControls } from '../../studio/tabs/ClipTabControls.tsx';
import { createClipTabPlayer, type ClipTabPlayer } from '../../studio/tabs/clipTabPlayer.ts';
import { changeTabs } from '../../studio/tabs/stageTabs.ts';
import { useClipDrop } from './useClipDrop.ts';
import { changeVideoTab, MOST_CLIPS, takeClipOut, type TabClip, type VideoTab } from '../../studio/tabs/videoTabs.ts';

/** Up to four video files that play together, with one bar for all. */
export function ClipGrid({ tab }: { tab: VideoTab }) {
  const { path: project } = useFilm();
  // The function itself is handed over, so React calls it for the first render only and this grid
  // keeps one player while it is mounted.
  const [player] = useState(createClipTabPlayer);
  const [loop, setLoop] = useState(true);
  // `over` is for drawing the overlay; the rest are props for the outer box.
  const { over, ...drop } = useClipDrop(tab.id);
  // Takes the path of a clip, or null for silence. Only one path is kept, so hearing one clip
  // mutes the others.
  const hear = (audible: VideoTab['audible']) =>
    changeTabs(project, ({ videos }) => ({ videos: changeVideoTab(videos, tab.id, { audible }) }));
  // From two clips on there are two columns, so three clips take two rows. The overlay lets
  // pointer events through, which keeps it out of the way of the drag below. Silence does not
  // remember who was heard: unmuting from the bar starts with the first clip.
  return (
    <div {...drop} data-clip-grid className="flex size-full flex-col">
      <div
        className={`relative mx-2.5 grid min-h-0 flex-1 auto-rows-fr gap-1 ${tab.clips.length > 1 ? 'grid-cols-2' : ''}`}
      >
        {tab.clips.map((clip) => (
          <GridClip
            key={clip.path}
            {...{ clip, player, loop }}
            isAlone={tab.clips.length === 1}
            isHeard={tab.audible === clip.path}
            onHear={hear}
          />
        ))}
        {over && (
          <div className="pointer-events-none absolute inset-0 grid place-items-center rounded-[2px] ring-2 ring-accent">
            <span className="rounded-pill bg-solid px-3 py-1 text-tool text-on-solid">
              {tab.clips.length >= MOST_CLIPS ? 'Grid is full: opens in a new tab' : 'Add to this grid'}
            </span>
          </div>
        )}
      </div>
      <div className="min-h-[76px] flex-none px-3.5 pt-2.5 pb-2">
        <ClipTabControls player={player} of="Video">
          <IconButton
            label={tab.audible ? 'Mute audio' : 'Unmute audio'}
            on={!tab.audible}
            onClick={() => hear(tab.audible ? null : tab.clips[0]!.path)}
          >
            <VolumeIcon muted={!tab.audible} volume={1} />
          </IconButton>
          <IconButton
            label={loop ? 'Disable loop playback' : 'Enable loop playback'}
            on={loop}
            onClick={() => setLoop(!loop)}
          >
            <Icon name="loop" />
          </IconButton>
        </ClipTabControls>
      </div>
    </div>
  );
}

interface GridClipProps {
  clip: TabClip;
  player: ClipTabPlayer;
  loop: boolean;
  /**
   * A lone clip has no caption, and so no buttons to hear it or take it out; the bar still mutes
   * it.
   */
  isAlone: boolean;
  isHeard: boolean;
  onHear: (path: string) => void;
}

function GridClip({ clip: { path, label }, player, loop, isAlone, isHeard, onHear }: GridClipProps) {
  const { id, path: project } = useFilm();
  const { video, hasFailed, isPreparing } = usePlayableVideo(useFileAddress(id)(path));
  // As a ref this returns its own cleanup, which React runs when the element goes. It must stay
  // the same between renders: a new function would make the video leave on every render, and
  // `join` would not follow, since the metadata loads just once.
  const leaves = useCallback((video: HTMLVideoElement) => () => player.leave(video), [player]);
  // When playing fails, the sentence takes the place of the video element, which thereby leaves
  // the player too.
  return (
    <figure className="relative grid min-h-0 min-w-0 place-items-center">
      {hasFailed ? (
        <p role="alert" className="px-4 text-read text-ink-2">
          {label} could not be played.
        </p>
      ) : (
        <video
          ref={leaves}
          {...video}
          loop={loop}
          playsInline
          muted={!isHeard}
          aria-label={label}
          onLoadedMetadata={({ currentTarget }) => player.join(currentTarget)}
          onClick={player.toggle}
          className="absolute inset-0 size-full object-contain"
        />
      )}
      {isPreparing && <PreparingSign />}
      {!isAlone && (
        <figcaption className="absolute top-1.5 left-1.5 flex max-w-[calc(100%-12px)] items-center rounded-pill bg-scrim-film pr-0.5 pl-2.5 text-micro text-film">
          <span className="mr-1 truncate">{label}</span>
          <IconButton
            size="mini"
            label={`Hear ${label}`}
            on={isHeard}
            onClick={() => onHear(path)}
            className="rounded-full"
          >
            <Icon name={isHeard ? 'volumeOn' : 'volumeMuted'} size={13} />
          </IconButton>
          <IconButton
            size="mini"
            label="Take out of the grid"
            onClick={() => changeTabs(project, ({ videos }) => ({ videos: takeClipOut(videos, path) }))}
            className="rounded-full"
          >
            <Icon name="close" size={11} />
          </IconButton>
        </figcaption>
      )}
    </figure>
  );
}
