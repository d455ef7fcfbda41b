/*
 * Draws one month of posts as a grid of days, with a count, a list of posts that didn't go out,
 * and a popover for details. The calendar store owns the month, its jobs and the notices; the view
 * turns jobs into posts, tags them with their day in the person's zone, and lets the cells pick
 * out their own. Clicks set what is picked or ask the store for another month, and the store's
 * answer redraws the grid. A failed read, a missing connection or an empty month puts a notice
 * above it.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { publishFailureView } from '@vantora/studio-contracts/publish/publishFailureView.ts';
import type { PublishFailure } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { useEffect, useMemo, useState } from 'react';
import { ConnectCard } from '../account/ConnectCard.tsx';
import { usePublish } from '../publishStates.ts';
import { ACCOUNT } from '../publishStore.ts';
import { here, readMonth, readNotices, showMonth, useCalendar } from './calendarStore.ts';
import { dayKey, dayWords, monthGrid, monthOf } from './month.ts';
import { PostCard } from './PostCard.tsx';
import { PostDetails } from './PostDetails.tsx';
import { PostRow } from './PostRow.tsx';
import { postsOf, type PublishPost } from './posts.ts';

/**
 * Sunday comes first to match the weeks of monthGrid. Changing one alone would put dates under the
 * wrong names.
 */
const weekdays = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];

/** What is picked, and where its details open. */
interface Picked {
  /**
   * Picking a post from a day's list keeps the day's button as the anchor, since the rows of that
   * list go away once the details replace them.
   */
  anchor: Element;
  /**
   * Either this or the day is set, and the popover looks at the post first.
   */
  post?: PublishPost;
  day?: { key: string; posts: PublishPost[] };
}

/** A month as a wall of films. */
export function CalendarView() {
  const { failure, jobs, month, notices } = useCalendar();
  const status = usePublish((all) => all[ACCOUNT]?.status);
  const [picked, setPicked] = useState<Picked | null>(null);
  const zone = here();
  useEffect(() => {
    // Quiet, because the store outlives this view: a month read on an earlier visit stays up until
    // the new answer comes, and also when that read fails.
    void readMonth(true);
    void readNotices();
  }, []);
  // Null jobs, while reading or after a failure, give an empty list too, so an empty month has to
  // be judged together with jobs.
  const posts = useMemo(() => postsOf(jobs ?? []), [jobs]);
  // The day is worked out once per list and zone, because dayKey builds a date formatter on each
  // call, while the cells below go through the whole list again and again.
  const dated = useMemo(() => posts.map((post) => ({ day: dayKey(post.at, zone), post })), [posts, zone]);
  // Dismissed posts drop out here, so the count on the button and the list behind it agree.
  const failed = useMemo(() => postsOf(notices).filter(({ acknowledged }) => !acknowledged), [notices]);
  // The length is a multiple of 7, which the row count relies on. August 2026 starts on a
  // Saturday, so 6 leading days and 31 of its own round up to 42 cells, or 6 rows.
  const cells = monthGrid(month);
  const [today] = useState(() => dayKey(Date.now(), zone));
  // The middle of the month, written and read in UTC, can't slip into a neighbouring one: year
  // 2026 with month 7 gives August 2026.
  const name = new Date(Date.UTC(month.year, month.month, 15)).toLocaleDateString('en', {
    ...{ timeZone: 'UTC', month: 'long', year: 'numeric' },
  });
  // Only an explicit false counts as disconnected. Without that, the connect card would flash up
  // while the status is still unknown.
  const isConnected = status?.connection.connected !== false;
  const go = (by: number | 'today') => {
    // The pick is let go before the month changes, because its anchor may be an element of the
    // grid that is about to be replaced.
    setPicked(null);
    showMonth(by);
  };
  const pick = (next: Picked) => {
    // Picking the same thing twice closes the popover. Ids and keys are compared, not objects,
    // since a new read may bring new ones. A post doesn't match an open day, nor a day an open
    // post, because the other side is then undefined.
    const isSame = picked && (next.post ? picked.post?.id === next.post.id : picked.day?.key === next.day?.key);
    setPicked(isSame ? null : next);
  };
  return (
    <>
      <div className="mt-6 flex flex-none items-center gap-1 text-tool">
        <h2 aria-live="polite" className="cut-wide mr-2 text-[15px] font-title">
          {name}
        </h2>
        <IconButton label="Previous month" onClick={() => go(-1)}>
          <Icon name="chevronLeft" size={15} />
        </IconButton>
        <IconButton label="Next month" onClick={() => go(1)}>
          <Icon name="chevronRight" size={15} />
        </IconButton>
        <Button onClick={() => go('today')}>Today</Button>
        <span className="ml-auto flex items-center gap-3 text-ink-2">
          {status?.features?.actions && failed.length > 0 && (
            <Popover
              align="end"
              className="w-[300px] p-1.5"
              aria-label="Posts that didn’t go out"
              trigger={
                <Button className="text-failed" icon={<Icon name="warn" size={14} />}>
                  {failed.length === 1 ? '1 didn’t go out' : `${failed.length} didn’t go out`}
                </Button>
              }
            >
              {failed.map((post) => (
                <PostRow key={post.id} post={post} onPick={(anchor) => pick({ anchor, post })} />
              ))}
            </Popover>
          )}
          {jobs && countWords(posts)}
        </span>
      </div>
      <Notice failure={failure} isConnected={isConnected} isEmpty={jobs !== null && posts.length === 0} month={month} />
      <div
        role="grid"
        aria-label={name}
        aria-busy={!jobs && !failure}
        className="mt-3 grid min-h-[440px] flex-1 grid-cols-7 gap-x-2.5"
        style={{ gridTemplateRows: `auto repeat(${cells.length / 7}, minmax(0, 1fr))` }}
      >
        <div role="row" className="contents">
          {weekdays.map((day) => (
            <span role="columnheader" key={day} className="pb-1.5 text-tool text-ink-2">
              {day}
            </span>
          ))}
        </div>
        {Array.from({ length: cells.length / 7 }, (_, week) => (
          <div role="row" key={week} className="contents">
            {cells.slice(week * 7, week * 7 + 7).map(({ day, inMonth, key }) => {
              // Days of the neighbouring months keep their number but show no posts. With three
              // posts on a day, the first gets the card and the button says +2 more, yet opens all
              // three.
              const there = inMonth ? dated.filter((one) => one.day === key).map(({ post }) => post) : [];
              return (
                <div
                  role="gridcell"
                  key={key}
                  data-day={key}
                  aria-current={key === today ? 'date' : undefined}
                  aria-label={dayWords(key)}
                  className="flex min-h-0 flex-col border-t border-line pt-1.5 pb-2"
                >
                  <span className="flex h-[18px] flex-none items-center justify-between text-tool">
                    <span
                      className={
                        key === today
                          ? 'figures -ml-1 rounded-clip bg-solid px-1 text-on-solid'
                          : `figures ${inMonth ? '' : 'text-ink-3'}`
                      }
                    >
                      {day}
                    </span>
                    {there.length > 1 && (
                      <button
                        type="button"
                        className="rounded-clip px-0.5 text-micro text-ink-2 hover:text-ink"
                        onClick={({ currentTarget }) => pick({ anchor: currentTarget, day: { key, posts: there } })}
                      >
                        +{there.length - 1} more
                      </button>
                    )}
                  </span>
                  {there[0] && (
                    <PostCard
                      post={there[0]}
                      isPicked={picked?.post?.id === there[0].id}
                      onPick={(anchor) => pick({ anchor, post: there[0]! })}
                    />
                  )}
                </div>
              );
            })}
          </div>
        ))}
      </div>
      <Popover
        open={picked !== null}
        onOpenChange={(isOpen) => isOpen || setPicked(null)}
        anchor={picked?.anchor}
        align="start"
        className="w-[300px]"
        aria-label={picked?.post?.title ?? (picked?.day && `Posts on ${dayWords(picked.day.key)}`)}
      >
        {picked?.post ? (
          <PostDetails key={picked.post.id} post={picked.post} onClose={() => setPicked(null)} />
        ) : (
          picked?.day && (
            <>
              <b className="font-strong">{dayWords(picked.day.key)}</b>
              {picked.day.posts.map((post) => (
                <PostRow key={post.id} post={post} onPick={() => setPicked({ anchor: picked.anchor, post })} />
              ))}
            </>
          )
        )}
      </Popover>
    </>
  );
}

