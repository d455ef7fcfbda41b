/*
 * Holds what publishing shares across the app: one set of runs, one connecting, the limits and the
 * listeners to progress, made once for each app. `space` is the way to a client for the signed-in
 * workspace, and the runs and connecting both use it. Progress goes from the runs to the pages and
 * to each listener, and a change of account clears the limits and, without a sign-in, ends what is
 * under way.
 */
import { createConnecting, createConsentCheck } from '@vantora/publish/connectPlatform.ts';
import { readChapters } from '@vantora/podcast/notes/readChapters.ts';
import { createPublishClient, failed, type PublishClient } from '@vantora/publish/publishClient.ts';
import { platformNames } from '@vantora/publish/publishLoopback.ts';
import { createPublishRuns } from '@vantora/publish/publishRuns.ts';
import { createFilmUpload } from '@vantora/publish/uploadFilm.ts';
import { publishFailureView } from '@vantora/studio-contracts/publish/publishFailureView.ts';
import type { PlatformLimits } from '@vantora/studio-contracts/publish/publishFields.ts';
import type { PublishPlatform, PublishProgress } from '@vantora/studio-contracts/publish/publishRecords.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import type { WindowQuestion } from '../shell/askInWindow.ts';
import { sharingOf } from '../sharing/sharingService.ts';
import { transcriptsOf } from '../words/transcriptService.ts';

type Limits = Partial<Record<PublishPlatform, PlatformLimits>>;

