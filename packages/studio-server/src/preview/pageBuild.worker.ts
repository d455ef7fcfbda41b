/*
 * Answers requests on a worker thread, told apart by their fields: one with `html` has fonts added
 * to a page that is already built, the other has a page built from its project. The font step and
 * the media facts are kept between requests.
 */
import { request } from '@vantora/system/http/request.ts';
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { createMediaFacts } from '../media/mediaFacts.ts';
import { buildPreview } from './buildPreview.ts';
import type { PageBuildNote, PageBuildRequest } from './pageBuilds.ts';
import { createFontStep, type FontStep } from './previewFonts.ts';

const media = createMediaFacts();
let addFonts: FontStep | undefined;

answerRequests<PageBuildRequest, string | null, PageBuildNote>(async (asked, note) => {
  if ('html' in asked) {
    const warn = (message: string) => note({ warn: message });
    // Made at the first such request, so the `cacheFolder` of that one holds for later ones too.
    addFonts ??= createFontStep({ cacheFolder: asked.cacheFolder, fetch: request as unknown as typeof fetch, warn });
    return addFonts(asked.html, () => note('slow'));
  }
  const { project, page, libraryBase } = asked;
  const parts = {
    mediaFacts: media.forPreview,
    prepareCopy: (_project: string, path: string, variant: 'h264' | 'vp8') => note({ copy: path, variant }),
    secondsOf: media.secondsOf,
    libraryBase,
  };
  return buildPreview(parts, project, page);
});
