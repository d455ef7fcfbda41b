/*
 * Answers the pages' calls about graphics and lays a project's graphics over each new cut. Calls
 * that change something share one wrapper, which checks before the work and tells the pages after
 * it; the view needs only the folder check. The graphics service is imported on demand, so a
 * project without graphics can be cut without loading it.
 */
import type { podcastGraphicsBridge } from '@vantora/studio-contracts/bridge/areas/podcast/graphics.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { episodesOf } from './episodeService.ts';
import { answered } from './answered.ts';
import { readGraphics } from '@vantora/podcast/graphics/graphicsRecord.ts';
import { cutFrom } from '@vantora/podcast/graphics/readCut.ts';
import type { Graphics } from '@vantora/podcast/graphics/graphicsWork.ts';
import { podcastOf } from './podcastService.ts';

/**
 * Extensions without a dot, as the dialog's filters expect them. They narrow what is offered in
 * the dialog and check nothing afterwards.
 */
const formats = ['png', 'jpg', 'jpeg', 'webp', 'gif', 'avif', 'mp4', 'mov', 'webm', 'm4v'];

/** The person looks graphics over, builds them, and takes them away again. */
export function buildGraphicsHandlers(host: Host): Handlers<typeof podcastGraphicsBridge> {
  /** Its code is read with the first call. */
  const graphics = async () => (await import('./graphicsService.ts')).graphicsOf(host);
  const { check } = projectsOf(host).open;

  // A new cut keeps its graphics, each at its words.
  episodesOf(host).follow(async (project, cut) => {
    if (!(await readGraphics(project))) return;
    const { over } = await graphics();
    // If the cut's files already hold a film page, the graphics go over that one, so earlier
    // changes to it are kept.
    const { files, html } = await over(project, cut.files[FILM_PAGE] ?? cut.html, cutFrom(cut.rows, cut.plan));
    // The cut is changed in place. The page comes last, so it wins over an entry of the same name
    // in files.
    Object.assign(cut.files, files, { [FILM_PAGE]: html });
  });

  const changing = <Result extends object>(
    what: string,
    path: Folder,
    work: (project: Folder, graphics: Graphics) => Promise<Result | void>,
  ) =>
    answered(what, async () => {
      // Only an exact true lets the call through; a flag that is not known yet refuses too.
      if (flagNow('desktop-footage-graphics') !== true)
        throw new Refusal("Graphics aren't available in this version of Vantora.");
      const project = await check(path);
      // Before the work, so a project that may not be written is left untouched.
      studioOf(host).assertProjectWritable(project);
      const result = await work(project, await graphics());
      // Reached only when the work succeeded; after a throw the pages hear nothing from here.
      podcastOf(host).tell(project);
      return result;
    });

  return {
    'podcast:graphics': async (_event, path) => (await graphics()).view(await check(path)),
    'podcast:build': (_event, path, id) => changing('buildGraphics', path, (project, { build }) => build(project, id)),
    'podcast:chooseGraphicPicture': (_event, path, id) =>
      changing('chooseGraphicPicture', path, (project, { choosePicture }) =>
        choosePicture(project, id, async () => {
          // The dialog opens only when choosePicture asks for a file. Closing it without a choice
          // leaves file undefined.
          const filters = [{ name: 'Pictures and videos', extensions: formats }];
          const [file] = await host.shell.dialogs.open({ title: 'Choose a picture', filters });
          return file;
        }),
      ),
    'podcast:setGraphicRemoved': (_event, path, id, removed) =>
      changing('setGraphicRemoved', path, async (project, { setRemoved }) => {
        // Values from a page are brought to their types here: anything but true counts as false.
        await setRemoved(project, String(id), removed === true);
      }),
    'podcast:settleGraphics': (_event, path, as) =>
      changing('settleGraphics', path, (project, { settle }) => settle(project, as === 'done' ? 'done' : 'skipped')),
  };
}
