/*
 * Lists the posts with their counts in a table that can be sorted by its heads. A click on a head
 * goes to the performance store, the new sort comes back from there, and sortPosts orders the
 * rows. A click on a row selects its video in the same store. Row joins a counted post with its
 * calendar job for the picture, and ViewsLine draws the growth of its views.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { CountedPost, CountedPosts } from '@vantora/studio-contracts/publish/insights.ts';
import { useMemo, useState } from 'react';
import { postOf } from '../calendar/posts.ts';
import { PostPicture } from '../calendar/PostPicture.tsx';
import { useCalendar } from '../calendar/calendarStore.ts';
import { platformWords } from '../platforms.data.ts';
import { agoWords, dateText, numberText, watchTime } from './numbers.ts';
import { RECONNECT, selectVideo, sortPerformance, usePerformance } from './performanceStore.ts';
import { sortPosts, type SortKey } from './sortPosts.ts';

/**
 * Heads and cells are both made from this list, so they stay lined up. Its length also sets how
 * far the message of an uncounted row spans.
 */
const columns: [key: SortKey, label: string, value: (post: CountedPost) => string][] = [
  ['views', 'Views', ({ view_count }) => numberText(view_count)],
  ['likes', 'Likes', ({ like_count }) => numberText(like_count)],
  ['comments', 'Comments', ({ comment_count }) => numberText(comment_count)],
  ['watch_time', 'Watched', ({ watch_time_minutes }) => watchTime(watch_time_minutes)],
  ['shares', 'Shares', ({ share_count }) => numberText(share_count)],
];
const directions = { asc: 'least first', desc: 'most first' };
/**
 * Seven days in milliseconds, 604,800,000. A post stops being new when exactly that much time has
 * passed.
 */
const recentMs = 7 * 86_400_000;

/** The films in the order that the person cares about: the heads of the columns sort them. */
export function PostList({ list }: { list: CountedPosts }) {
  const sort = usePerformance((state) => state.sort);
  // Sorting again is needed when the list or the sort changes, not on other renders.
  const posts = useMemo(() => sortPosts(list.posts, sort), [list, sort]);
  // Read once on mount, so the rows measure their ages against the same moment and don't shift
  // between renders.
  const [now] = useState(() => Date.now());
  // The sorted column alone carries aria-sort and the arrow, and its label also says the
  // direction.
  const head = (key: SortKey, label: string, className: string) => (
    <th
      scope="col"
      aria-sort={sort.key === key ? (sort.dir === 'asc' ? 'ascending' : 'descending') : undefined}
      className={className}
    >
      <button
        type="button"
        aria-label={sort.key === key ? `${label}, ${directions[sort.dir]}` : label}
        aria-pressed={sort.key === key}
        className={`inline-flex items-center gap-1 rounded-clip px-1 transition-colors hover:text-ink ${sort.key === key ? 'font-strong text-ink' : ''}`}
        onClick={() => sortPerformance(key)}
      >
        {label}
        {sort.key === key && <Icon name={sort.dir === 'asc' ? 'chevronUp' : 'chevronDown'} size={11} />}
      </button>
    </th>
  );
  // The first head shows the number of videos but sorts by publish date. The empty cell after it
  // stands over the small lines of views, which have no sort of their own.
  return (
    <table className="mt-6 w-full border-separate border-spacing-0 text-tool">
      <thead>
        <tr className="text-ink-2 [&>th]:pb-2 [&>th]:font-normal">
          {head('published', `${list.posts.length} ${list.posts.length === 1 ? 'video' : 'videos'}`, 'text-left')}
          <td />
          {columns.map(([key, label]) => head(key, label, 'w-[88px] text-right'))}
        </tr>
      </thead>
      <tbody>
        {posts.map((post) => (
          <Row key={post.job_id} post={post} now={now} />
        ))}
      </tbody>
      {list.truncated && (
        <caption className="caption-bottom pt-3 text-left text-ink-3">
          These are your last {list.posts.length} videos.
        </caption>
      )}
    </table>
  );
}

