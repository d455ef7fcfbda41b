/*
 * Draws the top bar button for stream clips, if its flag is on, and opens the panel in a popover.
 * Icon and label are worked out from the status in the stream store, so the button follows a
 * stream while the panel is closed. A failed status also colors it.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { ProgressRing } from '@vantora/kit/marks/ProgressRing.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { StreamClipsStatus } from '@vantora/studio-contracts/streams/streamStatus.ts';
import type { ReactNode } from 'react';
import { useFlag } from '../frame/flags.ts';
import { later } from '../frame/screens/later.tsx';
import { TopBarButton } from '../frame/TopBarButton.tsx';
import { countOf } from './countOf.ts';
import { useStreams } from './streamStore.ts';

/**
 * The dynamic import lets the bundler put the panel into a chunk of its own, apart from the
 * button.
 */
const Panel = later(async () => (await import('./StreamClipsPanel.tsx')).StreamClipsPanel);

/** Nothing to look at while one streams: the button says how far it is. */
export function StreamClipsButton() {
  const isOn = useFlag('desktop-stream-clips');
  const status = useStreams((streams) => streams.status);
  // Has to stay below the hooks, since React needs them called in the same order on each render,
  // whether the flag is on or off.
  if (!isOn) return null;
  const { icon, label } = faceOf(status);
  const isBad = status.state === 'failed';
  return (
    <Popover
      aria-label="Stream clips"
      align="end"
      className="p-0!"
      trigger={<TopBarButton icon={icon} label={label} className={isBad ? 'text-failed' : undefined} />}
    >
      <Panel />
    </Popover>
  );
}

/**
 * There is no default case, so under strict type checks a state added to StreamClipsStatus fails
 * to compile until it gets a face here.
 */
function faceOf(status: StreamClipsStatus): { icon: ReactNode; label: string } {
  switch (status.state) {
    case 'connecting':
      return { icon: <Spinner />, label: 'Connecting' };
    case 'waiting':
      return { icon: <Icon name="eye" size={15} />, label: 'Watching' };
    case 'live':
      return { icon: <LiveDiamond />, label: countOf(status.moments, 'moment') };
    case 'building': {
      const { done, of } = status;
      // The clip in work is the one after those done: 2 done of 5 reads "Building 3 of 5". At 5 of
      // 5 the minimum keeps it from reading 6. A total of 0 gets plain words and an empty ring, as
      // 0 / 0 would be NaN.
      const label = of === 0 ? 'Building clips' : `Building ${Math.min(done + 1, of)} of ${of}`;
      return { icon: <ProgressRing fraction={of === 0 ? 0 : done / of} />, label };
    }
    case 'ready':
      return { icon: <Icon name="scissors" size={15} />, label: countOf(status.clips.length, 'clip') };
    case 'failed':
      return { icon: <Icon name="warn" size={15} />, label: 'No stream clips' };
    case 'off':
      return { icon: <Icon name="scissors" size={15} />, label: 'Stream clips' };
  }
}
