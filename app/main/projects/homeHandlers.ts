import type { projectsBridge } from '@vantora/studio-contracts/bridge/areas/projects.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { extensionsOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { PickFiles } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { folderNameFrom } from '@vantora/agent-runtime/projects/projectNames.ts';
import type { FileFilter } from '@vantora/shell/types.ts';
import { homedir } from 'node:os';
import { basename, extname, join } from 'node:path';
import type { Host } from '../start/host.ts';
import { handOver, readHandedPaths } from './handedPaths.ts';
import type { ProjectService } from './projectService.ts';
import { createStuckProjects } from './stuckProjects.ts';

type ProjectHandlers = Handlers<typeof projectsBridge>;
type HomeHandlers = Pick<
  ProjectHandlers,
  | 'projects:list'
  | 'projects:pathOfId'
  | 'projects:create'
  | 'projects:createFromMedia'
  | 'projects:open'
  | 'projects:hangRecovery'
  | 'projects:dismissHangNotice'
  | 'projects:duplicate'
  | 'projects:remove'
  | 'projects:reveal'
  | 'projects:root'
  | 'projects:openRoot'
  | 'projects:chooseFiles'
  | 'projects:chooseFolder'
>;

/** Finding, making and opening projects. */
export function buildHomeHandlers(
  projects: ProjectService,
  { emit, paths, shell }: Pick<Host, 'emit' | 'paths' | 'shell'>,
): HomeHandlers {
  const { folder, home, maker, open, recents } = projects;
  const stuck = createStuckProjects(join(paths.data, 'stuck-project.json'), shell);

  /** Made projects are open at once: their first request may already be on its way. */
  async function present({ path }: { path: string }) {
    open.register(path);
    emit('projects:changed', { path });
    return projects.describe(path);
  }

  async function choose(options: Parameters<typeof shell.dialogs.open>[0]) {
    const paths = await inDialog(() => shell.dialogs.open(options));
    handOver(paths);
    return paths;
  }

  return {
    'projects:list': async ({ sender }) => {
      const all = await home.list();
      projects.posters.refreshStale(all);
      // A link for one project shows no others.
      return sender.kind === 'tab' && sender.projectPath ? all.filter(({ path }) => path === sender.projectPath) : all;
    },
    'projects:pathOfId': async (_event, id) => (await open.byId(id))?.dir ?? null,

    'projects:create': async (event, name, details = {}) => {
      if (details.convertFrom) throw new Refusal('Converting a Remotion project is not available yet.');
      const media = readHandedPaths(details.media, event);
      const film = typeof details.film === 'string' ? details.film : undefined;
      const source = film ? 'film' : media.length ? 'media' : 'home';
      const made = await present(
        await maker.create({ name: String(name).trim() || 'Untitled', media, source, ...(film && { film }) }),
      );
      if (details.named !== true && !film) projects.expectTitle(made.path);
      return made;
    },
    'projects:createFromMedia': async (event, files) => {
      const media = readHandedPaths(files, event);
      if (!media.length) throw new Refusal('Choose a recording to begin with.');
      return present(await maker.create({ name: nameOfFile(media[0]!), media, source: 'media' }));
    },
    'projects:open': async ({ sender }, path) => {
      const project = await projects.openForPage(path);
      const windowId = sender.kind === 'window' ? sender.windowId : undefined;
      const isPaused = await stuck.asksToPause(project, windowId);
      if (windowId !== undefined) stuck.show(windowId, isPaused ? undefined : project);
      return { ...project, ...(isPaused && { previewPaused: true }) };
    },
    'projects:hangRecovery': async () => {
      const last = await stuck.read();
      return { projects: last ? [last.path] : [], notice: last && !last.told ? { name: last.name } : null };
    },
    'projects:dismissHangNotice': () => stuck.dismissNotice(),
    'projects:duplicate': async (_event, path) => {
      const copy = await maker.duplicate(path);
      await projects.posters.copy(path, copy.path);
      return present(copy);
    },

    'projects:remove': async (_event, path) => {
      await recents.remove(path);
      emit('projects:changed', { path });
    },
    'projects:reveal': async (_event, path) => shell.desktop.reveal(await open.check(path)),
    'projects:root': () => ({ home: homedir(), root: folder.path }),
    'projects:openRoot': () => shell.desktop.openPath(folder.path),

    'projects:chooseFiles': ({ sender }, what = {}) => {
      if (sender.kind === 'tab') return [];
      return choose({ many: true, folder: what.folders === true, filters: filtersFor(what) });
    },
    'projects:chooseFolder': async () => (await choose({ folder: true, at: folder.path }))[0] ?? null,
  };
}

function filtersFor({ folders, video, recording }: PickFiles): FileFilter[] {
  if (folders) return [];
  if (video) return [{ name: 'Videos', extensions: extensionsOf('video') }];
  if (recording) return [{ name: 'Recordings', extensions: extensionsOf('video', 'audio') }];
  return [
    { name: 'Media', extensions: extensionsOf('video', 'audio', 'image', 'font') },
    { name: 'All files', extensions: ['*'] },
  ];
}

/** The name of a film that begins with a file: the file's own. */
function nameOfFile(path: string): string {
  return folderNameFrom(basename(path, extname(path))) || 'Untitled';
}