function Row({ now, post }: { post: CountedPost; now: number }) {
  // Undefined while the calendar has no jobs, or when this post isn't among them.
  const job = useCalendar(({ jobs }) => jobs?.find(({ job_id }) => job_id === post.job_id));
  // Without a calendar job, one is made up from the counted post. It needs a status and a time,
  // since postOf gives nothing for a job without a usable time; the current moment serves when
  // published_at is missing. If postOf still gives nothing, the row leaves out the picture.
  const shown = postOf(
    job ?? { ...post, status: 'published', calendar_at: post.published_at ?? new Date(now).toISOString() },
  );
  const isRemoved = post.status === 'video_removed';
  const isNew = post.published_at !== undefined && now - Date.parse(post.published_at) < recentMs;
  // Parts that don't apply are false or empty and get filtered out before joining, so no stray
  // dots appear.
  const about = [dateText(post.published_at), isNew && 'new', !isRemoved && agoWords(post.updated_at, now)];
  // The whole row can be clicked, and the button inside makes it reachable by keyboard. The button
  // stops its click from rising to the row, or selectVideo would run twice. A post that isn't 'ok'
  // gets one message across the line's cell and the columns, hence the length plus one.
  return (
    <tr
      data-job-id={post.job_id}
      className="group cursor-default [&>td]:py-1.5 [&>td]:transition-colors [&>td]:group-hover:bg-hover"
      onClick={() => selectVideo(post.job_id)}
    >
      <td className="rounded-l-control pl-1.5">
        <button
          type="button"
          className="flex items-center gap-3 text-left"
          onClick={(event) => (event.stopPropagation(), selectVideo(post.job_id))}
        >
          {shown && <PostPicture post={shown} plain className="aspect-video w-16 flex-none" />}
          <span className="min-w-0">
            <span className="block max-w-[38ch] truncate font-strong" title={post.title}>
              {post.title || 'Untitled video'}
            </span>
            <span className="block truncate text-ink-2">{about.filter(Boolean).join(' · ')}</span>
          </span>
        </button>
      </td>
      {post.status === 'ok' ? (
        <>
          <td className="px-3 text-right">
            <ViewsLine readings={post.readings ?? []} />
          </td>
          {columns.map(([key, , value], at) => (
            <td
              key={key}
              className={`figures text-right ${at === columns.length - 1 ? 'rounded-r-control pr-1.5' : 'pr-1'}`}
            >
              {value(post)}
            </td>
          ))}
        </>
      ) : (
        <td colSpan={columns.length + 1} className="rounded-r-control pr-1.5 text-right text-ink-2">
          {isRemoved
            ? platformWords[post.platform ?? 'youtube'].statsRemoved
            : post.status === RECONNECT
              ? platformWords[post.platform ?? 'youtube'].statsNotConnected
              : 'The first numbers come in a few hours.'}
        </td>
      )}
    </tr>
  );
}

/** How the views have grown. One reading alone is no line. */
function ViewsLine({ readings }: { readings: NonNullable<CountedPost['readings']> }) {
  const points = readings.map(({ at, views }) => [Date.parse(at), views] as const);
  // An empty box of the same size keeps the column's width.
  if (points.length < 2) return <span className="inline-block h-6 w-[72px]" />;
  const [times, views] = [points.map(([time]) => time), points.map(([, count]) => count)];
  // The smallest and largest times and counts set the scale, so the line shows the shape of the
  // growth and not its size.
  const [from, to, least, most] = [Math.min(...times), Math.max(...times), Math.min(...views), Math.max(...views)];
  // Both axes keep a margin: x runs from 2 to 98, y from 92 for the least to 8 for the most. Views
  // of 10, 20 and 40 give y 92, 64 and 8. Equal times or equal counts would divide by zero, so
  // they get a fixed place, with a flat line at half height.
  const line = points.map(([time, count]) => {
    const x = to === from ? 2 : 2 + ((time - from) / (to - from)) * 96;
    const y = most === least ? 50 : 92 - ((count - least) / (most - least)) * 84;
    return `${x.toFixed(2)},${y.toFixed(2)}`;
  });
  // Takes the first and last readings as they come, so the name is right when they are in order of
  // time. The check above ensures that both exist.
  const name = `Views from ${dateText(readings[0]!.at)} to ${dateText(readings.at(-1)!.at)}`;
  return (
    <svg
      role="img"
      aria-label={name}
      viewBox="0 0 100 100"
      preserveAspectRatio="none"
      className="inline-block h-6 w-[72px]"
    >
      <title>{name}</title>
      <polyline
        points={line.join(' ')}
        fill="none"
        stroke="currentColor"
        strokeWidth={1.5}
        strokeLinecap="round"
        strokeLinejoin="round"
        vectorEffect="non-scaling-stroke"
      />
    </svg>
  );
}
