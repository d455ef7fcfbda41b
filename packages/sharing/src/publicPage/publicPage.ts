/*
 * Puts a copy of a project behind a public link, tells how that link stands, and ends it.
 * Publishing goes one way: capture the manifest, pack it, ask for an upload grant, send the
 * archive, register its key, and last write `share.json` with the link and the hash of each file.
 * `status` compares those hashes with a fresh capture to count what has changed since. The record
 * changes only after the service has agreed, so a failed call leaves it as it was.
 */
import type { Publishing, ShareState } from '@vantora/studio-contracts/bridge/areas/share.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Capture, SyncManifest } from '@vantora/sync/records.ts';
import { upload } from '@vantora/system/http/upload.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { z } from 'zod';
import { nowAndThen } from '../client/nowAndThen.ts';
import { isWebPage } from '../links/webPage.ts';
import { projectFile } from '../records/projectFile.ts';
import { withShareLock } from '../records/shareLock.ts';
import { packProject, type PackedProject } from './packProject.ts';
import type { ShareCall } from './shareCall.ts';
import { ShareLinkFailed, refusedUpload } from './shareLinkFailed.ts';

const uploads = '/v1/vantora/project-uploads';
const projects = '/v1/vantora/projects';

/** The public page of a project, and the files that it shows. `link` is null once it was stopped. */
const record = z.object({
  projectId: z.string().min(1),
  link: z
    .object({ url: z.string(), sharedAt: z.number(), files: z.record(z.string(), z.string()) })
    .nullable()
    .catch(null),
});
/**
 * A damaged `link` alone reads as null, which keeps the `projectId` usable; a damaged `projectId`
 * or broken JSON makes `read` throw.
 */
const file = projectFile('share.json', record);

/**
 * Header names are lower-cased so that a `Content-Type` from the service replaces the default
 * instead of standing beside it. Values that aren't strings are dropped.
 */
const grant = z
  .object({
    upload_url: z.string(),
    upload_key: z.string(),
    upload_headers: z.record(z.string(), z.unknown()).catch({}),
    content_type: z.string().optional(),
  })
  .transform(({ content_type = 'application/zip', upload_headers, upload_key: key, upload_url: url }) => ({
    ...{ key, url },
    headers: {
      'content-type': content_type,
      ...Object.fromEntries(
        Object.entries(upload_headers).flatMap(([name, value]) =>
          typeof value === 'string' ? [[name.toLowerCase(), value]] : [],
        ),
      ),
    },
  }));
const published = z.object({ project_id: z.string().min(1), url: z.string() });

interface PublicPageParts {
  call: ShareCall;
  /** What of the project travels. */
  capture: (project: Folder) => Promise<Capture>;
  /** The host name of the maker's site, for the person. */
  site: string;
  service: () => string | undefined;
  /**
   * Gets null once a publish has ended, also when it failed.
   */
  onProgress: (project: Folder, publishing: Publishing | null) => void;
}

