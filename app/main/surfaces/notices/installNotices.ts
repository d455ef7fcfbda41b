/*
 * Brings the events of runs and exports to the person as notices, an icon count and the tray. Jobs
 * and ended exports go into `unseen`, which decides what is news; what it lets through returns to
 * `notify` for a title and a click action. Looking at a project clears its entries, and moving it
 * carries them along. The same job table also tells whether quitting would stop an agent.
 */
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { basename } from 'node:path';
import { runsOf } from '../../runs/runService.ts';
import { projectsOf } from '../../projects/projectService.ts';
import { rendersOf } from '../../exports/renderService.ts';
import type { Host } from '../../host.ts';
import { installTray } from '../tray/installTray.ts';
import { installBatchNotice } from './installBatchNotice.ts';
import { buildNoticeHandlers } from './noticeHandlers.ts';
import { createRunNotices, type ProjectNotice } from './runNotices.ts';
import { createSystemNotices } from './systemNotices.ts';

/** What tells the person of runs and exports outside the app's window: notices, the tray, and a question at the end. */
export function installNotices(host: Host): void {
  const { cleanup, handlers, joints, mainWindow, quit, shell } = host;
  const { open, recents } = projectsOf(host);
  const { table } = runsOf(host);
  const notices = createSystemNotices(shell);
  joints.provide('notifyPerson', (notice, kind) => {
    notices.show(notice, () => mainWindow.show(), kind).catch((failure: unknown) => noteError(failure, 'notice'));
  });
  const show = (project: Folder) => mainWindow.show(`/?project=${projectIdOf(project)}`);

  // Being shown is not enough: a project in a window without focus does not count as looked at, so
  // its news is still told.
  async function lookedAt(): Promise<Folder | undefined> {
    if (!mainWindow.current?.focused) return undefined;
    const id = await mainWindow.shown.get();
    return id === undefined ? undefined : (await open.byId(id))?.dir;
  }
  async function notify({ kind, project, body, file }: ProjectNotice) {
    // A project not among the recent ones is named by its folder: `/films/cat` gives 'cat'.
    const title = (await recents.find(project))?.name ?? basename(project);
    await notices.show({ title, body }, () => (file ? shell.desktop.reveal(file) : show(project)), kind);
  }

  // `unseen` and the tray need each other. The tray is given `unseen`, so this comes first;
  // `changed` uses `refreshTray`, which exists only once `installTray` has returned, so nothing
  // may report a change before then.
  const unseen = createRunNotices({
    lookedAt,
    // A project without a snooze time counts as 0, which is past, and so is awake.
    isAsleep: async (project) => ((await recents.find(project))?.snoozedUntil ?? 0) > Date.now(),
    show: (notice) => void notify(notice).catch((failure: unknown) => noteError(failure, 'notice')),
    changed() {
      shell.desktop.iconCount(unseen.count());
      refreshTray();
    },
  });
  const refreshTray = installTray(host, unseen);
  const look = async () => {
    const project = await lookedAt();
    if (project) unseen.seen(project);
  };
  // Both events are needed: the person may turn to another project in a focused window, or come
  // back to a window that already shows the right one.
  mainWindow.shown.onChange(() => void look());
  mainWindow.onFocus(() => void look());
  // Without a new folder `moved` forgets the entries of the old one.
  joints.hear('projectMove', async (from) => (at) => unseen.moved(from, at));

  // The listener's return value goes to `cleanup`, so that it ends with the rest.
  cleanup.add(
    table.onEvent(({ job }) => void unseen.job(job).catch((failure: unknown) => noteError(failure, 'runNotice'))),
  );
  rendersOf(host).onEnd(({ job: { id, options }, status, path, failed }) => {
    // Several together have one of their own, and a clip that is about to be posted says so.
    if (status === 'cancelled' || ['home', 'stream_clips'].includes(options.entry)) return;
    const { dir } = options.project;
    // The path decides between success and failure. Only a ready film has a `file`, so a click on
    // it shows the film in its folder, while a click on a failure opens the project.
    const notice: ProjectNotice = path
      ? { kind: 'export_ready', project: dir, body: 'Export ready.', file: path }
      : { kind: 'export_failed', project: dir, body: failed?.error ?? 'The export failed.' };
    unseen.exportEnded(id, notice).catch((failure: unknown) => noteError(failure, 'exportNotice'));
  });

  installBatchNotice(host, notices);

  // A program of the person's own that is connected goes on without the app.
  const atWork = () => table.all().filter((job) => job.kind !== 'mcp' && isActive(job));
  quit.hold({
    name: 'agents',
    // Worked out when asked, so the answer fits the jobs that are active at that moment.
    holds: () => atWork().length > 0,
    projects: () => atWork().map(({ projectPath }) => projectPath),
    question: 'An agent is working. Quit and stop it?',
    keep: 'Keep working',
  });
  handlers.add(buildNoticeHandlers(notices, host));
}
