/*
 * Answers the page's calls about review links, from sharing and invitations to removal and
 * projects shared by others. A call typically checks the folder, validates the page's arguments
 * with zod, asks the person where a film leaves or access widens, and then leaves the work to the
 * sharing services. Calls that may change which page a project has report it through `onChanged`
 * without waiting for it. The links of shared projects are kept between calls: the listing fills
 * them and the opening reads them.
 */
import { shareFailureText } from '@vantora/sharing/client/failureWords.ts';
import { isFinal, ReviewFailed } from '@vantora/sharing/client/reviewFailed.ts';
import { destinationOf, readSpaces } from '@vantora/sharing/links/destinations.ts';
import { reviewOff } from '@vantora/sharing/links/guard.ts';
import { withOpenedProject } from '@vantora/sharing/links/openedProject.ts';
import { readShared } from '@vantora/sharing/links/sharedCards.ts';
import { isWebPage } from '@vantora/sharing/links/webPage.ts';
import { readReviewRecord } from '@vantora/sharing/records/reviewRecord.ts';
import type { ReadyExport } from '@vantora/sharing/versions/exportSource.ts';
import type { reviewBridge } from '@vantora/studio-contracts/bridge/areas/review.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import {
  type AccessMode,
  type GrantOperation,
  NOT_REMOVED,
  NOT_UPLOADED,
  NOT_WIDENED,
  type ReviewGrant,
  type SharedCard,
} from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import type { Host } from '../host.ts';
import { openAsGuest } from './reviewerWindow.ts';
import { projectsOf } from '../projects/projectService.ts';
import { askInWindow } from '../shell/askInWindow.ts';
import { shareOpeningOf } from './shareOpening.ts';
import type { Sharing } from './sharingService.ts';
import { syncOf } from '../sync/syncService.ts';
import { confirmRemoval } from '../sync/confirmRemoval.ts';
import { uploadQuestion } from './uploadQuestion.ts';

const accessMode = z.enum(['private', 'public', 'team', 'invite']);
const role = z.enum(['viewer', 'commenter', 'editor']);
const versionFiles = z.enum(['required', 'none']).optional();
const id = z.string().min(1).max(200);
/**
 * Strict objects make a change either one of access or one of role: `{ access, role }` together
 * matches neither and is refused.
 */
const accessChange = z.union([z.strictObject({ access: accessMode }), z.strictObject({ role })]);
const newGrant: z.ZodType<GrantOperation> = z.object({
  client_operation_id: id,
  email: z.string().max(320),
  role,
  expected_revision: z.number().int().nullable(),
});
const grantChange = z.object({ role, expected_revision: z.number().int() });

/**
 * Fills in what the service may leave out: a missing `can_revoke` counts as true, and a missing
 * `revoked_at` becomes null.
 */
const grantOf = ({ can_revoke = true, revoked_at, ...grant }: ReviewGrant): ReviewGrant => ({
  ...grant,
  ...{ can_revoke, revoked_at: revoked_at ?? null },
});

