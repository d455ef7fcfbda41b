/*
 * Answers what pages ask about publishing. Inside, a failure travels as a thrown `failed(...)`,
 * and `orFailure` turns it into an answer at the edge; `inSpace` adds the check of the flag and of
 * the workspace for calls that need a client. A post takes the longest way: `publish` locks the
 * project, `askAndStart` checks account, form and film, asks the person, looks at the film again
 * and only then hands over to the service.
 */
import { failed, orFailure, type PublishClient } from '@vantora/publish/publishClient.ts';
import { readPublishRecord } from '@vantora/publish/publishRecord.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import type { publishBridge } from '@vantora/studio-contracts/bridge/areas/publish.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { checkFields, checkSchedule, type PublishForm } from '@vantora/studio-contracts/publish/publishFields.ts';
import {
  publishPlatforms,
  type PublishConnection,
  type PublishFailure,
  type PublishJob,
  type PublishPlatform,
  type PublishRun,
  type PublishStatus,
} from '@vantora/studio-contracts/publish/publishRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { askInWindow } from '../shell/askInWindow.ts';
import { sharingOf } from '../sharing/sharingService.ts';
import type { PublishService } from './publishService.ts';
import { publishQuestion } from './publishQuestion.ts';

/**
 * Taken as the module loads. An export later than this counts as made in this run of the app,
 * which changes the words of the question.
 */
const startedAt = Date.now();
const longestAnalytics = 365;
/** What a chosen time may have come closer while the question was open. */
const longestThought = 4 * 60_000;

