/*
 * Asks the desktop bridge for one post's numbers and shows them, a note on why there are none, or
 * nothing. The answer is either stats or a failure, and the checks before the final section narrow
 * it step by step. Raising asked is how a retry starts: it is a dependency of the effect, so the
 * request runs again.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { PostStats } from '@vantora/studio-contracts/publish/insights.ts';
import {
  isPublishFailure,
  type PublishFailure,
  type PublishPlatform,
} from '@vantora/studio-contracts/publish/publishRecords.ts';
import { useEffect, useState } from 'react';
import { track } from '../../frame/reports.ts';
import { platformWords } from '../platforms.data.ts';
import { agoWords, dateText, numberText, watchTime } from './numbers.ts';

/**
 * Failures with these codes show nothing at all and aren't reported, as a retry button would be of
 * no use for them.
 */
const hidden = new Set(['feature_disabled', 'feature_unavailable', 'job_not_found']);

/** How one post does, for its details in the calendar. */
export function PostNumbers({ id, platform }: { id: string; platform: PublishPlatform }) {
  const [answer, setAnswer] = useState<PostStats | PublishFailure | null>(null);
  const [asked, setAsked] = useState(0);
  const [now] = useState(() => Date.now());
  useEffect(() => {
    // Set by the cleanup, so that an answer arriving after unmounting, or after a newer request
    // has begun, is neither stored nor reported.
    let isGone = false;
    desktop.publish.stats(id).then(
      (told) => {
        if (isGone) return;
        setAnswer(told);
        // Retries and hidden failures aren't reported: the first request counts as the opening.
        if (asked > 0 || (isPublishFailure(told) && hidden.has(told.error_code))) return;
        const kind = isPublishFailure(told) ? 'failed' : told.status === 'ok' ? 'ready' : 'note';
        if (platform === 'youtube') track(`publish_stats_opened:${kind}`);
      },
      () => isGone || setAnswer({ error_code: 'request_failed', status: 400 }),
    );
    return () => void (isGone = true);
  }, [id, platform, asked]);
  const words = platformWords[platform];
  if (!answer || (isPublishFailure(answer) && hidden.has(answer.error_code))) return null;
  // Must come before the status check below: a failure has a status too, but a numeric one, so it
  // would pass for stats that aren't ready. A rejected request also ends here, as it is stored as
  // a failure.
  if (isPublishFailure(answer))
    return (
      <p className="mt-2 text-ink-2">
        Couldn’t read the numbers. <TextButton onClick={() => setAsked(asked + 1)}>Try again</TextButton>
      </p>
    );
  if (answer.status !== 'ok')
    return (
      <p className="mt-2 text-ink-2">
        {answer.status === 'video_removed'
          ? words.statsRemoved
          : answer.refresh === 'reconnect_required'
            ? words.statsNotConnected
            : 'The first numbers come in a few hours.'}
      </p>
    );
  const rows: [label: string, value: string][] = [
    [words.likesLabel, numberText(answer.like_count)],
    ['Comments', numberText(answer.comment_count)],
  ];
  // Comparing with undefined keeps a count of zero, which a plain truth test would drop.
  if (answer.share_count !== undefined) rows.push(['Shares', numberText(answer.share_count)]);
  // The time comes in milliseconds and is passed on in seconds: 42,000 becomes 42.
  if (platform === 'instagram' && answer.avg_watch_time_ms !== undefined)
    rows.push(['Average view', filmTime(answer.avg_watch_time_ms / 1000, 0)]);
  // A known watch time wins over a pending status. With neither, the row is left out.
  if (answer.watch_time_minutes !== undefined) rows.push(['Watched', watchTime(answer.watch_time_minutes)]);
  else if (answer.watch_time_status === 'watch_time_pending') rows.push(['Watched', 'Soon']);
  const updated = agoWords(answer.updated_at, now);
  return (
    <section aria-label={words.statsHeading} className="mt-2.5">
      <p>
        <b className="cut-wide figures text-title">{numberText(answer.view_count)}</b>{' '}
        <span className="text-ink-2">views</span>
      </p>
      <dl className="mt-1 flex justify-between gap-3">
        {rows.map(([label, value]) => (
          <div key={label}>
            <dt className="text-ink-2">{label}</dt>
            <dd className="figures font-strong">{value}</dd>
          </div>
        ))}
      </dl>
      <p className="mt-1 text-micro text-ink-3">
        {[updated, answer.watch_time_through && `watched until ${dateText(answer.watch_time_through)}`]
          .filter(Boolean)
          .join(' · ')}
      </p>
    </section>
  );
}