/** What pages ask about review links. Whatever sends a film away, or shows it to more people, asks the person here. */
export function buildReviewHandlers(
  host: Host,
  sharing: Sharing,
  /** The project has another review page than before, or none. */
  onChanged: (project: Folder) => Promise<void>,
): Handlers<typeof reviewBridge> {
  const { access, client, guard, reviews, sourceOf } = sharing;
  const { open, recents } = projectsOf(host);
  const spaceParts = { client, signedInSpace: sharing.signedInSpace };
  /** Links of what others have shared, by the id that their card bears. */
  let shared: ReturnType<typeof readShared>['links'] = new Map();

  // The path is checked before the guard is entered, so a refused path fails as itself, and `work`
  // gets the checked project.
  const guarded = async <Result>(path: Folder, work: (project: Folder) => Promise<Result>) => {
    const project = await open.check(path);
    return guard.guarded(project, () => work(project));
  };
  const listed = <Result>(work: () => Promise<Result>) =>
    guard.withFallback("Couldn't read your shared projects. Try again.", work);
  // Runs work on a grant with the project id that `withOpenedProject` hands on, after the id from
  // the page has passed the length check.
  const grants = <Result>(path: Folder, reviewProject: unknown, work: (projectId: string) => Promise<Result>) =>
    guarded(path, (project) => withOpenedProject(project, id.parse(reviewProject), work));

  /** Answers the film that the person lets go: null where there is none, nothing after a no. */
  async function agreedFilm(
    event: CallEvent,
    project: Folder,
    mode?: AccessMode,
  ): Promise<ReadyExport | null | undefined> {
    // Callers must tell the two empty answers apart: null means no finished export and lets them
    // go on without a film, undefined means that the person said no.
    const { ready } = await sourceOf(project);
    if (!ready) return null;
    const forAll = mode === 'public' ? ', where anyone with the link can watch it' : '';
    const destination = `this project's review page on Zentrik${forAll}`;
    // Fresh means exported since this module was loaded. `startedAt` stands at the end of the
    // file, which works because it is read only when a call comes in.
    const isFresh = ready.exportedAt > startedAt;
    if (!(await askInWindow(host, event, uploadQuestion({ film: ready, destination, isFresh })))) return undefined;
    // What was agreed to is this film, not one that has taken its place meanwhile.
    const now = (await sourceOf(project)).ready;
    // The question can stay open for long, so the source is read again. Both file and time must
    // match, as a new export may be written to the same file.
    if (now?.file === ready.file && now.exportedAt === ready.exportedAt) return ready;
    throw new Refusal('The video was exported anew while you were asked. Nothing was uploaded: try again.');
  }
  // Like `agreedFilm`, but a no ends the call with a refusal. With a film and mode `public`, the
  // upload question already says that anyone can watch, so no second question follows. Without a
  // film that question was not asked, hence `confirmPublic`.
  async function confirmUpload(event: CallEvent, project: Folder, mode?: AccessMode): Promise<ReadyExport | null> {
    const film = await agreedFilm(event, project, mode);
    if (film === undefined) throw new Refusal(NOT_UPLOADED);
    // The page may show the storyboard already.
    if (film === null && mode === 'public') await confirmPublic(event, project);
    return film;
  }

  // Maps review project ids to the recent folders that hold them. Folders whose record is
  // unreadable, removed or without an id are skipped. If two folders bear the same id, the later
  // one in the list wins.
  async function localProjects(): Promise<Record<string, Folder>> {
    const found = (await recents.read()).map(async ({ path }) => {
      const record = await readReviewRecord(path).catch(() => undefined);
      return record?.projectId && !record.removed ? [[record.projectId, path] as const] : [];
    });
    return Object.fromEntries((await Promise.all(found)).flat());
  }

  return {
    'review:enabled': access.enabled,
    'review:shareFiles': access.shareFiles,
    'review:status': (_event, path) => guarded(path, reviews.status),
    'review:issue': async (_event, path) => guard.issue(await open.check(path)),
    'review:refusal': async (_event, path) => guard.refusal(await open.check(path)),
    'review:filesState': async (_event, path) => {
      // The account's right is asked first, so without it the state of the files is not looked up.
      const project = await open.check(path);
      return (await access.shareFiles()) ? reviews.filesState(project) : { at: 'off' };
    },
    'review:storyboardReady': async (_event, path) => sharing.cloud.storyboardReady(await open.check(path)),

    'review:spaces': () => guard.guarded(null, () => readSpaces(spaceParts)),
    'review:destination': (_event, path) =>
      guarded(path, async (project) => {
        reviews.tellRefused(project);
        return destinationOf(project, spaceParts);
      }),
    'review:share': (event, path, workspaceId, audience) =>
      guarded(path, async (project) => {
        // Both arguments are parsed before anything is asked or sent. A missing space becomes
        // null, which `reviews.share` gets as it is.
        const [space, mode] = [id.nullish().parse(workspaceId) ?? null, accessMode.optional().parse(audience)];
        // A status that cannot be read counts as no page, which leads to the upload question below
        // rather than to a silent change.
        const now = await reviews.status(project).catch(() => null);
        let film: ReadyExport | null = null;
        // A film is asked for when a space is named, or when the page is missing or not opened
        // yet. Otherwise it stays null. For a page without a link the wanted mode counts, or else
        // the one it has: with access `public` and no audience given, the person is still asked.
        if (space || !now || now.unopened) film = await confirmUpload(event, project, mode);
        else if (!now.url && (mode ?? now.access) === 'public') await confirmPublic(event, project);
        const status = await reviews.share(project, { spaceId: space, audience: mode, film });
        // Not awaited: the page gets its status at once, and the feed catches up on its own.
        void onChanged(project);
        return status;
      }),
    'review:shareHere': (event, path, audience) =>
      guarded(path, async (project) => {
        const mode = accessMode.optional().parse(audience);
        // Unlike `review:share`, this asks about the upload whatever the page's present status is.
        const film = await confirmUpload(event, project, mode);
        const status = await reviews.shareHere(project, { audience: mode, film });
        void onChanged(project);
        return status;
      }),
    'review:addVersion': (event, path, files) =>
      guarded(path, async (project) => {
        const film = await agreedFilm(event, project);
        // A null film goes on to `addVersion` as well. Only a no skips it, and then the present
        // status is returned, so that declining is not an error for the page.
        if (film !== undefined) return reviews.addVersion(project, film, versionFiles.parse(files));
        const status = await reviews.status(project);
        if (!status) throw new ReviewFailed(404, 'not_shared');
        return status;
      }),
    'review:requestReview': (_event, path) => guarded(path, reviews.requestReview),
    'review:setAccess': (event, path, change) =>
      guarded(path, async (project) => {
        const wanted = accessChange.parse(change);
        // Only opening to everyone needs a yes here. Role changes and the other access modes go
        // straight through.
        if ('access' in wanted && wanted.access === 'public') await confirmPublic(event, project);
        return reviews.setAccess(project, wanted);
      }),
    'review:linkOff': (_event, path) => guarded(path, reviews.linkOff),
    'review:viewAsGuest': (_event, path) =>
      guarded(path, async (project) => {
        // No page and a page without a link end alike, since a guest has no address to visit in
        // either case.
        const { url } = (await reviews.status(project)) ?? {};
        if (!url) throw new ReviewFailed(404, 'not_shared');
        await openAsGuest(host, url, sharing.service());
      }),

    'review:grants': (_event, path, projectId) =>
      grants(path, projectId, async (review) => ({ items: (await client.grants(review)).items.map(grantOf) })),
    // A failed invitation comes back as a value with its text, and `final` carries what `isFinal`
    // says of the failure. A bad grant, a bad project id or switched-off reviews still throw, as
    // they are found before the `catch` applies.
    async 'review:createGrant'(_event, path, grant, projectId) {
      const project = await open.check(path);
      const wanted = newGrant.parse(grant);
      if (!(await access.enabled())) throw reviewOff();
      return withOpenedProject(project, id.parse(projectId), async (review) => ({
        grant: grantOf(await client.createGrant(review, wanted)),
      })).catch((failure: unknown) => {
        console.warn('[review] invitation failed:', (failure as Error).message);
        const failed = shareFailureText(failure, "Couldn't invite this address. Try again.");
        return { failure: failed, final: isFinal(failure) };
      });
    },
    'review:updateGrant': (_event, path, grantId, change, projectId) =>
      grants(path, projectId, async (review) =>
        grantOf(await client.updateGrant(review, id.parse(grantId), grantChange.parse(change))),
      ),
    'review:revokeGrant': (_event, path, grantId, projectId) =>
      grants(path, projectId, (review) => client.revokeGrant(review, id.parse(grantId))),

    'review:managementSpaces': () => listed(() => readSpaces(spaceParts)),
    'review:listProjects': (_event, workspaceId, cursor) =>
      listed(async () => {
        // An absent or empty cursor is passed on unchanged, anything else as text.
        const page = await client.listProjects(id.parse(workspaceId), cursor && String(cursor));
        return {
          items: page.items.map(({ created_at, latest_ready_thumbnail, project_id, title }) => ({
            ...{ created_at, project_id, title: title || 'Untitled project' },
            poster_url: latest_ready_thumbnail?.url ?? null,
          })),
          review_entitlements: page.review_entitlements,
          paging: { ...(page.next_cursor && { next: page.next_cursor }) },
        };
      }),
    'review:localProjects': () => listed(localProjects),
    'review:linkStates': (_event, ids) => listed(() => reviews.linkStates(id.array().max(200).parse(ids))),
    'review:openProjectPage': (_event, projectId) =>
      guard.withFallback("Couldn't open this review page. Try again.", async () => {
        // The address comes from the service's answer and is opened only if `isWebPage` accepts it
        // for the service in use. A missing one is tested as empty text.
        const address = (await client.project(id.parse(projectId))).authenticated_review_url ?? '';
        if (!isWebPage(address, sharing.service())) throw new ReviewFailed(502, 'malformed_review_page');
        await host.openExternal(address);
      }),
    async 'review:removeProject'(event, projectId, path) {
      const review = id.parse(projectId);
      // The path is optional, because a review project can be removed from a list without a local
      // folder being known.
      const project = path === undefined ? undefined : await open.check(path);
      if (!(await access.enabled())) throw reviewOff();
      // The title serves the question alone. If it cannot be read, the question uses general words
      // and the removal can still go on.
      const title = await client.project(review).then(
        (read) => read.title.trim(),
        () => '',
      );
      const isMeant = await confirmRemoval(host, event, { kind: 'review', name: title || 'this review project' });
      if (!isMeant) throw new Refusal(NOT_REMOVED);
      // Without a path every recent folder is handed over, since any of them may hold the record
      // of this page. For two recents, both go to `remove` and both are reported below, once the
      // removal has succeeded.
      const folders = project ? [project] : (await recents.read()).map((one) => one.path);
      await guard.withFallback("Couldn't remove this review project. Try again.", async () =>
        reviews.remove(review, folders),
      );
      for (const folder of folders) void onChanged(folder);
    },

    // Must run before `review:openShared`, which knows only the links that the latest listing left
    // in `shared`.
    async 'review:sharedWithMe'() {
      if (!(await access.enabled())) return { at: 'off' };
      return listed(async () => {
        const read = readShared(await client.sharedWithMe(), sharing.service());
        // The map is replaced, not merged, so a project that is no longer listed cannot be opened
        // by an old card.
        shared = read.links;
        // Without a sync engine `here` is undefined, and the cards go out without a local folder.
        const here = await (await syncOf(host).engine())?.cloud.sharedHere();
        const withPlace = (card: SharedCard): SharedCard => {
          const projectPath = here?.get(card.projectId);
          return projectPath === undefined ? card : { ...card, projectPath };
        };
        return { ...read.list, projects: read.list.projects.map(withPlace) };
      });
    },
    'review:openShared': (_event, card) =>
      guard.withFallback("Couldn't open this shared project. Try again.", async () => {
        // Only the id is taken from the page's card. Link and rights come from the kept listing,
        // so a card with an altered link changes nothing. An id that was not listed gets the same
        // refusal as a link that is off.
        const known = shared.get(id.parse(card?.projectId));
        if (!known?.link) throw new Refusal("This project's link is off. Ask its owner to share it again.");
        // A card that Studio cannot open goes to the browser, and does so before the right to
        // shared files is asked, which matters only for opening here.
        if (!known.card.canOpenInStudio) return host.openExternal(known.link.url);
        if (!(await access.shareFiles()))
          throw new Refusal('Opening shared projects in Studio is off for this account.');
        const link = { token: known.link.token, versionId: null, handoffId: null };
        await shareOpeningOf(host).open(link, { fromList: true });
      }),
  };

  /** Anyone who comes by the link would see the film, and a script can ask for that as well as the person. */
  async function confirmPublic(event: CallEvent, project: Folder): Promise<void> {
    // For a window, a press that `takePress` confirms stands for the yes. Any other sender is
    // asked, so a script cannot pass on the strength of a press.
    if (event.sender.kind === 'window' && (await sharing.takePress(event.sender.windowId))) return;
    const isMeant = await askInWindow(host, event, {
      message: `Let anyone with the link open “${await sharing.nameOf(project)}”?`,
      detail: 'Nobody has to sign in. You can change this at any time.',
      yes: 'Open to Anyone',
    });
    if (!isMeant) throw new Refusal(NOT_WIDENED);
  }
}

/**
 * Taken once when the module loads, and compared with export times in `agreedFilm`.
 */
const startedAt = Date.now();
