/*
 * Fills the popover with the view that belongs to the status in the stream store: the form while
 * off or failed, a short text while connecting, waiting, live or building, and the clips once
 * ready. The views don't switch to one another themselves; they call the store's actions, and a
 * changed status brings the next view. Signing in to Twitch runs beside this through useTwitch,
 * whose code screen can take the form's place. Posts and the store's last error follow below.
 */
import { PopoverTitle } from '@vantora/kit/popups/PopoverTitle.tsx';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { SmallSpinner } from '@vantora/kit/marks/SmallSpinner.tsx';
import { channelAddress, type StreamClipsStatus } from '@vantora/studio-contracts/streams/streamStatus.ts';
import { useEffect } from 'react';
import { useNow } from '../frame/useNow.ts';
import { countOf } from './countOf.ts';
import { ReadyClips } from './ReadyClips.tsx';
import { readSettings, stopWatching, useStreams } from './streamStore.ts';
import { StreamForm } from './StreamForm.tsx';
import { StreamPosts } from './StreamPosts.tsx';
import { TwitchCode } from './TwitchCode.tsx';
import { useTwitch } from './useTwitch.ts';

/**
 * Narrows the status union to a single state, so Live and Building can take that state's fields as
 * props without checking the state again.
 */
type In<State extends StreamClipsStatus['state']> = Extract<StreamClipsStatus, { state: State }>;

export function StreamClipsPanel() {
  const status = useStreams((streams) => streams.status);
  const error = useStreams((streams) => streams.error);
  // Called here and not in the form, so that the code screen and the form, which replace one
  // another, work on the same sign-in.
  const twitch = useTwitch();
  // Runs when the panel mounts. The void drops the promise, because an effect may return nothing
  // but a cleanup function.
  useEffect(() => void readSettings(), []);
  const isForm = status.state === 'off' || status.state === 'failed';
  // The code screen only ever replaces the form. Once the status moves on to connecting, a code
  // still open no longer covers the stream's view.
  const asksCode = isForm && twitch.view?.state === 'code';
  const isWide = (isForm && !asksCode) || status.state === 'ready';
  return (
    <div
      className={`max-h-(--available-height) max-w-[calc(100vw-16px)] overflow-y-auto px-3.5 py-3 text-tool ${isWide ? 'w-[428px]' : 'w-[372px]'}`}
    >
      {asksCode ? <TwitchCode twitch={twitch} /> : <View status={status} twitch={twitch} />}
      {/* Those of the last stream still go out while the next one is waited for. */}
      {status.state !== 'ready' && <StreamPosts {...status} />}
      {error && (
        <p role="alert" className="mt-3 text-failed">
          {error}
        </p>
      )}
    </div>
  );
}

function View({ status, twitch }: { status: StreamClipsStatus; twitch: ReturnType<typeof useTwitch> }) {
  switch (status.state) {
    case 'connecting':
      return (
        <>
          <PopoverTitle large mark={<SmallSpinner />}>
            Connecting to OBS
          </PopoverTitle>
          <Stop label="Cancel" />
        </>
      );
    case 'waiting':
      return <Waiting channel={status.channel} />;
    case 'live':
      return <Live {...status} />;
    case 'building':
      return <Building {...status} />;
    case 'ready':
      // Here the posts go in as children, which places them above the button for the next stream.
      // The panel leaves them out below the view in this state, or they would appear twice.
      return (
        <ReadyClips {...status}>
          <StreamPosts {...status} />
        </ReadyClips>
      );
    case 'off':
    case 'failed':
      // A failure leads back to the form with its message, so the details can be changed and sent
      // again from the same place.
      return <StreamForm failure={status.state === 'failed' ? status.message : null} twitch={twitch} />;
  }
}

function Stop({ label = 'Stop watching' }) {
  return (
    <Button kind="line" className="mt-3 -ml-0.5" onClick={() => void stopWatching()}>
      {label}
    </Button>
  );
}

function Waiting({ channel }: { channel: string | null }) {
  // Taken from the form's draft, not from the status: it decides whether the text asks for the
  // stream alone or for the recording as well.
  const startsRecording = useStreams((streams) => streams.draft.autoRecord);
  return (
    <>
      <PopoverTitle large>
        {channel === null ? 'Watching OBS for a recording' : 'Watching for your stream'}
      </PopoverTitle>
      {channel !== null && (
        <p className="mb-2 text-read text-ink-2">
          <span className="sr-only">Watching for your stream on </span>
          {channelAddress(channel)}
        </p>
      )}
      <p className="text-read text-ink-3">
        {startsRecording
          ? 'Press Start Streaming in OBS. Desktop starts the recording and Replay Buffer for you.'
          : 'Start Streaming and Start Recording in OBS.'}
      </p>
      <Stop />
    </>
  );
}

/**
 * A since that is undefined is read as no recording yet, so the line asks for one where the
 * running time would stand.
 */
function Live({ built, chat, moments, replay, since }: In<'live'>) {
  return (
    <>
      <PopoverTitle large mark={<LiveDiamond />}>{`${countOf(moments, 'moment')} · ${built} ready`}</PopoverTitle>
      <p className="text-read text-ink-2">
        {since === undefined ? 'Start Recording in OBS, or there is nothing to cut from.' : <LiveFor since={since} />}
      </p>
      {chat === 'lost' && (
        <p className="mt-1 flex items-center gap-2 text-waiting">
          <Icon name="chat" size={14} />
          Chat disconnected: using audio
        </p>
      )}
      {!replay && (
        <p className="mt-1 text-ink-3">
          OBS’s replay buffer is off, so all clips come after the stream. Turn it on in OBS under Settings, Output.
        </p>
      )}
      <Stop />
    </>
  );
}

function LiveFor({ since }: { since: number }) {
  // Floored, and held at 0 should since lie slightly ahead of this clock. 95 minutes read "1 h
  // 35", 40 read "40 min", and below one minute the text says just that you are live.
  const minutes = Math.max(0, Math.floor((useNow() - since) / 60_000));
  const hours = Math.floor(minutes / 60);
  const time = hours > 0 ? `${hours} h ${minutes % 60}` : `${minutes} min`;
  return `${minutes > 0 ? `Live for ${time}` : 'You’re live'}. The rest follows when you stop.`;
}

function Building({ done, of }: In<'building'>) {
  // Counts as the button's label does, so change both together. With 2 done of 4 the title says
  // clip 3 of 4 while the bar stands at one half, since the bar measures only finished clips.
  const title = of === 0 ? 'Building clips…' : `Building clip ${Math.min(done + 1, of)} of ${of}`;
  return (
    <>
      <PopoverTitle large>{title}</PopoverTitle>
      <p className="mb-3 text-read text-ink-2">Finished clips are kept.</p>
      <ProgressBar label={title} fraction={of === 0 ? 0 : done / of} />
      <Stop label="Stop" />
    </>
  );
}
