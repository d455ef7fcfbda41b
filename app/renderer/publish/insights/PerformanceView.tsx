/*
 * Loads the person's numbers when it opens and decides which of several states to show. The checks
 * run from the broadest obstacle to the narrowest: not available, failed, still loading, nothing
 * posted, and at last the daily chart above the list or one video. The data lives in the
 * performance store and the connection in the publish store; this view reads both and asks for
 * loads.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { useEffect } from 'react';
import { track } from '../../frame/reports.ts';
import { ConnectCard, ConnectControl } from '../account/ConnectCard.tsx';
import { usePublish } from '../publishStates.ts';
import { ACCOUNT } from '../publishStore.ts';
import { DailyChart } from './DailyChart.tsx';
import { connectedAgain, loadPerformance, RECONNECT, setOverviewDays, usePerformance } from './performanceStore.ts';
import { PostList } from './PostList.tsx';
import { VideoDetails } from './VideoDetails.tsx';

/** How the person's films do on YouTube. */
export function PerformanceView() {
  const { available, failure, isBusy, list, overview, overviewDays, selected } = usePerformance();
  // Comparing with true makes an account whose status hasn't arrived count as not connected.
  const isConnected = usePublish((all) => all[ACCOUNT]?.status?.connection.connected === true);
  // Opening is reported once the load has settled, and the empty dependency list keeps later
  // renders from loading or reporting again.
  useEffect(() => {
    void loadPerformance().then(() => track('publish_performance_opened'));
  }, []);
  // A connection that has run out may still count as one: then only the end of a new sign-in tells.
  const isConnecting = usePublish((all) => all[ACCOUNT]?.connect === 'connecting');
  // On a renewed sign-in isConnected may stay true throughout, so isConnecting going from true to
  // false is what runs this again. It also runs on mount when the account is connected already.
  useEffect(() => {
    if (isConnected && !isConnecting) connectedAgain();
  }, [isConnected, isConnecting]);
  if (!available)
    return (
      <EmptyPlace title="No numbers for this account yet" className="mt-8">
        YouTube’s numbers aren’t available here. The calendar shows what went out.
      </EmptyPlace>
    );
  // Has to come before the general failure check, which would catch this value too and offer a
  // retry instead of a new connection.
  if (failure === RECONNECT)
    return (
      <ConnectCard title="Reconnect YouTube">
        The numbers have stopped. Connect your channel again to go on.
      </ConnectCard>
    );
  if (failure !== null)
    return (
      <EmptyPlace
        title="Couldn’t load your numbers"
        className="mt-8"
        actions={
          <Button kind="line" onClick={() => void loadPerformance()}>
            Try again
          </Button>
        }
      >
        Your posts are safe. Try again in a moment.
      </EmptyPlace>
    );
  // Reached when there is neither a list nor a failure, so the text is there for screen readers
  // alone.
  if (!list) return <p className="sr-only">Loading your videos</p>;
  if (list.posts.length === 0)
    return (
      <EmptyPlace zibbo title="Nothing posted yet" className="mx-auto mt-10 max-w-[340px] px-6 py-7">
        Finished films go out from Publish in their project.
      </EmptyPlace>
    );
  const count = list.posts.length;
  // The daily numbers can fail while the list is fine, so their state is judged separately and the
  // list stays in place below. A pending overview still draws its chart, with a note. The key on
  // VideoDetails gives another video a fresh component.
  return (
    <>
      {overview?.status === RECONNECT ? (
        <div className="mt-6 flex flex-wrap items-center gap-3 text-ink-2">
          The daily numbers have stopped. Connect YouTube again to go on.
          <ConnectControl small />
        </div>
      ) : overview && overview.status !== 'unavailable' ? (
        <DailyChart
          days={overview.days}
          range={overviewDays}
          onRange={setOverviewDays}
          isBusy={isBusy}
          name="Across your videos, daily"
          about={`across ${count} ${count === 1 ? 'video' : 'videos'}`}
        >
          {overview.status === 'pending' && (
            <p className="text-tool text-ink-3">YouTube is still processing the last few days.</p>
          )}
        </DailyChart>
      ) : (
        !isBusy && <p className="mt-6 text-ink-2">The daily numbers aren’t here right now.</p>
      )}
      {selected === null ? <PostList list={list} /> : <VideoDetails key={selected} id={selected} />}
    </>
  );
}
