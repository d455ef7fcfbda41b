/*
 * Simulates posting videos to social platforms, from connecting a channel to reading statistics.
 * Connecting goes through a ticket, a consent page and a verifier, and a job is accepted only once
 * its channel is connected. No timer runs: reading one job by id moves it on through `goOn`, while
 * lists show it as it stands. Posts, channels, tickets and the quota flag live in memory inside
 * `install`, and the `/dev/posts` routes read or change some of them directly. Statistics are not
 * stored but worked out from the job id.
 */
import { createHash, randomUUID } from 'node:crypto';
import type { Context } from 'hono';
import { html } from 'hono/html';
import { z } from 'zod';
import { secret } from '../accounts.ts';
import type { House } from '../house.ts';
import { refuse } from '../reviews/reviewStore.ts';

const root = '/v1/social_publish';
/**
 * Loose, so that fields not named here survive into `Post.form`, where `told` looks for the
 * visibility.
 */
const form = z.looseObject({ title: z.string(), video_id: z.string(), scheduled_at: z.string().optional() });
const change = z.object({
  job_id: z.string().optional(),
  status: z.string().optional(),
  error_code: z.string().optional(),
  quota_full: z.boolean().optional(),
  connected: z.array(z.string()).optional(),
});

interface Post {
  account: string;
  job_id: string;
  platform: string;
  status: string;
  title: string;
  video_id: string;
  created_at: string;
  scheduled_at?: string;
  published_at?: string;
  error_code?: string;
  progress_pct: number;
  failure_acknowledged_at?: string;
  form: Record<string, unknown>;
}

