/*
 * Answers the page's calls about captions: which styles there are, putting one on a recording, and
 * which style and source a caption layer of the film has. The first two go to the maker, which may
 * be absent: the library is then empty, and applying answers with a sentence. The third needs no
 * maker, as it reads the attributes from the film's page.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { CaptionLook, captionsBridge } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject, readInside } from '@vantora/system/files/insideProject.ts';
import type { CaptionMaker, CaptionStyle } from '@vantora/words/captionMaker.ts';
import { scenePathOf } from '@vantora/core/references/projectPaths.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';

interface CaptionParts {
  checkProject: (project: Folder) => Promise<Folder>;
  isBusy: (project: Folder) => boolean;
  /**
   * Asked for anew at each call, so a maker that is there only later is used without building the
   * handlers again.
   */
  maker: () => CaptionMaker | undefined;
}

/**
 * The website call is left out of the type because it is not answered here.
 */
type CaptionHandlers = Omit<Handlers<typeof captionsBridge>, 'captions:readWebsite'>;

export function buildCaptionHandlers({ checkProject, isBusy, maker }: CaptionParts): CaptionHandlers {
  return {
    'captions:library': async () => ({ entries: ((await maker()?.styles()) ?? []).map(lookOf), offline: false }),
    async 'captions:apply'(_event, path, style, recording) {
      const project = await checkProject(path);
      if (isBusy(project)) throw new Refusal('An agent is working in this project. Try again when it is done.');
      if (typeof style !== 'string') throw new Error('captions:apply needs a style name.');
      if (typeof recording !== 'string') throw new Error('captions:apply needs a recording.');
      // The result is not used: the call is here to throw for a recording outside the project,
      // before the maker gets it.
      await insideProject(project, recording);
      const alone = 'This copy of Vantora has no caption styles. Ask for captions in the chat.';
      return (await maker()?.apply(project, style, recording)) ?? { answer: alone };
    },
    async 'captions:layer'(_event, path, composition) {
      const project = await checkProject(path);
      if (typeof composition !== 'string') throw new Error('captions:layer needs a composition file.');
      const page = parseComposition(String(await readInside(project, FILM_PAGE)));
      // Both this path and those in the page go through scenePathOf, so that they are compared in
      // the same form.
      const scene = scenePathOf(composition, FILM_PAGE);
      const host = page
        .querySelectorAll('[data-composition-src]')
        .find((element) => scenePathOf(element.getAttribute('data-composition-src')!, FILM_PAGE) === scene);
      // No element for the scene, or one that lacks either attribute, ends as null.
      const [style, src] = [host?.getAttribute('data-caption-style'), host?.getAttribute('data-caption-src')];
      return style && src ? { style, src } : null;
    },
  };
}

function lookOf({ id, title, description, facets, options, baseline, ...style }: CaptionStyle): CaptionLook {
  // A style's own layout replaces the default as a whole. If it has a maxWidthPct of 80 and no
  // blockCenterYPct, centerYPct becomes null, even where the default has a number for it.
  const { blockCenterYPct, maxWidthPct } = style.layout ?? style.defaultLayout;
  const font = baseline.font?.fontFamily;
  return {
    id,
    title,
    looks: description ?? '',
    facets,
    options,
    maxWidthPct: typeof maxWidthPct === 'number' ? maxWidthPct : null,
    centerYPct: typeof blockCenterYPct === 'number' ? blockCenterYPct : null,
    own: {
      text: baseline.primary ?? null,
      highlight: baseline.highlight ?? null,
      font: typeof font === 'string' ? font : null,
    },
  };
}