/** What pages ask about posts. Nothing leaves the computer before the person has said yes to a question of this process. */
export function buildPublishHandlers(host: Host, service: PublishService): Handlers<typeof publishBridge> {
  const { connecting, platformsOn, runs, space } = service;
  const { open, recents } = projectsOf(host);
  const { nameOf, sourceOf } = sharingOf(host);

  // Turns whatever a page sent into a known platform. An unknown name and a known one that is
  // switched off end the same way, as feature_disabled.
  async function platformOf(given: unknown): Promise<PublishPlatform> {
    const platform = publishPlatforms.find((one) => one === given);
    if (!platform || !(await platformsOn()).includes(platform)) throw failed('feature_disabled', 403);
    return platform;
  }
  /** Only while films can be published, and with a workspace to do it in. */
  async function inSpace<Answer>(work: (client: PublishClient) => Promise<Answer>): Promise<Answer | PublishFailure> {
    // The inner async function turns whatever is thrown in it, also before the first await, into a
    // rejection of the one promise that `orFailure` gets.
    return orFailure(
      (async () => {
        await service.assertOn();
        const found = await space();
        if (!found) throw failed('no_workspace', 403);
        return work(found.client);
      })(),
    );
  }

  // Leaves out what the service did not tell. An empty name gives no title, but `can_read_stats:
  // false` is kept, because only undefined counts as not told.
  const connectionOf = async (client: PublishClient, platform: PublishPlatform): Promise<PublishConnection> => {
    const told = await client.connection(platform);
    return {
      connected: told.connected,
      ...(told.identity?.display_name && { channelTitle: told.identity.display_name }),
      ...(told.can_read_stats !== undefined && { canReadStats: told.can_read_stats }),
      ...(told.connection_expires_at !== undefined && { expiresAt: told.connection_expires_at }),
    };
  };

  // The part of the status that needs a project. The film is needed first, its length comes from
  // the film, and the chapter lines come from that length, so these steps cannot run side by side.
  async function projectPart(
    path: Folder,
    offered: readonly PublishPlatform[],
    client: PublishClient,
  ): Promise<Partial<PublishStatus>> {
    const project = await open.check(path);
    const [jobs, { ready }] = await Promise.all([
      Promise.all(
        offered.map(async (platform) => [platform, await runs.lastJob(project, path, platform, client)] as const),
      ),
      sourceOf(project),
    ]);
    const found = jobs.filter((one): one is [PublishPlatform, PublishJob] => one[1] !== undefined);
    // YouTube's job has a field of its own and the rest stay in a record. With jobs for youtube
    // and linkedin, `lastJob` is the first and `lastJobs` holds linkedin alone.
    const { youtube: lastJob, ...lastJobs } = Object.fromEntries(found) as Partial<Record<PublishPlatform, PublishJob>>;
    // A film that cannot be probed leaves this undefined; the answer then has neither a length nor
    // chapter lines, and the status still succeeds.
    const seconds = ready && (await probe(ready.file).catch(() => undefined))?.seconds;
    const chapterLines = seconds ? await service.chapterLines(project, seconds) : [];
    // Read after the waiting above, so it tells the run as it is now.
    const publishing = runs.current(project);
    return {
      ...(lastJob && { lastJob }),
      lastJobs,
      ...(chapterLines.length > 0 && { chapterLines }),
      ...(seconds && { seconds }),
      ...(publishing && { publishing }),
    };
  }

  async function status(path: Folder | null): Promise<PublishStatus> {
    await service.assertOn();
    const offered = await platformsOn();
    // Having no workspace is an answer here and not a failure: the page still learns what is
    // offered, with nothing connected.
    const found = await space();
    if (!found) return { enabled: true, connection: { connected: false }, offered };
    const { client } = found;
    const others = offered.filter((platform) => platform !== 'youtube');
    // A failure of the quota or of the YouTube connection fails the whole status, unlike one of
    // the other platforms.
    const [{ quota_full, resets_at }, connection, connections, features] = await Promise.all([
      client.status(),
      connectionOf(client, 'youtube'),
      // One that cannot be read is left out.
      Promise.all(others.map(async (one) => [one, await connectionOf(client, one).catch(() => undefined)] as const)),
      service.features(),
    ]);
    return {
      ...{ enabled: true, quota_full, connection, offered, features },
      ...(resets_at !== undefined && { resets_at }),
      ...(others.length > 0 && { connections: Object.fromEntries(connections.filter(([, told]) => told)) }),
      ...(path !== null && (await projectPart(path, offered, client))),
    };
  }

  /** One question at a time for each project: two answers would be two posts. */
  const asking = new Set<Folder>();
  async function publish(event: CallEvent, path: Folder, given: unknown, wanted: unknown): Promise<PublishRun> {
    await service.assertOn();
    const platform = await platformOf(wanted);
    const project = await open.check(path);
    // No await stands between this check and the `add` below, so two calls cannot both pass.
    // `asking` covers the time of the question, `runs.current` the time after the start.
    if (asking.has(project) || runs.current(project)) throw failed('already_publishing', 409);
    asking.add(project);
    try {
      // The await matters: without it `finally` would free the project at once, while the question
      // is still open.
      return await askAndStart(event, { given, path, platform, project });
    } finally {
      asking.delete(project);
    }
  }

  // `project` is the folder as `open.check` answered it and `path` the one the page named. `given`
  // is still the page's unchecked form.
  interface Wish {
    platform: PublishPlatform;
    project: Folder;
    path: Folder;
    given: unknown;
  }

  // Everything that can be refused without the person is refused before the question, so nobody
  // agrees to a post that is already known to fail.
  async function askAndStart(event: CallEvent, { given, path, platform, project }: Wish): Promise<PublishRun> {
    // Read before the question and handed to `start` as it was then, so the post carries the
    // account for which it was agreed.
    const owner = await service.owner();
    if (owner === undefined) throw failed('login_required', 401);
    const found = await space();
    if (!found) throw failed('no_workspace', 403);
    const connection = await connectionOf(found.client, platform);
    if (!connection.connected) throw failed('not_connected', 409);
    const fields = orThrow(checkFields(platform, given, (await service.limits(found.client))[platform]));
    const { scheduled_at: at } = (given ?? {}) as Partial<PublishForm>;
    // Checked here against the present clock, and again after the question against a clock set
    // back by `longestThought`. A question opened at 12:00 and answered at 12:04 is judged as at
    // 12:00 once more, so thinking for up to four minutes does not cost the chosen time.
    const schedule = orThrow(checkSchedule(at, Date.now(), connection.expiresAt));
    // Frozen, because the same object is put into words in the question and then posted.
    const form: PublishForm = Object.freeze({ ...fields, ...schedule });
    const { ready: film, state } = await sourceOf(project);
    // No export and a film that is not MP4 have codes of their own; any other state without a
    // ready film counts as stale.
    if (!film) throw failed({ none: 'no_export', 'not-mp4': 'export_not_mp4' }[state as string] ?? 'export_stale');
    const { thumbnail_at_seconds: cover } = form;
    // The film is probed only when a cover was chosen. Where its length cannot be read, the check
    // below is skipped: a cover at 5 seconds is refused for a film of 3, and passes for one of
    // unknown length.
    const length = cover === undefined ? undefined : (await probe(film.file).catch(() => undefined))?.seconds;
    if (cover !== undefined && length && cover > length) throw failed('invalid_thumbnail_at_seconds');
    const isFresh = film.exportedAt > startedAt;
    const question = publishQuestion({ platform, form, account: connection.channelTitle, film, isFresh });
    if (!(await askInWindow(host, event, question))) throw failed('publish_declined');
    // What was agreed to is this film, for this account.
    const now = (await sourceOf(project)).ready;
    // The path alone would not do: a new export can have the same file name, so the time of the
    // export has to match too.
    if (now?.file !== film.file || now.exportedAt !== film.exportedAt) throw failed('export_stale');
    // The person may have thought about it for long.
    orThrow(checkSchedule(at, Date.now() - longestThought));
    const title = await nameOf(project);
    return service.start({ project, projectPath: path, title, platform, form, film, owner });
  }

  /** Which of the service's posts were made of projects that are here. */
  async function withProjects(jobs: PublishJob[]): Promise<PublishJob[]> {
    // Holds job ids and video ids side by side, each leading to the folder it came from.
    const known = new Map<string, Folder>();
    await Promise.all(
      (await recents.read()).map(async ({ path }) => {
        // A record that cannot be read costs only the link to that project, not the whole list.
        const record = await readPublishRecord(path).catch(() => undefined);
        for (const last of Object.values(record?.lastJobs ?? {})) known.set(last.jobId, path).set(last.videoId, path);
        for (const video of Object.values(record?.versions ?? {})) known.set(video, path);
      }),
    );
    return jobs.map((job) => {
      // The job's own id goes first. The video's id helps where the job is not the last one in the
      // record, since `versions` keeps videos as well.
      const projectPath = known.get(job.job_id) ?? (job.video_id && known.get(job.video_id));
      return projectPath ? { ...job, projectPath } : job;
    });
  }

  async function insights<Answer>(days: unknown, work: (client: PublishClient, days: number) => Promise<Answer>) {
    // Days are rounded, then held between 1 and 365. What is no number, or rounds to 0, becomes
    // 28: "abc" gives 28, 0.4 gives 28, -3 gives 1 and 1000 gives 365.
    const count = Math.min(Math.max(Math.round(Number(days)) || 28, 1), longestAnalytics);
    return inSpace((client) => work(client, count));
  }

  return {
    'publish:status': (_event, path) => orFailure(status(path)),
    'publish:connect': async (_event, given) => {
      const platform = await orFailure(service.assertOn().then(() => platformOf(given)));
      // A platform is a string and a failure an object, so the type tells which of the two came
      // back.
      return typeof platform === 'string' ? connecting.connect(platform) : platform;
    },
    'publish:cancelConnect': () => connecting.cancel(),
    'publish:disconnect': (event, given) =>
      inSpace(async (client) => {
        const platform = await platformOf(given);
        // Read before the question so that it can name the channel. Nothing is disconnected until
        // the answer is yes.
        const { channelTitle } = await connectionOf(client, platform);
        if (!(await askInWindow(host, event, service.disconnectQuestion(platform, channelTitle))))
          throw failed('disconnect_cancelled');
        await client.disconnect(platform);
        return { connected: false as const };
      }),

    'publish:draftDetails': (_event, path) =>
      inSpace(async (client) => {
        const script = await service.scriptOf(await open.check(path));
        if (!script) throw failed('no_words');
        return client.draftDetails(script);
      }),
    'publish:lastForm': async (_event, path, given) => {
      // Matched against the known names only and not against the flags, so the last form of a
      // platform that is switched off can still be read.
      const platform = publishPlatforms.find((one) => one === given);
      return (platform && (await readPublishRecord(await open.check(path))).lastForms[platform]) ?? null;
    },
    'publish:nextSlot': (_event, after) => inSpace((client) => client.nextSlot(String(after))),
    'publish:publish': (event, path, form, platform) => orFailure(publish(event, path, form, platform)),
    'publish:cancel': async (_event, path) => runs.cancel(await open.check(path)),

    'publish:jobs': (_event, start, end) =>
      inSpace(async (client) => withProjects(await client.jobs(String(start), String(end)))),
    'publish:notices': () =>
      inSpace(async (client) => {
        const [notices, platforms] = await Promise.all([client.notices(), platformsOn()]);
        // A notice that names no platform counts as one for YouTube.
        return withProjects(notices.filter(({ platform = 'youtube' }) => platforms.includes(platform)));
      }),
    'publish:acknowledge': (_event, id) => inSpace(async (client) => done(await client.acknowledge(String(id)))),
    'publish:editJob': (_event, id, changes) =>
      inSpace(async (client) => {
        // The time has a check of its own, so it is taken out first. A change of time alone leaves
        // `others` empty, and then neither the fields are checked nor the limits read.
        const { scheduled_at: at, ...others } = (changes ?? {}) as Partial<PublishForm>;
        const schedule = orThrow(checkSchedule(at, Date.now()));
        // Read first because the job's own platform decides which limits hold for the changes.
        // That platform must also still be switched on.
        const before = await client.job(String(id));
        const platform = await platformOf(before.platform ?? 'youtube');
        const isMore = Object.keys(others).length > 0;
        const fields = isMore ? orThrow(checkFields(platform, others, (await service.limits(client))[platform])) : {};
        return client.editJob(before.job_id, { ...fields, ...schedule });
      }),
    'publish:cancelJob': (_event, id) => inSpace(async (client) => done(await client.cancelJob(String(id)))),
    'publish:deleteJob': (_event, id) => inSpace(async (client) => done(await client.deleteJob(String(id)))),

    'publish:stats': (_event, id) => inSpace((client) => client.stats(String(id))),
    'publish:statsList': () => inSpace((client) => client.statsList()),
    'publish:analytics': (_event, id, days) => insights(days, (client, count) => client.analytics(String(id), count)),
    'publish:overview': (_event, days) => insights(days, (client, count) => client.overview(count)),
  };
}

/**
 * Drops the service's answer, so the page gets an empty object. Callers await the request in the
 * argument, so a failure still comes through.
 */
const done = (_answer: unknown) => ({});

/**
 * The checks return their failures, while the code above throws them. The key `error_code` tells
 * the two apart, so a checked form must not have a field of that name.
 */
function orThrow<Checked extends object>(checked: Checked | PublishFailure): Checked {
  if ('error_code' in checked) throw failed(checked.error_code, checked.status);
  return checked;
}
