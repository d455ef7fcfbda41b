import { createCompletions } from '@vantora/sharing/feed/completions.ts';
import { createReviewFeeds } from '@vantora/sharing/feed/reviewFeeds.ts';
import { createThreads } from '@vantora/sharing/feed/threads.ts';
import { noteAnswer } from '@vantora/sharing/records/reviewAnswers.ts';
import { readReviewRecord } from '@vantora/sharing/records/reviewRecord.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';
import { sharingOf } from './sharingService.ts';

/** What reviewers say of the projects on the screen, and what has become of it. */
export const feedsOf = oncePerApp((host: Host) => {
  const { emit, joints, mainWindow } = host;
  const { access, client, cloud, service } = sharingOf(host);
  const jobs = () => joints.ask('jobs');

  /** The folder's own review project, else that of whoever shared it with the person. */
  async function projectFor(project: Folder): Promise<string | null> {
    if (!(await access.enabled())) return null;
    const own = await readReviewRecord(project).catch((failure: unknown) => {
      noteError(failure, 'reviewProjectFor');
      return undefined;
    });
    if (own?.opened && own.projectId && !own.removed) return own.projectId;
    return cloud.sharedReview(project);
  }

  const feeds = createReviewFeeds({
    ...{ client, projectFor, service },
    fingerprintOf: studioOf(host).signatureOf,
    isWatched: (project) => joints.ask('projects')?.isWatched(project) ?? false,
    // A tab in the person's browser tells nobody whether it is in front.
    isShown: () => mainWindow.current?.visible ?? true,
    onChange: (feed) => emit('reviewFeed:changed', feed),
  });
  host.cleanup.add(feeds.stopAll);
  const payer = () => joints.ask('account')?.payer();
  let last = payer();
  joints.hear('account', () => {
    // The account also tells that it was renewed, or is out of reach.
    if (payer() !== last) void feeds.accountChanged().catch((failure: unknown) => noteError(failure, 'reviewFeed'));
    last = payer();
  });
  joints.hear('historyChanged', feeds.written);

  return {
    ...feeds,
    projectFor,
    threads: createThreads({ client, isOn: access.enabled, projectFor, refresh: feeds.refresh }),
    /** Tells the review page which comments agents have settled. */
    completeJobs: createCompletions({
      ...{ client, isOn: access.enabled, projectFor, refresh: feeds.refresh },
      jobsOf: (project) => (jobs()?.all() ?? []).filter((job) => pathKey(job.projectPath) === pathKey(project)),
      persist(job) {
        jobs()?.publish(job);
        jobs()?.keep(job);
      },
      onAnswered: noteAnswer,
    }),
  };
});
