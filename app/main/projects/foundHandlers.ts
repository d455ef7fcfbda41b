/*
 * Searches the home folder for projects and lets a page import them only after a yes in a system
 * dialog. One search object serves the handlers; its results go out as `projects:found` events,
 * and its stop is tied to the app's quitting. Confirming checks the asked folders against the
 * current results, asks the person, and only then hands the folders over, which a later import
 * depends on.
 */
import { createProjectSearch } from '@vantora/projects/search/projectSearch.ts';
import { spotlightProjects } from '@vantora/projects/search/spotlight.ts';
import { createHomeWalker } from '@vantora/projects/walk/homeWalker.ts';
import type { projectsBridge } from '@vantora/studio-contracts/bridge/areas/projects.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { handOver } from '@vantora/projects/handedPaths.ts';
import { realpath } from 'node:fs/promises';
import { homedir } from 'node:os';
import type { Host } from '../host.ts';
import type { ProjectService } from './projectService.ts';

type FoundHandlers = Pick<
  Handlers<typeof projectsBridge>,
  'projects:search' | 'projects:searchPersonal' | 'projects:confirmFound' | 'projects:foundPoster'
>;

/**
 * A path that cannot be resolved is used as it stands, so one absent folder does not fail the
 * whole set of places.
 */
const realOf = (path: string) => answerFrom('folder', () => realpath(path), 1000).catch(() => path);

/** Projects in the person's home folder that are not in Home. */
export function buildFoundHandlers(
  projects: ProjectService,
  { emit, mainWindow, paths, quit, shell }: Pick<Host, 'emit' | 'mainWindow' | 'paths' | 'quit' | 'shell'>,
): FoundHandlers {
  const { platform } = process;
  // A packaged app ignores both variables and takes the defaults. Elsewhere they can replace the
  // finder and the mount lister. On Linux with nothing set, `finder` is undefined and the index
  // below answers null.
  const { VANTORA_MDFIND: finder = platform === 'darwin' ? '/usr/bin/mdfind' : undefined, VANTORA_MOUNT: mountLister } =
    paths.packaged ? ({} as NodeJS.ProcessEnv) : process.env;
  const search = createProjectSearch({
    // A function, not a fixed value, so the folders can be read anew when the search asks for
    // them.
    places: async () => ({
      platform,
      home: await realOf(homedir()),
      ownFolders: await Promise.all(projects.ownFolders().map(realOf)),
      dataFolder: await realOf(paths.data),
    }),
    walker: createHomeWalker(),
    index: async (home) => (finder ? spotlightProjects(home, finder) : null),
    plan: projects.imports.plan,
    onFound: (answer) => emit('projects:found', answer),
    mountLister,
  });
  quit.step('work', 'project searches', search.stop);

  return {
    'projects:search': (_event, options) => search.search({ quick: options?.quick, rewalk: options?.rewalk }),
    'projects:searchPersonal': () => search.searchPersonal(),
    'projects:foundPoster': async (_event, folder) =>
      projects.foundPosters.posterOf(String(folder), await realOf(homedir())),

    /** The search found them, not the person: only a yes in a window of the system hands them over. */
    async 'projects:confirmFound'(_event, asked) {
      // The value comes from a page, so its shape is checked here at run time and not left to the
      // types.
      if (!Array.isArray(asked) || !asked.every((path) => typeof path === 'string')) {
        throw new Refusal('Choose found projects to import.');
      }
      // Duplicates go before the count is shown: the same folder sent twice asks about one
      // project, not two.
      const folders = [...new Set(asked)];
      // Nothing asked means no dialog, and it keeps `importQuestion` from getting an empty list.
      if (!folders.length) return [];
      const found = await search.foundNow();
      const offered = [...found.projects, ...found.remotion].map(({ sourcePath }) => sourcePath);
      // One folder outside the results refuses the whole request, so the dialog never names a path
      // that the search did not offer.
      if (!folders.every((folder) => offered.includes(folder))) {
        throw new Refusal('These projects are no longer in the search results.');
      }
      const window = mainWindow.current;
      // The order of the buttons matters: 0 is Cancel and 1 is Import, and the check below
      // compares with that index.
      const question = { ...importQuestion(folders), buttons: ['Cancel', 'Import'], cancel: 0 };
      const { button } = await inDialog(() =>
        shell.dialogs.message({ kind: 'question', ...question, ...(window && { window }) }),
      );
      if (button !== 1) return [];
      // Must come after the yes, since handing over is what lets these paths through in later
      // calls.
      handOver(folders);
      return folders;
    },
  };
}

function importQuestion(folders: string[]) {
  if (folders.length > 1) {
    const detail = 'They stay where they are; Vantora adds them to your projects.';
    return { message: `Import ${folders.length} projects?`, detail };
  }
  // Quoting as JSON shows a line break or quotation mark in a folder name as an escape, so the
  // name cannot be mistaken for the sentence around it.
  const detail = `${JSON.stringify(folders[0])} stays where it is; Vantora adds it to your projects.`;
  return { message: 'Import this project?', detail };
}
