/*
 * Joins the folder's own records, the review service and the upload of versions into the calls
 * behind a review page. A call reads the record, mostly changes something at the service, and ends
 * in `withVersion`, which makes one status of the service's answer, the moderation record and the
 * local export. Uploads go on in the background after the answer. Asking for the status also takes
 * up interrupted work, with one run at a time for a project, and `share` waits for that run before
 * it reads the record.
 */
import type {
  AccessMode,
  FilesState,
  LinkState,
  ReviewRole,
  ReviewStatus,
  VersionFiles,
} from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { ReviewClient } from '../client/reviewClient.ts';
import { ReviewFailed, isReviewFailure } from '../client/reviewFailed.ts';
import type { ReviewProject } from '../client/wire.ts';
import type { CloudSide } from '../cloudSide.ts';
import { RecordRefused } from '../records/projectFile.ts';
import {
  type ReviewRecord,
  forgetReviewRecord,
  markRemoved,
  readReviewRecord,
  removedProject,
} from '../records/reviewRecord.ts';
import { withShareLock } from '../records/shareLock.ts';
import type { ReadSource, ReadyExport } from '../versions/exportSource.ts';
import { createFilesState } from '../versions/filesState.ts';
import {
  readModeration,
  refreshReviewRequest,
  updateModeration,
  withModeration,
} from '../versions/moderationRecord.ts';
import type { NewVersion, Versions } from '../versions/versions.ts';
import { readVersions } from '../versions/versionRecord.ts';
import { versionState } from '../versions/versionState.ts';
import { withOpenedProject } from './openedProject.ts';
import { createRefusedShares } from './refusedShares.ts';
import { statusOf, unopenedStatus } from './reviewStatus.ts';
import { shareProject } from './shareProject.ts';
import { updateShareSettings } from './shareSettings.ts';
import { SpaceMoveFailed } from '../client/failureWords.ts';
import { closeOldLink, endOldLink, forgetMove, moveLink, planMove, readMove } from './spaceMove.ts';

interface ReviewParts {
  client: ReviewClient;
  cloud: CloudSide;
  sourceOf: ReadSource;
  versions: Versions;
  nameOf: (project: Folder) => Promise<string>;
  ownerEmail: () => string | null;
  /** The name on the page is another one than the project's. */
  onNamed: (project: Folder, name: string) => void;
  pictureOf: (project: Folder, review: ReviewProject) => string | undefined;
}

interface WantedShare {
  /**
   * Null leaves an opened page in the space it has; an id other than the record's starts a move.
   */
  spaceId: string | null;
  /**
   * When undefined, `accessFor` picks 'team' or refuses, but does not choose 'public' by itself.
   */
  audience: AccessMode | undefined;
  /** The export that the person lets go there; null without one. */
  film: ReadyExport | null;
}