/**
 * Held and failed posts count in neither part. Three published, one scheduled and one in progress
 * read as "3 posted, 2 to come", and a part at zero is left out together with its comma.
 */
function countWords(posts: readonly PublishPost[]): string {
  const count = (kind: PublishPost['kind']) => posts.filter((post) => post.kind === kind).length;
  const [out, coming] = [count('published'), count('scheduled') + count('progress')];
  return [out > 0 && `${out} posted`, coming > 0 && `${coming} to come`].filter(Boolean).join(', ');
}

interface NoticeProps {
  failure: PublishFailure | null;
  isConnected: boolean;
  /**
   * True only once jobs have arrived, so a month that is still loading isn't called empty.
   */
  isEmpty: boolean;
  month: { year: number; month: number };
}

/** One thing at a time stands over the month. */
function Notice({ failure, isConnected, isEmpty, month }: NoticeProps) {
  const [now] = useState(() => monthOf(Date.now(), here()));
  // A failure wins over a missing connection and over an empty month. Trying again doesn't clear
  // it first: the notice stays until jobs arrive or another failure takes its place.
  if (failure) {
    const [title, text] = failureWords(failure);
    return (
      <EmptyPlace
        title={title}
        className="mt-4"
        actions={
          <Button kind="line" onClick={() => void readMonth()}>
            Try again
          </Button>
        }
      >
        {text}
      </EmptyPlace>
    );
  }
  // This replaces only the notice. The grid below still shows the posts that were read.
  if (!isConnected) return <ConnectCard />;
  if (!isEmpty) return null;
  // Both parts have to match, or the same month of another year would pass for this one.
  const isNow = now.year === month.year && now.month === month.month;
  return (
    <p className="mt-4 text-tool text-ink-2">
      {isNow
        ? 'Nothing posted this month yet. Finished films go out from Publish in their project.'
        : 'Nothing was posted this month.'}
    </p>
  );
}

/**
 * The first match wins, so a failure seen as signed out is told that way even with a status of 500
 * or more. Otherwise a 503 is put down to the service, and a 404 falls through to the last line.
 */
function failureWords({ error_code: code, status }: PublishFailure): [title: string, text: string] {
  if (status === 0) return ['You’re offline', 'Connect to the internet to see what you’ve published.'];
  if (publishFailureView({ code, status }) === 'signed_out' || status === 401)
    return ['Signed out', 'Sign in to Vantora to see what you’ve published.'];
  if (status >= 500)
    return [
      'Couldn’t load your posts',
      'Something went wrong on our side. Your posts are safe. Try again in a moment.',
    ];
  return ['Couldn’t load your posts', 'Try again in a moment.'];
}
