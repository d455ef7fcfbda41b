/*
 * Builds all that review pages need for one host: the service client, access checks, versions and
 * their uploads, links, titles and page pictures. Every read of the account's access goes through
 * one function, which also notes the service's origin and the person's email for parts that need
 * them without waiting. Account events drop what was remembered for the former sign-in, and a
 * sign-in starts matching page titles with project names. Most parts are handed functions and not
 * values, so they see the account as it is at the time of the call.
 */
import { createReviewClient } from '@vantora/sharing/client/reviewClient.ts';
import { createCloudSide } from '@vantora/sharing/cloudSide.ts';
import { createReviewGuard } from '@vantora/sharing/links/guard.ts';
import { createPagePictures } from '@vantora/sharing/links/pagePicture.ts';
import { createReviews } from '@vantora/sharing/links/reviews.ts';
import { createTitleSync } from '@vantora/sharing/links/titleSync.ts';
import { setReviewSite } from '@vantora/sharing/records/reviewRecord.ts';
import { createSourceReader } from '@vantora/sharing/versions/exportSource.ts';
import { createOriginCheck } from '@vantora/sharing/versions/uploadOrigins.ts';
import { createVersions } from '@vantora/sharing/versions/versions.ts';
import { reviewProjectLookups } from '@vantora/projects/workspaces/reviewLookups.ts';
import { signedInSpace } from '@vantora/sync/engine/serviceReads.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { basename } from 'node:path';
import { createFreshPresses } from '../agents/freshPresses.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { projectsOf } from '../projects/projectService.ts';
import { syncOf } from '../sync/syncService.ts';
import { studioOf } from '../studio/studioService.ts';
import { createReviewAccess } from './reviewAccess.ts';

/** Review pages of the person's projects. */
export const sharingOf = oncePerApp((host: Host, env: NodeJS.ProcessEnv = process.env) => {
  const { emit, joints, mainWindow, paths } = host;
  const { recents } = projectsOf(host);
  const presses = createFreshPresses();
  mainWindow.onInput(presses.hear);
  // A press counts only for the document it was made in, so it is forgotten when the page loads
  // anew, crashes or closes.
  mainWindow.onPageGone(presses.forget);
  const account = () => joints.ask('account');
  setReviewSite(account()?.backend ?? 'prod');
  /** Of the last call: where the service itself runs, and as whom the person is signed in. */
  let last: { service: string; email: string | null } | undefined;
  // Besides answering, this replaces what is known of the last call. Without an account that
  // becomes undefined, so no former email or service lingers.
  async function readAccess(refused?: string) {
    const access = await account()?.readAccess(refused);
    last = access && { service: new URL(access.zentrikApi).origin, email: access.named };
    return access;
  }

  const client = createReviewClient(readAccess);
  // A failed read counts as having no owner here, and does not fail the access check.
  const access = createReviewAccess({ client, owner: async () => (await readAccess().catch(() => undefined))?.owner });
  let signIns = 0;
  joints.hear('account', () => {
    // Every account event counts, not just a sign-in. The review lookups below take this number as
    // their generation, which sets answers from before the event apart from later ones.
    signIns++;
    access.forget();
    // This constant is declared further down, so the hearer may run only after the whole setup has
    // gone through.
    reviews.forgetRefused();
  });

  // A project that is missing from the recent ones goes by the name of its folder.
  const nameOf = async (project: Folder) => (await recents.find(project))?.name ?? basename(project);
  const { signatureOf } = studioOf(host);
  const sourceOf = createSourceReader(signatureOf);
  const findReview = reviewProjectLookups({ generation: () => signIns, find: client.reviewOf });
  const currentSpace = async () => signedInSpace((await account()?.workspaces()?.spaces()) ?? []);
  const cloud = createCloudSide({
    signatureOf,
    // A space without storyboards gives the same answer as no space at all: undefined.
    async storyboardSpace() {
      const space = await currentSpace();
      return space?.storyboards ? space.space_id : undefined;
    },
    // The sync service is looked up at the call, so setting up sharing does not set up syncing.
    engine: () => syncOf(host).engine(),
    findReview: async (spaceId, compositionId) => (await findReview(spaceId, compositionId))?.project_id ?? null,
  });
  // The channel's own setting comes first. The environment variable is read only when the app is
  // not packaged, and local places are allowed only then, too.
  const mayPutTo = createOriginCheck(
    CHANNEL.reviewStorage ?? (paths.packaged ? '' : (env.VANTORA_REVIEW_STORAGE ?? '')),
    { local: !paths.packaged },
  );
  const versions = createVersions({
    sourceOf,
    // Unless the access check allows files to be shared, there is no snapshot and the cloud side
    // is not asked for one.
    snapshotFor: async (...film) => ((await access.shareFiles()) ? cloud.snapshotFor(...film) : null),
    mayPutTo,
    isWatched: (project) => joints.ask('projects')?.isWatched(project) ?? false,
    onProgress: (projectPath, exporting) => emit('review:progress', { projectPath, exporting }),
    // The event tells the kind of version and not which project it was; the path is ignored on
    // purpose.
    onAdded: (_project, { files, first, fromReview }) =>
      track('desktop_share_version_added', {
        content: files ? 'files' : 'video_only',
        version: first ? 'first' : 'later',
        ...(fromReview && { from_review: true }),
      }),
  });
  const titles = createTitleSync({
    client,
    localProjects: async () => (await recents.read()).map(({ name, path }) => ({ project: path, name })),
  });
  host.cleanup.add(titles.stop);
  const reviews = createReviews({
    ...{ client, cloud, sourceOf, versions, nameOf },
    // This is null until access has been read once, and again when there is no account.
    ownerEmail: () => last?.email ?? null,
    onNamed: (project, name) => void titles.named(project, name),
    pictureOf: createPagePictures({
      service: () => last?.service,
      onRead: (projectPath) => emit('review:progress', { projectPath, exporting: null, thumbnail: true }),
    }),
  });

  /** Review pages bear their projects' names. */
  async function matchNames() {
    // The second question is asked only of somebody who is signed in. Titles are left alone unless
    // both answers are yes.
    if ((await account()?.signedIn()) && (await access.enabled())) await titles.reconcile();
  }
  // Nobody waits for this, so a failure has to end here: it is reported and logged, and sharing
  // goes on without the match.
  const startMatching = () =>
    void matchNames().catch((failure: unknown) => {
      noteError(failure, 'review-title-reconcile');
      console.warn('[review] name reconciliation failed:', failure);
    });
  // This one is for a person who is signed in already; the hearer below serves those who sign in
  // later.
  startMatching();
  joints.hear('account', ({ state }) => {
    if (state === 'signed-in') startMatching();
  });

  return {
    client,
    readAccess,
    /** Whether films may go there. */
    mayPutTo,
    access,
    cloud,
    sourceOf,
    nameOf,
    startMatching,
    service: () => last?.service,
    guard: createReviewGuard({ isOn: access.enabled }),
    /** The person has just pressed something in that window. */
    async takePress(windowId: string): Promise<boolean> {
      // The call may overtake the press that caused it, so the presses so far are awaited first.
      await mainWindow.heard();
      // The window is compared first, so a call from another window does not use up a press made
      // in the main one.
      return windowId === mainWindow.current?.id && presses.take();
    },
    /** Where projects go that the person shares or syncs for the first time. */
    signedInSpace: async () => (await currentSpace())?.space_id,
    reviews,
  };
});

export type Sharing = ReturnType<typeof sharingOf>;