/** Public pages, from which anyone who has the link gets a copy of the project. */
export function createPublicPages({ call, capture, onProgress, service, site }: PublicPageParts) {
  // Publishes under way in this process, by `pathKey`, with their latest progress. `status`
  // reports them; `publish` and `stop` refuse while there is one.
  const running = new Map<string, Publishing>();

  function show(project: Folder, publishing: Publishing) {
    running.set(pathKey(project), publishing);
    onProgress(project, publishing);
  }

  // Gives the manifest only when the project is at rest: an open agent turn or a locked project
  // throws `busy`, since files could still be changing.
  async function captured(project: Folder): Promise<SyncManifest> {
    const state = await capture(project);
    if (state.at === 'captured') {
      const { agentTurnOpen, projectLocked } = state.settled;
      if (!agentTurnOpen && !projectLocked) return state.manifest.document;
      throw new ShareLinkFailed('An agent is working in this project. Share it when that is done.', 'busy');
    }
    if (state.at === 'too-big') throw new ShareLinkFailed('This project is too large for a public page.', 'too-big');
    const [problem] = state.problems;
    throw new ShareLinkFailed(`“${problem?.path}” can't be shared. Rename or remove it, then try again.`, 'files');
  }

  // Null means neither a link nor a publish under way. During a first publish the link is null and
  // only `publishing` is filled.
  async function status(project: Folder): Promise<ShareState | null> {
    const publishing = running.get(pathKey(project)) ?? null;
    const { link } = (await file.read(project)) ?? {};
    if (!link) return publishing && { link: null, publishing };
    // A project that can't be captured now still has its link, so the failure is swallowed and 0
    // changes are reported.
    const now = await captured(project).catch(() => undefined);
    const changedFiles = now ? countChanges(link.files, now) : 0;
    return { link: { url: link.url, sharedAt: link.sharedAt, changedFiles }, publishing };
  }

  // Gets a grant for exactly this size and hash, puts the archive at its address, and answers the
  // key by which `publish` names the upload to the service.
  async function send(project: Folder, archive: PackedProject): Promise<string> {
    const offline = `Couldn't reach ${site}, so nothing was shared. Try again.`;
    const order = { bytes: archive.size, sha256: archive.sha256, content_type: 'application/zip' };
    const given = grant.safeParse(await call('POST', uploads, order, { offline }));
    // Checked before the first byte leaves, so a grant with an unfit address sends nothing.
    if (!given.success || !mayPutTo(given.data.url)) throw refusedUpload();
    const { headers, key, url } = given.data;
    const total = archive.size;
    const onProgress = nowAndThen(total, (sent) => show(project, { sent, total }));
    const put = await upload(url, archive, { headers, onProgress }).catch((failure: unknown) => {
      console.warn('[share] upload failed:', (failure as Error).message);
      throw new ShareLinkFailed(offline, 'offline', failure);
    });
    // `put` is the status of the answer. Anything from 300 up counts as refused: 302 just like
    // 403.
    if (put < 300) return key;
    console.warn('[share] upload refused:', put);
    throw refusedUpload();
  }

  return {
    status,
    // Goes by the record alone and doesn't ask the service.
    isLive: async (project: Folder) => Boolean((await file.read(project))?.link),

    /** Makes the page, or shows the project there as it is now. */
    async publish(project: Folder, title: string): Promise<ShareState | null> {
      // No await stands between this check and `show`, so two calls in the same process can't both
      // get past it.
      if (running.has(pathKey(project))) throw new ShareLinkFailed('This project is being shared already.', 'busy');
      // The size isn't known until the archive is packed, hence a total of 0.
      show(project, { sent: 0, total: 0 });
      const folder = await mkdtemp(join(tmpdir(), 'vna-share-'));
      try {
        // `running` is known to this process only; the lock keeps other copies of the app out from
        // the capture to the written record.
        await withShareLock(project, 'operation', async () => {
          const manifest = await captured(project);
          const archive = await packProject(project, manifest, { archive: join(folder, 'project.zip'), name: title });
          const upload_key = await send(project, archive);
          // A stopped share still has its `projectId` here, so sharing again names the same
          // project to the service. Without a record no `project_id` is sent.
          const before = await file.read(project);
          const body = { title, upload_key, ...(before && { project_id: before.projectId }) };
          const offline = `Couldn't reach ${site}, so the link is as it was. Try again.`;
          const { project_id: projectId, url } = published.parse(await call('POST', projects, body, { offline }));
          // The address is checked before it is kept, since `status` later hands it out as the
          // link.
          if (!isWebPage(url, service())) throw refusedUpload();
          // Kept as path to hash, the form in which `countChanges` looks files up.
          const files = Object.fromEntries(manifest.files.map(({ path, sha256 }) => [path, sha256]));
          await file.write(project, { projectId, link: { url, sharedAt: Date.now(), files } });
        });
      } finally {
        // Has to come before the `status` call below, which would otherwise still report this
        // publish as under way.
        running.delete(pathKey(project));
        onProgress(project, null);
        await rm(folder, { recursive: true, force: true });
      }
      return status(project);
    },

    async stop(project: Folder): Promise<ShareState> {
      if (running.has(pathKey(project)))
        throw new ShareLinkFailed('Wait for the share to finish, then stop it.', 'busy');
      // Without a link there is nothing to end, and the work returns without a call. The link is
      // looked up inside the lock, so that a publish from another copy of the app is either
      // finished or not begun.
      await withShareLock(project, 'operation', async () => {
        const now = await file.read(project);
        if (!now?.link) return;
        await call(
          'POST',
          `${projects}/${encodeURIComponent(now.projectId)}/unshare`,
          {},
          {
            offline: `Couldn't reach ${site}, so the link still works. Try again.`,
            notTheirs: `${site} doesn't know this link as this account's, so it can't stop it. Sign in with the account that shared it.`,
          },
        );
        // Written only after the service has agreed; a failed call throws first and the link stays
        // on record. The `projectId` is kept for the next publish.
        await file.write(project, { projectId: now.projectId, link: null });
      });
      return { link: null, publishing: null };
    },

    /** A page of the earlier way to share still opens. Whatever goes wrong with the question counts as no. */
    async oldLinkLive(project: Folder): Promise<boolean> {
      const now = await file.read(project).catch(() => undefined);
      if (!now) return false;
      return call('GET', `${projects}/${encodeURIComponent(now.projectId)}/public`, undefined, { offline: '' }).then(
        () => true,
        () => false,
      );
    },
    /** False: there was none. */
    async stopOldLink(project: Folder): Promise<boolean> {
      const old = await file.read(project);
      if (!old) return false;
      await call(
        'POST',
        `${projects}/${encodeURIComponent(old.projectId)}/unshare`,
        {},
        {
          offline: `Couldn't reach ${site}, so the older link still works. Try again.`,
          notTheirs: `${site} doesn't know the older link as this account's. Sign in with the account that shared it.`,
        },
      );
      // Read again because the call takes time: a record that by now names another project stays.
      if ((await file.read(project))?.projectId === old.projectId) await file.remove(project);
      return true;
    },
  };
}

/** Never in the clear over a network. */
function mayPutTo(address: string): boolean {
  // Text that is no URL leaves both parts empty and so fails. Plain http passes to this machine
  // only, on whatever port.
  const { hostname = '', protocol = '' } = URL.canParse(address) ? new URL(address) : {};
  return protocol === 'https:' || (protocol === 'http:' && ['127.0.0.1', 'localhost'].includes(hostname));
}

/**
 * Counts new, altered and missing files. With a:1, b:2, c:3 before and a:1, b:9, d:4 now, b and d
 * differ and c is gone, which makes 3. A renamed file counts twice, as one new and one missing.
 */
function countChanges(before: Record<string, string>, { files }: SyncManifest): number {
  const now = new Map(files.map(({ path, sha256 }) => [path, sha256]));
  const changed = files.filter(({ path, sha256 }) => before[path] !== sha256).length;
  return changed + Object.keys(before).filter((path) => !now.has(path)).length;
}
