/*
 * Keeps the tray icon and its menu in step with the runs, the unseen notices and the updater. Run
 * events and updater changes call refresh, which sets one timer; when it fires, draw gathers the
 * data, has the menu built and then creates the icon or updates the one that exists. Opening the
 * menu redraws at once, past the timer. The function handed back is that same refresh.
 */
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { TrayIcon } from '@vantora/shell/types.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { basename } from 'node:path';
import { runsOf } from '../../runs/runService.ts';
import { updatesOf } from '../../updates/updateService.ts';
import { projectsOf } from '../../projects/projectService.ts';
import type { Host } from '../../host.ts';
import type { RunNotices } from '../notices/runNotices.ts';
import { trayMenu } from './trayMenu.ts';
import { createThumbnails, trayIcon } from './trayPictures.ts';

/** An agent at work tells of itself many times a second. */
const pauseMs = 1000;

/** The icon beside the clock, where the desktop has a place for it. Answers what draws it anew. */
export function installTray(host: Host, unseen: RunNotices): () => void {
  const { cleanup, emit, mainWindow, quit, shell } = host;
  const { table } = runsOf(host);
  const { updater } = updatesOf(host);
  const { recents, stills } = projectsOf(host);
  const thumbnails = createThumbnails(stills.posterTime, stills.posterFile);
  let icon: Promise<TrayIcon> | undefined;
  let timer: NodeJS.Timeout | undefined;

  // Waits until the window has loaded before the command goes out, so that the page is there to
  // hear it. Where show yields no window, nothing is sent.
  async function send(command: 'new' | 'find') {
    const window = await mainWindow.show();
    await window?.loaded();
    if (window) emit('file:command', command, window);
  }

  // Only an available version that is no rollback becomes a menu entry; in any other state the
  // result is undefined and the menu leaves the entry out.
  function update() {
    const status = updater?.status;
    return status?.state === 'available' && !status.rollback
      ? { version: status.version, install: () => void updater?.install() }
      : undefined;
  }

  async function draw() {
    const runs = table.all().filter(({ kind, dismissed }) => kind === 'run' && !dismissed);
    const known = new Map((await recents.read()).map((record) => [record.path, record]));
    const projects = new Set(runs.map(({ projectPath }) => projectPath));
    // The set has each project refreshed once, however many runs it has. A failure here costs only
    // that project's new picture, not the whole menu.
    await Promise.all([...projects].map((path) => thumbnails.refresh(projectIdOf(path)).catch(() => undefined)));
    const now = Date.now();
    const items = trayMenu({
      runs,
      now,
      nameOf: (project) => known.get(project)?.name ?? basename(project),
      isUnseen: unseen.has,
      // A project without a record or a snooze counts as 0, which lies before now, so it is awake.
      isAsleep: (project) => (known.get(project)?.snoozedUntil ?? 0) > now,
      pictureOf: (project) => thumbnails.get(projectIdOf(project)),
      open: (project, run, options) =>
        void mainWindow.show(`/?project=${projectIdOf(project)}&run=${run}${options ? '&retry=1' : ''}`),
      stop: (run) => void table.cancel(run),
      newVideo: () => void send('new'),
      newVideoKey: shell.menus.find('new-project')?.key,
      showAll: () => void send('find'),
      update: update(),
      showApp: () => void mainWindow.show(),
      quit: () => void quit.ask(),
    });
    const count = unseen.count();
    const tray = {
      icon: await trayIcon(count > 0 || updater?.isUnseen === true),
      tooltip: count > 0 ? `Vantora: ${count} new` : 'Vantora',
      items,
    };
    // The promise is stored, not the finished icon, and nothing is awaited between this test and
    // the assignment. A second draw that comes while the icon is being created therefore updates
    // it and makes no second one.
    if (icon) return (await icon).update(tray);
    icon = shell.desktop.tray({ ...tray, click: () => void mainWindow.show(), opening: redraw });
    await icon;
  }

  // The timer and the opening menu wait for no result, so a failed draw is reported here.
  const redraw = () => void draw().catch((failure: unknown) => noteError(failure, 'tray'));

  function refresh() {
    if (quit.begun || !shell.can('tray')) return;
    // Calls during the pause join the timer already set: fifty events within one second give one
    // redraw. The timer is forgotten before the drawing starts, so an event that comes while it
    // draws sets a new one.
    timer ??= setTimeout(() => {
      timer = undefined;
      redraw();
    }, pauseMs);
  }
  quit.onHidden((isHidden) => void icon?.then((shown) => shown.setVisible(!isHidden)).catch(() => {}));
  cleanup.add(() => clearTimeout(timer));
  cleanup.add(table.onEvent(refresh));
  if (updater) cleanup.add(updater.onStatus(refresh));
  void mainWindow.opened.then(refresh);
  return refresh;
}