/** A post is out after a few looks at it. `GET /dev/posts` tells all, `POST /dev/posts` changes one, or the channels. */
export function install({ account, app, reviews }: House): void {
  const posts: Post[] = [];
  // Maps account id and platform, joined as in `keyOf`, to the channel's display name. Having an
  // entry is what counts as connected.
  const channels = new Map<string, string>();
  // Holds who asked to connect, and the challenge to be met, until the first attempt to redeem the
  // ticket.
  const tickets = new Map<string, { key: string; challenge: string }>();
  let quotaFull = false;

  // The default reads `:platform` from the route, so a route without that parameter must pass one.
  // `told` builds the same string by hand, so both have to change together.
  const keyOf = (context: Context, platform = context.req.param('platform')!) => `${account(context).id} ${platform}`;
  // Shapes a post for an answer: the account and the raw form stay behind, and `url` is set only
  // once the post is published. With neither privacy field in the form, the visibility becomes
  // `reel`.
  const told = (post: Post) => {
    const { account: key, form: given, ...rest } = post;
    const url = isOut(post) ? `https://www.${post.platform}.com/watch/${post.job_id}` : undefined;
    const visibility = String(given.privacy_status ?? given.visibility ?? 'Reel').toLowerCase();
    return {
      ...rest,
      visibility,
      url,
      calendar_at: timeOf(post),
      account_name: channels.get(`${key} ${post.platform}`),
    };
  };
  // Finds the post named in the route among the caller's own. Somebody else's post gives the same
  // 404 as an unknown id.
  const asked = (context: Context) => {
    const post = posts.find((one) => one.job_id === context.req.param('id') && one.account === account(context).id);
    if (!post) throw refuse(404, 'job_not_found');
    return post;
  };
  const mine = (context: Context) => posts.filter((one) => one.account === account(context).id);
  // The time a post has in the calendar: when it went out, else when it is due, else when it was
  // made.
  const timeOf = ({ created_at, published_at, scheduled_at }: Post) => published_at ?? scheduled_at ?? created_at;

  // Moves a post one step for each look. Progress goes 0, 40, 80, then 120 capped to 100, so the
  // third look publishes it. A scheduled post waits until its time has come, and the look that
  // notices this already counts as the first step. Failed, canceled and published posts stay as
  // they are.
  function goOn(post: Post) {
    if (post.status === 'scheduled' && Date.parse(post.scheduled_at!) <= Date.now()) post.status = 'publishing';
    if (post.status !== 'publishing' && post.status !== 'queued') return;
    post.status = 'publishing';
    post.progress_pct = Math.min(100, post.progress_pct + 40);
    if (post.progress_pct === 100) Object.assign(post, { status: 'published', published_at: new Date().toISOString() });
  }

  app.get('/dev/posts', (context) => context.json(posts));
  app.post('/dev/posts', async (context) => {
    const { connected, job_id, quota_full, ...changes } = change.parse(await context.req.json());
    if (quota_full !== undefined) quotaFull = quota_full;
    // These keys must already have the form `keyOf` builds, the account id, a space and the
    // platform, or later lookups miss them.
    for (const key of connected ?? []) channels.set(key, 'Holm Ferries');
    // Without a `job_id` no post matches, so a request can change just the quota or the channels.
    const post = posts.find((one) => one.job_id === job_id);
    if (post) Object.assign(post, changes);
    return context.body(null, 204);
  });

  app.get(`${root}/desktop/status`, (context) => {
    account(context);
    // Hour 24 rolls over to the coming midnight in UTC: at 15:20 on the 3rd this gives 00:00 on
    // the 4th. `setUTCHours` returns a number, hence the outer `Date`.
    const resets = new Date(new Date().setUTCHours(24, 0, 0, 0)).toISOString();
    return context.json({ data: { quota_full: quotaFull, resets_at: resets } });
  });
  app.get(`${root}/prefill/specs`, (context) =>
    context.json({ data: { platforms: { youtube: { title: { max: 100, unit: 'code_points' } } } } }),
  );
  app.get(`${root}/notices`, (context) => {
    // An acknowledged failure drops out of the notices, though its status stays `failed`.
    const failed = mine(context).filter(({ failure_acknowledged_at: seen, status }) => status === 'failed' && !seen);
    return context.json({ data: { jobs: failed.map(told) } });
  });
  app.get(`${root}/stats`, (context) =>
    context.json({ data: { status: 'ok', posts: mine(context).filter(isOut).map(statsOf) } }),
  );
  app.get(`${root}/analytics/overview`, (context) =>
    context.json({ data: figures(mine(context).filter(isOut), Number(context.req.query('days'))) }),
  );

  // Posts
  app.get(`${root}/jobs`, (context) => {
    const { end = '', start = '' } = context.req.query();
    // Times are compared as text, which matches time order as long as they share one ISO form.
    // `start` is included and `end` is not. Without `end` the list is empty, as no text sorts
    // before the empty string.
    const found = mine(context).filter((post) => timeOf(post) >= start && timeOf(post) < end);
    return context.json({ data: { jobs: found.map(told) } });
  });
  app.get(`${root}/jobs/:id`, (context) => {
    const post = asked(context);
    goOn(post);
    return context.json({ data: told(post) });
  });
  app.get(`${root}/jobs/:id/stats`, (context) => context.json({ data: statsOf(asked(context)) }));
  app.get(`${root}/jobs/:id/analytics`, (context) =>
    context.json({ data: figures([asked(context)], Number(context.req.query('days'))) }),
  );
  app.post(`${root}/jobs/:id/acknowledge`, (context) => {
    asked(context).failure_acknowledged_at = new Date().toISOString();
    return context.json({ data: {} });
  });
  app.post(`${root}/jobs/:id/cancel`, (context) => {
    const post = asked(context);
    if (isOut(post)) throw refuse(409, 'already_published');
    post.status = 'canceled';
    return context.json({ data: {} });
  });
  app.delete(`${root}/jobs/:id`, (context) => {
    posts.splice(posts.indexOf(asked(context)), 1);
    return context.json({ data: {} });
  });
  app.patch(`${root}/jobs/:id`, async (context) => {
    const post = asked(context);
    if (post.status !== 'scheduled') throw refuse(409, 'not_scheduled');
    Object.assign(post, form.partial().parse(await context.req.json()));
    return context.json({ data: told(post) });
  });

  // Accounts at the platforms
  app.get(`${root}/:platform/connection`, (context) => {
    const name = channels.get(keyOf(context));
    const identity = name === undefined ? null : { display_name: name };
    return context.json({ data: { connected: name !== undefined, identity, can_read_stats: true } });
  });
  app.get(`${root}/:platform/authorize-url`, (context) => {
    const ticket = secret();
    // The key binds the ticket to the account and platform that asked for it, and
    // `desktop-connect` compares it again.
    tickets.set(ticket, { key: keyOf(context), challenge: context.req.query('code_challenge')! });
    const address = new URL('/consent', context.req.url);
    address.search = new URLSearchParams({ ticket, port: context.req.query('loopback_port')! }).toString();
    return context.json({ data: { authorize_url: address.href } });
  });
  app.get('/consent', (context) => {
    const { port, ticket } = context.req.query();
    // `Number` leaves a number or `NaN`, so query text cannot change the host that the two links
    // lead to.
    const back = `http://127.0.0.1:${Number(port)}/publish/connected`;
    return context.html(
      html`<title>Connect</title>
        <p>Vantora wants to post to “Holm Ferries”.</p>
        <a href="${back}?ticket=${ticket}">Allow</a> <a href="${back}?error=access_denied">Refuse</a>`,
    );
  });
  app.post(`${root}/:platform/desktop-connect`, async (context) => {
    const { ticket, verifier } = z.object({ ticket: z.string(), verifier: z.string() }).parse(await context.req.json());
    const wanted = tickets.get(ticket);
    // Deleted before it is checked, so a ticket allows one attempt, even a failed one.
    tickets.delete(ticket);
    // The challenge must be the base64url SHA-256 of the verifier, which shows that the caller
    // also started the connection. An unknown ticket fails here too, since `undefined` equals no
    // digest.
    const isProven = wanted?.challenge === createHash('sha256').update(verifier).digest('base64url');
    if (!isProven || wanted.key !== keyOf(context)) throw refuse(403, 'desktop_connect_failed');
    channels.set(wanted.key, 'Holm Ferries');
    return context.json({ data: { connected: true, identity: { display_name: 'Holm Ferries' } } });
  });
  app.post(`${root}/:platform/disconnect`, (context) => {
    channels.delete(keyOf(context));
    return context.json({ data: {} });
  });
  app.get(`${root}/youtube/schedule-settings/next-slot`, (context) => {
    const after = new Date(context.req.query('after')!);
    // Goes 24 hours on and drops minutes and below, so 15:40 gives 15:00 on the next day.
    after.setUTCHours(after.getUTCHours() + 24, 0, 0, 0);
    return context.json({ data: { scheduled_at: after.toISOString() } });
  });
  app.post(`${root}/youtube/draft-details`, async (context) => {
    const { script } = z.object({ script: z.string().min(1) }).parse(await context.req.json());
    // The title is the text before the first full stop, exclamation or question mark, cut to 90
    // characters, which keeps it under the limit of 100 that `prefill/specs` gives.
    const title = script.split(/[.!?]/)[0]!.slice(0, 90);
    return context.json({ data: { title, description: script.slice(0, 400), tags: ['ferry', 'harbour'] } });
  });
  app.post(`${root}/:platform/jobs`, async (context) => {
    // Checked before the body is read, so a missing connection is reported ahead of a malformed
    // form or an unknown video.
    if (!channels.has(keyOf(context))) throw refuse(409, 'not_connected');
    const wanted = form.parse(await context.req.json());
    const film = reviews
      .list()
      .flatMap(({ versions }) => versions)
      .find((one) => one.video_id === wanted.video_id);
    if (!film) throw refuse(404, 'video_not_found');
    // An absent or empty `scheduled_at` makes the post `queued`, and the field is then left out
    // altogether. The whole form is kept for `told`.
    const post: Post = {
      ...{ account: account(context).id, job_id: randomUUID(), platform: context.req.param('platform') },
      ...{ status: wanted.scheduled_at ? 'scheduled' : 'queued', title: wanted.title, video_id: wanted.video_id },
      ...{ created_at: new Date().toISOString(), progress_pct: 0, form: wanted },
      ...(wanted.scheduled_at && { scheduled_at: wanted.scheduled_at }),
    };
    posts.push(post);
    return context.json({ data: told(post) });
  });
}