/** A project's review page: its link, who may open it, and the film on it. Failures are `ReviewFailed`. */
export function createReviews(parts: ReviewParts) {
  const { client, cloud, sourceOf, versions } = parts;
  const files = createFilesState({ client, cloud });
  const inSlot = createSlots(4);
  /** What goes on by itself, by project. */
  const goingOn = new Map<string, Promise<void>>();
  /** Shares that the service refused to this account: the panel tells why also when it is opened again. */
  const refused = createRefusedShares();

  async function withVersion(project: Folder, review: ReviewProject): Promise<ReviewStatus> {
    const projectId = review.project_id;
    const [known, move] = await Promise.all([readModeration(project, projectId), readMove(project)]);
    // Without a moderation record there is no request to refresh, and the service is not asked.
    const moderation = known && (await refreshReviewRequest(project, client, known));
    const latestReadyVersionId = review.latest_ready_version_id;
    const url = parts.pictureOf(project, review);
    const version = await versionState(
      project,
      { latestReadyVersionId, moderation, projectId },
      { sourceOf, versions },
    );
    // The old link is told only once the folder has changed over; until then the record still
    // names the old project, and its link is the page's own.
    return {
      ...statusOf(review),
      version: { ...version, ...(url && { thumbnail: { url } }) },
      ...(move?.opened && { oldLink: { space: move.fromSpace, stuck: move.stuck } }),
    };
  }

  /** The review project of the folder, as the service has it now. */
  async function read(project: Folder, record: ReviewRecord): Promise<ReviewProject> {
    // Callers must have checked that the record has a `projectId`. A project that is gone at the
    // service is marked in the record, and the failure is thrown on all the same.
    return client.project(record.projectId!).catch(async (failure: unknown) => {
      if (isReviewFailure(failure, 'review_project_removed')) await markRemoved(project, record.projectId!);
      throw failure;
    });
  }

  /** Under way as soon as it is called: a state that is read after that tells it. */
  const upload = (project: Folder, wanted: Omit<NewVersion, 'client'>) =>
    versions.add(project, { ...wanted, client: withModeration(client, project) });
  // Waits for the name first, so unlike with `upload` a state read right after the call may not
  // tell of the version yet.
  const addFilm = async (project: Folder, wanted: Omit<NewVersion, 'client' | 'title'>) =>
    upload(project, { ...wanted, title: await parts.nameOf(project) });

  // What `planMove` and `moveLink` need from here. `share` passes the film the person chose,
  // `goOn` the export that is ready now.
  const movingWith = (film: ReadyExport | null) => ({
    client,
    async whyNot(project: Folder) {
      if (versions.isRunning(project)) return 'version_running' as const;
      return (await sourceOf(project)).state === 'ready' ? null : ('export_first' as const);
    },
    upload: (project: Folder, projectId: string, onUploaded: () => Promise<void>) =>
      addFilm(project, { film, projectId, onUploaded }),
  });

  /** What was interrupted goes on, as far as the person has agreed to it: the same film, to the same page. */
  async function goOn(project: Folder): Promise<void> {
    await versions.resumeHeld(project, withModeration(client, project));
    // Finishes a move that has changed over, if the new page has its film by now; otherwise it
    // does nothing.
    await endOldLink(project, client);
    const move = await readMove(project);
    // Asked after `resumeHeld`, so a version that is running again is not sent a second time by
    // the move. Past this line the move is registered, the folder has not changed over, and the
    // person has not been told of a failure.
    if (!move?.projectId || move.opened || move.failed || versions.isRunning(project)) return;
    const [{ pending }, { ready }] = await Promise.all([readVersions(project), sourceOf(project)]);
    const isSameFilm = ready && pending?.projectId === move.projectId;
    // If the pending version has fingerprint `f1` and the folder now has an export with `f2`,
    // nothing is sent and the move stays as it is.
    if (isSameFilm && pending.body.source_fingerprint === ready.fingerprint)
      await moveLink(project, move, movingWith(ready));
  }

  async function share(project: Folder, { audience, film, spaceId }: WantedShare) {
    // A background run may still be changing the record and the move file that are read next. Its
    // failures are caught before it goes into the map, so this wait does not throw.
    await goingOn.get(pathKey(project));
    const [record, title] = await Promise.all([readReviewRecord(project), parts.nameOf(project)]);
    // With a page in space A, asking for B moves the link, while A or null goes on below as an
    // ordinary share. A page that was never opened has no link to move.
    if (record?.opened && spaceId && spaceId !== record.spaceId) {
      // Nobody would remember the link before the last one.
      await endOldLink(project, client);
      // Still there means that the new page has no ready film yet or that the old link could not
      // be turned off. The move file holds a single old link, so a second move has to wait.
      if ((await readMove(project))?.opened) throw new SpaceMoveFailed('old_link_on', {});
      const moving = movingWith(film);
      // Planning writes and registers nothing, so a forbidden space, missing consent or a missing
      // export stops the move without a trace.
      const move = await planMove(project, { spaceId, audience, title }, moving);
      return withVersion(project, await moveLink(project, move, moving));
    }
    const isNew = !record?.opened;
    const hasStoryboard = await cloud.storyboardReady(project);
    // Looked up for the space the page will be in: the wanted one, else the one in the record.
    const composition = hasStoryboard ? await cloud.compositionFor(project, spaceId ?? record?.spaceId ?? null) : null;
    // Only a first share can go without a film. It then starts no upload below, as there is no
    // export to send.
    const storyboardOnly = isNew && hasStoryboard && (await sourceOf(project)).state !== 'ready';
    const ownerEmail = parts.ownerEmail();
    const review = await shareProject(project, client, {
      ...{ title, spaceId, audience, ownerEmail, composition, storyboardOnly },
    });
    if (!isNew) parts.onNamed(project, title);
    else if (!storyboardOnly && review.sharing_state !== 'taken_down') {
      // Not awaited, but called before `withVersion`, so the status that is returned can already
      // tell of the upload. The share itself has succeeded by now, so a failure here is only
      // logged.
      void upload(project, { title, film }).catch((failure: unknown) =>
        console.warn('[review] first version not started:', failure),
      );
    }
    return withVersion(project, review);
  }
  // A refusal to this account is thrown to the caller and also kept for a minute, for `status` to
  // throw again.
  const shareOrKeep = (project: Folder, wanted: WantedShare) => refused.keep(project, () => share(project, wanted));

  // The move file is what names the old link, so callers run `closeOldLink` before this.
  async function forget(project: Folder) {
    await withShareLock(project, 'review', async () => {
      await forgetReviewRecord(project);
      await forgetMove(project);
    });
  }

  return {
    /** Null for a project without a page. */
    async status(project: Folder): Promise<ReviewStatus | null> {
      const record = await readReviewRecord(project);
      if (record?.removed) throw removedProject();
      if (!record?.projectId) {
        // Throws while a refusal is kept, so null means that there is neither a page nor a recent
        // refusal.
        refused.tell(project);
        return null;
      }
      if (!record.opened) return unopenedStatus(record.projectId);
      // The answer is complete before background work starts and does not wait for it. If the
      // service cannot be read, nothing is started either.
      const status = await withVersion(project, await read(project, record));
      const key = pathKey(project);
      // `finally` runs after `set` even when `goOn` ends quickly, so a finished run does not stay
      // in the map and the next status can start another.
      if (!goingOn.has(key)) {
        const going = goOn(project)
          .catch((failure: unknown) => console.warn('[review] change of space not finished:', failure))
          .finally(() => goingOn.delete(key));
        goingOn.set(key, going);
      }
      return status;
    },
    share: shareOrKeep,
    /** Throws why this account could not share the project a moment ago. */
    tellRefused: refused.tell,
    forgetRefused: refused.forget,
    /** For a page that this account cannot manage, or that is gone, the project gets one of its own. */
    async shareHere(project: Folder, wanted: Omit<WantedShare, 'spaceId'>): Promise<ReviewStatus> {
      // A record that is refused counts as none and leads to a new page. Any other failure stops
      // here, before something is forgotten.
      const record = await readReviewRecord(project).catch((failure: unknown) => {
        if (!(failure instanceof RecordRefused)) throw failure;
        return undefined;
      });
      const isOurs =
        record?.projectId &&
        !record.removed &&
        (await client.project(record.projectId).then(
          () => true,
          (failure: unknown) => {
            // These three say that the page is out of reach for this account. Another failure,
            // such as a 503, is thrown, because a passing outage must not cost the folder its
            // record.
            if (failure instanceof ReviewFailed && [403, 404, 410].includes(failure.status)) return false;
            throw failure;
          },
        ));
      if (!isOurs) {
        await closeOldLink(project, client);
        await forget(project);
      }
      // Without a space id this cannot turn into a move.
      return shareOrKeep(project, { ...wanted, spaceId: null });
    },
    /** The latest export goes up while the answer is already there. */
    async addVersion(project: Folder, film: ReadyExport | null, files?: VersionFiles): Promise<ReviewStatus> {
      const record = await readReviewRecord(project);
      if (record?.removed) throw removedProject();
      if (!record?.projectId) throw new ReviewFailed(404, 'not_shared');
      // `read` throws for a removed project, so no upload starts for one.
      const [review, title] = await Promise.all([read(project, record), parts.nameOf(project)]);
      void upload(project, { title, film, files }).catch((failure: unknown) => noteError(failure, 'reviewVersion'));
      return withVersion(project, review);
    },
    async requestReview(project: Folder): Promise<ReviewStatus> {
      return withOpenedProject(project, undefined, async (projectId) => {
        const rejected = (await readModeration(project, projectId))?.rejected;
        if (!rejected) throw new ReviewFailed(409, 'review_not_available');
        await client.askReview(projectId, rejected.videoId);
        // Written only after the service has taken the request; if it fails, the rejection stays
        // as it was and the person can ask again.
        const asked = { ...rejected, reviewRequest: 'requested' as const };
        await updateModeration(project, projectId, () => ({ rejected: asked }));
        return withVersion(project, await client.project(projectId));
      });
    },
    async setAccess(project: Folder, change: { access: AccessMode } | { role: ReviewRole }): Promise<ReviewStatus> {
      return withOpenedProject(project, undefined, async (projectId) => {
        await updateShareSettings(client, projectId, change);
        // After a move the old page may still be open to people, so stopping to share has to reach
        // that link too.
        if ('access' in change && change.access === 'private') {
          await closeOldLink(project, client);
          track('desktop_share_link_off', { how: 'stop_sharing' });
        }
        return withVersion(project, await client.project(projectId));
      });
    },
    async linkOff(project: Folder): Promise<ReviewStatus> {
      return withOpenedProject(project, undefined, async (projectId) => {
        await client.linkOff(projectId);
        await closeOldLink(project, client);
        track('desktop_share_link_off', { how: 'switch' });
        return withVersion(project, await client.project(projectId));
      });
    },
    async filesState(project: Folder): Promise<FilesState> {
      const record = await readReviewRecord(project);
      if (!record?.projectId || !record.opened) return { at: 'off' };
      const review = await read(project, record);
      // Passed as a function, so the version is worked out only if `files` asks for it.
      return files.state(project, async () => (await withVersion(project, review)).version!);
    },
    /** Removes it for everyone. `projects` are the folders that may belong to it. */
    async remove(projectId: string, projects: Folder[]): Promise<void> {
      const records = projects.map(async (project) => {
        // A folder whose record cannot be read counts as not belonging to the project and keeps
        // its files.
        const record = await readReviewRecord(project).catch(() => undefined);
        return record?.projectId === projectId ? [project] : [];
      });
      const shown = (await Promise.all(records)).flat();
      // Old links go first: the move files that name them are removed at the end. One that stays
      // on stops everything before the project is removed.
      for (const project of shown)
        if (!(await closeOldLink(project, client))) throw new ReviewFailed(503, 'old_link_on');
      // Already removed is as good as done, so a repeated call still gets to forgetting the
      // records.
      await client.removeProject(projectId).catch((failure: unknown) => {
        if (!isReviewFailure(failure, 'review_project_removed')) throw failure;
      });
      for (const project of shown) await forget(project);
    },
    /** Those that cannot be read are left out. */
    async linkStates(projectIds: string[]): Promise<Record<string, LinkState>> {
      const states = projectIds.map((id) =>
        inSlot(async () => [id, linkStateOf(await client.project(id))] as const).catch(() => undefined),
      );
      return Object.fromEntries((await Promise.all(states)).filter((one) => one !== undefined));
    },
  };
}

/**
 * Only a link that is on tells its access mode; a project that is merely registered is told as
 * off.
 */
function linkStateOf({ sharing_state, share }: ReviewProject): LinkState {
  switch (sharing_state) {
    case 'on':
      return { state: 'on', access: share.access_mode };
    case 'taken_down':
      return { state: 'taken-down' };
    case 'paused':
      return { state: 'paused' };
    case 'off':
    case 'registered':
      return { state: 'off' };
  }
}