/** The person's channels, and what is on its way there. */
export const publishOf = oncePerApp((host: Host) => {
  const { emit, joints, mainWindow, openExternal, paths } = host;
  const { client: review, mayPutTo, readAccess, signedInSpace, sourceOf } = sharingOf(host);
  const { pages } = transcriptsOf(host);
  const clientFor = createPublishClient(readAccess);

  /** Nothing: the account has no workspace. Fails while nobody is signed in, and when that cannot be told. */
  async function space() {
    const account = joints.ask('account');
    // A host with no account at all ends here too, as not signed in.
    if (!(await account?.signedIn())) throw failed('login_required', 401);
    const id = await signedInSpace();
    if (id !== undefined) return { id, client: clientFor(id) };
    // A missing id can mean two things. Where the list of workspaces can be had, the account has
    // none to use and the answer is nothing; where it cannot, nobody knows, and that is told as
    // offline.
    if (!(await account?.workspaces()?.spaces())) throw failed('offline');
    return undefined;
  }
  async function assertOn() {
    if (!joints.ask('account') || !(await flagOn('desktop-youtube-publish'))) throw failed('feature_disabled', 403);
  }

  // Keeps the promise and not its result, so callers that come while it is being read share one
  // request.
  let limits: Promise<Limits> | undefined;
  const hearers = new Set<(progress: PublishProgress) => void>();
  const runs = createPublishRuns({
    space,
    owner: async () => {
      const access = await readAccess();
      return access && access.owner;
    },
    upload: createFilmUpload({ review, sourceOf, mayPutTo }),
    onProgress(progress) {
      emit('publish:progress', progress);
      // Each listener is caught by itself, so one that throws neither stops the others nor reaches
      // the run. A listener may remove itself while it is called, which a Set allows during a
      // loop.
      for (const hear of hearers) {
        try {
          hear(progress);
        } catch (failure) {
          noteError(failure, 'publishProgressListener');
        }
      }
    },
    // Only YouTube posts are counted, as at their start. An end without a failure counts as a
    // success.
    onEnd(platform, failure) {
      if (platform !== 'youtube') return;
      if (!failure) return track('desktop_publish_succeeded', {});
      const { error_code: code, job, status } = failure;
      track('desktop_publish_failed', { reason: publishFailureView({ code, status, job }) });
    },
  });
  const connecting = createConnecting({
    // Connecting needs a client in any case, so here a missing workspace is a failure and not an
    // empty answer.
    async client() {
      const found = await space();
      if (!found) throw failed('no_workspace', 403);
      return found.client;
    },
    openExternal,
    mayAskAt: createConsentCheck({ local: !paths.packaged }),
    onBack: () => void mainWindow.show(),
    count: (event) => track(event, {}),
  });
  // The limits are dropped at each word from the account, also at a sign-in, since they were read
  // for the one before. Connecting and the runs end only when the state is anything but signed in.
  joints.hear('account', ({ state }) => {
    limits = undefined;
    if (state === 'signed-in') return;
    connecting.cancel();
    runs.signedOut();
  });

  return {
    ...{ assertOn, connecting, runs, space },
    /** Answers what ends it. */
    onProgress(hear: (progress: PublishProgress) => void): () => void {
      hearers.add(hear);
      return () => void hearers.delete(hear);
    },
    owner: async () => {
      const access = await readAccess();
      return access && access.owner;
    },
    platformsOn: async (): Promise<PublishPlatform[]> =>
      (await flagOn('desktop-social-publish')) ? ['youtube', 'instagram', 'linkedin'] : ['youtube'],
    async features() {
      const names = ['calendar-actions', 'schedule', 'covers', 'drafts'] as const;
      // `Promise.all` keeps the order of `names`, so the names on the left must stand in that same
      // order.
      const [actions, schedule, covers, drafts] = await Promise.all(
        names.map((name) => flagOn(`desktop-publish-${name}`)),
      );
      return { actions: actions!, schedule: schedule!, covers: covers!, drafts: drafts! };
    },
    /** What the service allows, read once for each sign-in. Until it is known, the limits that the app brings hold. */
    async limits(client: PublishClient): Promise<Limits> {
      const asked = (limits ??= client.specs());
      // Every caller catches for itself, so a failed read gives each of them an empty record
      // instead of an error.
      return asked.catch((failure: unknown) => {
        console.warn('[publish] the limits could not be read:', (failure as Error).message);
        // Forgotten only if it is still the one that failed, so that the next call asks again. A
        // change of account may have put a newer request here meanwhile, and that one has to stay.
        if (limits === asked) limits = undefined;
        return {};
      });
    },
    start(post: Parameters<typeof runs.start>[0]) {
      // The count comes after this, so a start that throws is not counted as submitted.
      const run = runs.start(post);
      if (post.platform === 'youtube') track('desktop_publish_submitted', {});
      return run;
    },
    /** "0:00 Beginning", for a description. `length`: of the video that would go out. */
    chapterLines: async (project: Folder, length: Seconds): Promise<string[]> =>
      (await readChapters(project, length)).map(({ time, title }) => `${clockTime(time)} ${title}`),
    /** What is said in the film. */
    async scriptOf(project: Folder): Promise<string> {
      const texts = await Promise.all(
        (await pages.list(project)).map(async ({ src }) =>
          ((await pages.words(project, src))?.words ?? []).map(({ text }) => text).join(' '),
        ),
      );
      // Films without words leave no gap, a blank line parts the others, and the whole ends at
      // 60,000 characters, even in the middle of a word.
      return texts.filter(Boolean).join('\n\n').slice(0, 60_000);
    },
    disconnectQuestion: (platform: PublishPlatform, account: string | undefined): WindowQuestion => ({
      kind: 'warning',
      message: `Disconnect ${account ? `“${account}”` : platformNames[platform]}?`,
      detail: `Vantora can post to ${platformNames[platform]} again once you connect it again. Scheduled posts do not go out meanwhile.`,
      yes: 'Disconnect',
    }),
  };
});

export type PublishService = ReturnType<typeof publishOf>;

/**
 * Fractions are cut off, and hours show only when there are some: 75.9 gives 1:15, and 3725 gives
 * 1:02:05.
 */
function clockTime(seconds: Seconds): string {
  const whole = Math.floor(seconds);
  const two = (part: number) => String(part).padStart(2, '0');
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60];
  return hours ? `${hours}:${two(minutes)}:${two(whole % 60)}` : `${minutes}:${two(whole % 60)}`;
}
