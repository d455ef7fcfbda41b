/*
 * Connects the caption handlers to the project, studio and caption services. Applying a style
 * builds a new caption maker for each call, because its `write` needs that call's `style`. All
 * files go through the studio's `writes`, together with any that another part of the app adds
 * through the `besideCaptions` joint.
 */
import { createCaptionMaker } from '@vantora/words/captions/captionMaker.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildCaptionHandlers } from './captionHandlers.ts';
import { captionPartsOf } from './captionService.ts';
import { wordEditsOf } from './wordEditService.ts';

/** Spoken words in the picture. */
export function installCaptions(host: Host): void {
  const projects = projectsOf(host);
  const { writes, assertProjectWritable } = studioOf(host);
  const parts = captionPartsOf(host);
  host.handlers.add(
    buildCaptionHandlers({
      checkProject: projects.open.check,
      isBusy: projects.isBusy,
      assertProjectWritable,
      looks: parts.styles.list,
      readWebsite: parts.readWebsite,
      apply: (project, style, recordings) =>
        createCaptionMaker({
          ...parts,
          async write(folder, step, files) {
            const page = files.find(({ path }) => path === FILM_PAGE);
            // Only a film page that existed before and still exists afterwards has two texts to
            // compare. For a page that is newly made, `before` is null and the joint is not asked.
            const isChanged = page && 'before' in page && page.before !== null && page.after !== null;
            const { before = '', after = '' } = isChanged ? (page as { before: string; after: string }) : {};
            const more = isChanged ? await host.joints.ask('besideCaptions')?.(folder, style, { before, after }) : [];
            // The extra files join the same write step as the captions. If nobody provides the
            // joint, `more` is undefined and only the maker's own files are written.
            return writes.write(folder, step, [...files, ...(more ?? [])]);
          },
        })(project, style, recordings),
      follow: (...asked) => wordEditsOf(host).follow(...asked),
    }),
  );
}
