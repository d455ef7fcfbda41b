/*
 * Checks what pages ask about captions and passes it on to the functions in `CaptionParts`.
 * Requests that name a project first send the folder through `checkProject`, and the work goes on
 * with the folder that comes back, not with the one the page sent. Applying a style has the
 * strictest conditions, because it changes the project. Finding a caption layer is the only work
 * done here itself: it reads the film page from disk and looks for the element that hosts the
 * composition.
 */
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { scenePathOf } from '@vantora/core/references/projectPaths.ts';
import type {
  CaptionLook,
  CaptionsApplied,
  captionsBridge,
  CaptionsFollowed,
  WebsiteLook,
} from '@vantora/studio-contracts/bridge/areas/captions.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject, readInside } from '@vantora/system/files/insideProject.ts';

interface CaptionParts {
  checkProject: (project: Folder) => Promise<Folder>;
  isBusy: (project: Folder) => boolean;
  assertProjectWritable: (project: Folder) => void;
  /**
   * Asked anew for each `captions:library` call; nothing is remembered here.
   */
  looks: () => Promise<CaptionLook[]>;
  apply: (project: Folder, style: string, recordings: readonly ProjectPath[]) => Promise<CaptionsApplied>;
  follow: (project: Folder, html: string, files: Record<ProjectPath, string>) => Promise<CaptionsFollowed>;
  readWebsite: (address: unknown) => Promise<WebsiteLook & { id: string }>;
}

export function buildCaptionHandlers(parts: CaptionParts): Handlers<typeof captionsBridge> {
  const { checkProject, isBusy, assertProjectWritable, looks, apply, follow, readWebsite } = parts;
  return {
    'captions:library': async () => ({ entries: await looks(), offline: false }),
    'captions:readWebsite': (_event, address) => readWebsite(address),
    async 'captions:apply'(_event, path, style, recordings) {
      const project = await checkProject(path);
      // An agent at work may be changing the same files. This is looked at once, before the work
      // starts, and holds nothing back afterwards.
      if (isBusy(project)) throw new Refusal('An agent is working in this project. Try again when it is done.');
      if (typeof style !== 'string') throw new Error('captions:apply needs a style name.');
      // The types promise nothing about what a page really sends. `every` is true for an empty
      // list, so the length needs its own test.
      if (!Array.isArray(recordings) || !recordings.every((one) => typeof one === 'string') || recordings.length === 0)
        throw new Error('captions:apply needs a recording.');
      assertProjectWritable(project);
      // One path outside the project makes the whole request fail before anything is written.
      for (const recording of recordings) await insideProject(project, recording);
      return apply(project, style, recordings);
    },
    'captions:follow': async (_event, path, html, files) => follow(await checkProject(path), html, files),
    async 'captions:layer'(_event, path, composition) {
      const project = await checkProject(path);
      if (typeof composition !== 'string') throw new Error('captions:layer needs a composition file.');
      // Reads the page as saved, so a layer that exists only in a page's unsaved text is not
      // found.
      const page = parseComposition(String(await readInside(project, FILM_PAGE)));
      const scene = scenePathOf(composition, FILM_PAGE);
      // Both sides are resolved against the film page before they are compared, so two spellings
      // of the same file can still match. The selector guarantees the attribute, and the first
      // match wins.
      const host = page
        .querySelectorAll('[data-composition-src]')
        .find((element) => scenePathOf(element.getAttribute('data-composition-src')!, FILM_PAGE) === scene);
      const [style, src] = [host?.getAttribute('data-caption-style'), host?.getAttribute('data-caption-src')];
      // Both attributes must be there and not empty. A composition without a host, or with a host
      // that is not a caption layer, gives null instead of an error.
      return style && src ? { style, src } : null;
    },
  };
}
