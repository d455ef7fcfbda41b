/*
 * Registers the handlers that bring tracks from a remote site into a project: picking the folder
 * to watch, opening a recording's page, signing in, and saving a copy of the bundled extension.
 * Two paths outlive a restart in one JSON file, the folder and the extension copy; the hand-off
 * under way is held by the import object. Most actions take one route: the flag is checked, the
 * action runs, and a freshly read status is the answer. Finishing, showing the session and listing
 * projects check the flag themselves, and the status can be asked for with the flag off.
 */
import { keychainFor } from '@vantora/account/secrets/keychain.ts';
import { createSecretFile } from '@vantora/account/secrets/secretFile.ts';
import { besideVideos } from '@vantora/podcast/remote/gatheredSessions.ts';
import { pageOfSite, remoteSite } from '@vantora/podcast/remote/site/remoteSite.ts';
import { createSiteSecrets } from '@vantora/podcast/remote/site/siteSecrets.ts';
import { createSiteSignIn } from '@vantora/podcast/remote/site/siteSignIn.ts';
import type { zozirirudBridge } from '@vantora/studio-contracts/bridge/areas/zozirirud.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { TrackHandoff } from '@vantora/studio-contracts/podcast/trackHandoff.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { makeFolders } from '@vantora/system/files/writeWhole.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { existsSync } from 'node:fs';
import { copyFile, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { createZozirirudImport } from './zozirirudImport.ts';

interface Settings {
  folder?: Folder;
  extensionCopy?: Folder;
}

/** Tracks that the person downloads from the site on which they have recorded a talk. */
export function installZozirirud(host: Host): void {
  const { cleanup, handlers, mainWindow, openExternal, paths, shell } = host;
  const { check } = projectsOf(host).open;
  const site = remoteSite(process.env, paths.packaged);
  const keychain = keychainFor({ folder: paths.data, packaged: paths.packaged, env: process.env });
  const secrets = createSiteSecrets(createSecretFile(join(paths.data, 'zozirirud-mcp.bin'), keychain));
  const signIn = createSiteSignIn({ site, secrets, open: openExternal });
  cleanup.add(signIn.cancel);
  const tracks = createZozirirudImport(host);
  const extension = join(paths.resources, '../extension/zozirirud-guide');
  const settingsFile = join(paths.data, 'zozirirud-handoff.json');

  async function settings() {
    const { extensionCopy, folder } = await readKept<Settings>(settingsFile, {});
    // An empty or wrongly typed entry counts as absent: `{ "folder": "" }` and `{ "folder": 3 }`
    // both give null, so callers need to test for null alone.
    const read = (value: unknown) => (typeof value === 'string' && value ? value : null);
    return { folder: read(folder), extensionCopy: read(extensionCopy) };
  }
  // Reads the record again under the lock and lays the change over it, so saving `{ folder }`
  // keeps an `extensionCopy` stored a moment before. Without the lock, two savings could start
  // from the same old record and the later one would drop the other's field.
  const remember = (change: Settings) =>
    withFileLock(settingsFile, async () =>
      writeKept(settingsFile, { ...(await readKept<Settings>(settingsFile, {})), ...change }),
    );

  async function status(): Promise<TrackHandoff> {
    const [enabled, podcast] = await Promise.all([flagOn('desktop-zozirirud-handoff'), flagOn('desktop-podcast')]);
    const { extensionCopy, folder } = await settings();
    // With the podcast flag off no session is looked up, so `session` and `sessionProject` are
    // both null in the answer.
    const [session, open] = [podcast ? tracks.session() : undefined, tracks.open()];
    // The remembered extension copy is given only while it is still on disk: once its folder is
    // deleted pages get null, though the settings keep the path.
    return {
      ...{ enabled, podcast, folder },
      session: session ? { folder: session.folder, speakers: await tracks.speakers() } : null,
      sessionProject: session?.project ?? null,
      connected: await signIn.isConnected(),
      extensionBundled: existsSync(extension),
      extensionFolder: extensionCopy !== null && existsSync(extensionCopy) ? extensionCopy : null,
      watching: open !== undefined,
      projectPath: open?.project ?? null,
      recent: tracks.recent(),
    };
  }

  async function guard(): Promise<void> {
    if (!(await flagOn('desktop-zozirirud-handoff')))
      throw new Refusal('This version of Vantora cannot bring in recordings from Zozirirud.');
  }
  /** An action of the person's, and how things stand after it. */
  const acted = async (act: () => unknown): Promise<TrackHandoff> => {
    // A refusal here keeps the action from running, and an action that fails rejects before any
    // status is read.
    await guard();
    await act();
    return status();
  };

  handlers.add({
    'zozirirud:status': status,
    'zozirirud:chooseFolder': () =>
      acted(async () => {
        const at = (await settings()).folder ?? undefined;
        const [folder] = await inDialog(() => shell.dialogs.open({ folder: true, ...(at && { at }) }));
        // A dismissed dialog leaves the folder as it was; the page still gets the status.
        if (folder === undefined) return;
        await remember({ folder });
        tracks.watchIn(folder);
      }),
    'zozirirud:open': (_event, path, link) =>
      acted(async () => {
        const [project, { folder }, page] = [await check(path), await settings(), pageOfSite(site, link)];
        // Has to come before `begin`: a wrong link is refused with no hand-off started and no page
        // opened.
        if (page === undefined)
          throw new Refusal('This is no link to Zozirirud. Copy the address of your recording’s page there.');
        // Begun before the page opens, so the hand-off is in place by the time the person can
        // download anything there.
        await tracks.begin(folder, project);
        await openExternal(page);
      }),
    'zozirirud:resume': () => acted(async () => tracks.begin((await settings()).folder)),
    'zozirirud:stop': () => acted(tracks.end),
    async 'zozirirud:finish'() {
      await guard();
      return tracks.finish();
    },
    async 'zozirirud:showSession'() {
      await guard();
      const folder = tracks.session()?.folder;
      if (folder === undefined) return;
      await shell.desktop.reveal(folder);
    },
    'zozirirud:connect': () =>
      acted(async () => {
        if (await signIn.connect()) void mainWindow.show();
      }),
    'zozirirud:disconnect': () => acted(signIn.disconnect),
    async 'zozirirud:projects'() {
      await guard();
      return signIn.projects();
    },
    /** Again after an update, and to show where it lies. */
    'zozirirud:saveExtension': () =>
      acted(async () => {
        const folder = besideVideos('Zozirirud guide');
        await makeFolders(folder);
        // Copies over files of the same name, which is what refreshes an older copy. Files that
        // the bundle no longer has stay in the folder.
        for (const name of await readdir(extension)) await copyFile(join(extension, name), join(folder, name));
        // Stored only after the copying, so a copy that breaks off is not remembered. Failing to
        // show the folder is merely noted, as the copy is complete by then.
        await remember({ extensionCopy: folder });
        await shell.desktop.reveal(folder).catch((failure: unknown) => noteError(failure, 'showExtension'));
      }),
  } satisfies Handlers<typeof zozirirudBridge>);
}