const isOut = ({ status }: Post) => status === 'published';

/**
 * Fractions of a day work too: `day(0.01)` is 864 seconds ago.
 */
const day = (ago: number) => new Date(Date.now() - ago * 86_400_000).toISOString();

/** The same for a post each time it is asked. */
function statsOf({ job_id, platform, published_at, title }: Post) {
  // The first four hex digits of the id give a seed from 0 to 65535. For `0400` that is 1024, so
  // the post has 200 + 1024 = 1224 views.
  const seed = Number.parseInt(job_id.slice(0, 4), 16);
  const views = 200 + (seed % 18_000);
  // Six daily readings, from six days ago to yesterday, ending at the full count. The seed picks
  // an exponent from 1 to 3: 1024 % 3 is 1, so the exponent is 2 and the third reading is 1224 ×
  // 0.55² ≈ 370.
  const readings = [0.1, 0.3, 0.55, 0.7, 0.9, 1].map((share, at) => ({
    at: day(6 - at),
    views: Math.round(views * share ** (1 + (seed % 3))),
  }));
  return {
    ...{ job_id, platform, title, published_at, status: 'ok', updated_at: day(0.01), readings, view_count: views },
    ...{ like_count: Math.round(views / 14), comment_count: Math.round(views / 90) },
    ...{ share_count: Math.round(views / 120), watch_time_minutes: Math.round(views * 0.4) },
    video_url: `https://www.${platform}.com/watch/${job_id}`,
  };
}

/**
 * Adds up the views of the posts and spreads them over `count` days. A missing day count arrives
 * as `NaN` and, like 0, falls back to 28. Without posts the days are still listed, with zero
 * views.
 */
function figures(posts: Post[], count: number) {
  const views = posts.reduce((sum, post) => sum + statsOf(post).view_count, 0);
  const days = Array.from({ length: count || 28 }, (_, at) => {
    // An even share per day times a wave between 0.5 and 1.5, with 0.6 more on each seventh day
    // from the sixth on. With 2800 views over 28 days the share is 100, so the first day has 50
    // and the sixth 210. The days therefore need not add up to the total.
    const today = Math.round((views / (count || 28)) * (0.5 + Math.abs(Math.sin(at / 3)) + (at % 7 === 5 ? 0.6 : 0)));
    const others = { likes: Math.round(today / 14), comments: Math.round(today / 90), watch_time_minutes: today * 0.4 };
    // Runs from the oldest day to the newest, and the last entry is today.
    return { date: day((count || 28) - at - 1).slice(0, 10), views: today, ...others };
  });
  const retention = [0, 0.1, 0.25, 0.5, 0.75, 1].map((at) => ({ at, share: 1 - 0.55 * at ** 0.6 }));
  const sources = [
    { source: 'search', views: Math.round(views * 0.5) },
    { source: 'suggested', views: Math.round(views * 0.3) },
    { source: 'external', views: Math.round(views * 0.2) },
  ];
  const average = { average_view_duration_seconds: 13, average_view_percentage: 65 };
  return { status: 'ready', days, through: day(1).slice(0, 10), retention, sources, ...average };
}
