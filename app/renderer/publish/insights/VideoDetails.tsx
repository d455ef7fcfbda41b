/*
 * Shows one video in place of the list, with a way back. The heading comes from the post already
 * in the list, while the numbers come from the video loaded into the performance store, so the
 * heading can stand before they arrive. Numbers takes over once a usable video is there, and lays
 * out the daily chart, the retention line, the sources and the average view. Going back, retrying
 * and changing the range all go through the store.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { VideoInsights } from '@vantora/studio-contracts/publish/insights.ts';
import { ConnectCard } from '../account/ConnectCard.tsx';
import { platformWords } from '../platforms.data.ts';
import { DailyChart } from './DailyChart.tsx';
import { LineChart } from './LineChart.tsx';
import { dateText, numberText } from './numbers.ts';
import { readVideo, RECONNECT, selectVideo, setVideoDays, usePerformance } from './performanceStore.ts';

/**
 * A source without an entry here is shown under its raw key.
 */
const sourceNames: Record<string, string> = {
  search: 'Search on YouTube',
  suggested: 'Beside other videos',
  external: 'Other websites',
  browse: 'YouTube’s home page',
  channel: 'Your channel',
  playlist: 'Playlists',
  notifications: 'Notifications',
  shorts: 'Shorts',
};

/** One film's numbers, in the list's place. */
export function VideoDetails({ id }: { id: string }) {
  const { list, video, videoDays, videoFailure } = usePerformance();
  // The id is a job id. The post can be missing, so what follows falls back to a neutral label and
  // to YouTube's words.
  const post = list?.posts.find(({ job_id }) => job_id === id);
  const isRemoved = post?.status === 'video_removed';
  const { openOn } = platformWords[post?.platform ?? 'youtube'];
  // The order of the states matters. A removed video is known from the list, so its message
  // doesn't wait for a load or give way to a failure. A failure comes before the loading text, as
  // there may be no video then either. The reconnect and unavailable states must be ruled out
  // before Numbers draws anything.
  return (
    <section aria-label={post?.title ?? 'Video'} className="mt-8 border-t border-line pt-4 text-tool">
      <header className="flex items-center gap-2">
        <Button icon={<Icon name="chevronLeft" size={14} />} onClick={() => selectVideo(null)}>
          All videos
        </Button>
        <h2 className="cut-wide min-w-0 truncate text-title font-title">{post?.title}</h2>
        <span className="flex-none text-ink-2">{dateText(post?.published_at)}</span>
        {post?.video_url && !isRemoved && (
          <span className="ml-auto">
            <ExternalLinkButton href={post.video_url}>{openOn}</ExternalLinkButton>
          </span>
        )}
      </header>
      {isRemoved ? (
        <p className="mt-4 text-ink-2">{platformWords[post.platform ?? 'youtube'].statsRemoved}</p>
      ) : videoFailure !== null ? (
        <p role="alert" className="mt-4 text-ink-2">
          Couldn’t read this video’s numbers. <Button onClick={() => void readVideo()}>Try again</Button>
        </p>
      ) : !video ? (
        <p className="sr-only">Loading this video's numbers</p>
      ) : video.status === RECONNECT ? (
        <ConnectCard title="Reconnect YouTube">
          The numbers have stopped. Connect your channel again to go on.
        </ConnectCard>
      ) : video.status === 'unavailable' || video.status === 'video_removed' ? (
        <p className="mt-4 text-ink-2">YouTube has no numbers for this video.</p>
      ) : (
        <Numbers video={video} days={videoDays} />
      )}
    </section>
  );
}

/**
 * Retention and sources may be absent and then count as empty, which shows a short note for the
 * first and leaves out the second.
 */
function Numbers({ days, video }: { video: VideoInsights; days: number }) {
  const {
    average_view_duration_seconds: average,
    average_view_percentage: share,
    retention = [],
    sources = [],
  } = video;
  // The busiest source sets the full width: with 300 and 75 views the bars are 100% and 25% wide.
  // The floor of 1 avoids a division by zero when no source has views.
  const most = Math.max(1, ...sources.map(({ views }) => views));
  // A retention point's place and share are fractions, so 0.5 reads as 50%, while the average
  // percentage is shown without scaling. The fixed top of 100 lets the line be read as a share of
  // all viewers, not of its own peak. It takes two points to draw it. Sources are sorted with
  // toSorted, which copies, because the array belongs to the store's video and must not be
  // reordered in place.
  return (
    <>
      <DailyChart days={video.days} range={days} onRange={setVideoDays} name="Daily">
        {video.through !== undefined && <p className="text-ink-3">Counted until {dateText(video.through)}.</p>}
      </DailyChart>
      <div className="mt-8 grid grid-cols-[2fr_1fr_auto] gap-10">
        <section>
          <h3 className="font-strong">How long people watch</h3>
          {retention.length > 1 ? (
            <LineChart
              label="Share of people who still watch"
              top={100}
              points={retention.map((point) => ({
                label: `${Math.round(point.at * 100)}% of the video`,
                value: point.share * 100,
                readout: `${Math.round(point.share * 100)}%`,
                tick: point.at === 0 ? 'Beginning' : point.at === 1 ? 'End' : undefined,
              }))}
            />
          ) : (
            <p className="mt-2 text-ink-2">Too few people have watched yet.</p>
          )}
        </section>
        {sources.length > 0 && (
          <section>
            <h3 className="font-strong">Where they come from</h3>
            <ul className="mt-2 flex flex-col gap-2.5">
              {sources
                .toSorted((a, b) => b.views - a.views)
                .map(({ source, views }) => (
                  <li key={source}>
                    <span className="flex justify-between">
                      {sourceNames[source] ?? source}
                      <span className="figures">{numberText(views)}</span>
                    </span>
                    <i
                      className="mt-1 block h-[3px] rounded-[2px] bg-ink"
                      style={{ width: `${(views / most) * 100}%` }}
                    />
                  </li>
                ))}
            </ul>
          </section>
        )}
        {average !== undefined && (
          <section>
            <h3 className="font-strong">Average view</h3>
            <b className="cut-wide figures mt-1 block text-[24px]">{filmTime(average, 0)}</b>
            {share !== undefined && <span className="text-ink-2">{Math.round(share)}% of the video</span>}
          </section>
        )}
      </div>
    </>
  );
}
