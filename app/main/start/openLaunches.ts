/*
 * Turns what the app was started with into the address of a page, or into nothing when it names no
 * project. A path goes through `openFolder`, a link through the opener that gets the functions
 * here for asking, importing, sharing and reporting. Folders and imported archives both end in
 * `handToPage`, which announces the project and leaves its splash over the window until the page
 * shows it. The map `downloads` joins two of the callbacks: `report` puts the splash of a link
 * there by name, and `importProject` takes it out.
 */
import { isVantoraProject, namesIn } from '@vantora/projects/projectFolder.ts';
import { type ProjectLink, type ShareLink, readAppLink } from '@vantora/projects/links/appLinks.ts';
import { type OpeningProgress, createLinkOpener } from '@vantora/projects/links/openLink.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { stat } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../host.ts';
import { type Launch, readLaunch } from '../launchArguments.ts';
import { openingSplashOf } from '../shell/openingSplash.ts';

/** A folder, a film or a link that the app is started with becomes one of the person's projects, and is shown. */
export function openLaunches(host: Host): (launch: Launch) => Promise<string | undefined> {
  const { emit, log, mainWindow, shell } = host;
  const splash = openingSplashOf(host);
  type Opening = ReturnType<typeof splash.begin>;
  const downloads = new Map<string, Opening>();

  function handToPage(project: Folder, opening?: Opening): string {
    const id = projectIdOf(project);
    emit('projects:changed', { path: project });
    splash.coverUntilShown(id, opening ?? splash.begin(basename(project)));
    return `/?project=${id}`;
  }

  async function openFolder(named: string): Promise<string> {
    log(`[open-folder] received ${named}`);
    // The splash names the folder and not the page: `/films/trip/index.html` and `/films/trip`
    // both show `trip`.
    const opening = splash.begin(basename(/\.html?$/i.test(named) ? dirname(named) : named));
    try {
      const project = await projectsOf(host).imports.homePathOf(await projectFolder(named));
      log(`[open-folder] in Home as ${project}`);
      return handToPage(project, opening);
    } catch (failure) {
      // Only a failure ends the splash here. On success `handToPage` has taken it over, and it
      // must last until the page is shown.
      opening.end();
      throw failure;
    }
  }

  async function confirm({ name, url }: ProjectLink): Promise<boolean> {
    await mainWindow.opened;
    const window = await mainWindow.show();
    const detail = `Vantora downloads it from ${new URL(url).host} and adds it to your projects.`;
    // Where `show` answers no window, the spread adds no `window` field. Button 0 is “Open”, so
    // only that one counts as a yes.
    const question = { message: `Open “${name}”?`, detail, buttons: ['Open', 'Cancel'], ...(window && { window }) };
    return (await inDialog(() => shell.dialogs.message({ kind: 'question', ...question }))).button === 0;
  }

  async function openShare(share: ShareLink) {
    if (!host.joints.ask('account')) {
      throw new Refusal('This copy of Vantora is connected to no service, so it cannot open shared projects.');
    }
    await mainWindow.opened;
    await mainWindow.show();
    const { shareOpeningOf } = await import('../sharing/shareOpening.ts');
    await shareOpeningOf(host).open(share);
  }

  function report({ name, ...progress }: OpeningProgress) {
    emit('snipfold-open:progress', progress);
    shell.desktop.iconProgress(progress.phase === 'downloading' ? progress.fraction : undefined);
    // One that is here stays covered until the page has it.
    if (progress.phase === 'done') return;
    // The first report of a name begins its splash, later ones find it in the map. It shows the
    // fraction while downloading, 0 where none is known, and 1 in the other phases.
    const opening = downloads.get(name) ?? splash.begin(name);
    downloads.set(name, opening);
    opening.advance(progress.phase === 'downloading' ? (progress.fraction ?? 0) : 1);
    if (progress.phase !== 'failed') return;
    downloads.delete(name);
    opening.end();
  }

  const openLink = createLinkOpener({
    read: readAppLink,
    async importProject(link, hearers) {
      const { path } = await projectsOf(host).openArchive(link, hearers);
      handToPage(path, downloads.get(link.name));
      // `handToPage` has the splash now. Left in the map, it would be advanced again by a second
      // download of the same name.
      downloads.delete(link.name);
      return path;
    },
    openShare,
    confirm,
    report,
  });

  return async (launch) => {
    const { path, link, projectId } = readLaunch(launch);
    if (path) return openFolder(path);
    const project = link && (await openLink(link));
    const id = project ? projectIdOf(project) : projectId;
    return id && `/?project=${id}`;
  };
}

/** A page belongs to the project that it lies in. */
async function projectFolder(path: string): Promise<string> {
  const facts = await stat(path).catch(() => undefined);
  if (!facts) throw new Refusal(`${path} is not there.`);
  if (facts.isDirectory()) return path;
  if (!/\.html?$/i.test(path)) {
    throw new Refusal(
      `${basename(path)} is no film of Vantora. Open a project’s folder, or drop the file into a project.`,
    );
  }
  // The nearest project upwards wins: for `/films/trip/pages/a.html` it tries `/films/trip/pages`,
  // `/films/trip`, then `/films`. The root is its own parent, so the loop ends there without
  // testing it.
  for (let folder = dirname(path); folder !== dirname(folder); folder = dirname(folder)) {
    if (isVantoraProject(await namesIn(folder))) return folder;
  }
  return dirname(path);
}
