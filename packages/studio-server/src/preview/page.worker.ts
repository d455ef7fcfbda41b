import { performance } from 'node:perf_hooks';
import { request } from '@vantora/system/http/request.ts';
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { createFontCache } from '../fonts/fontCache.ts';
import { createInstalledFaces } from '../fonts/installedFaces.ts';
import { createInstalledFonts } from '../fonts/installedFonts.ts';
import { createMediaFacts } from '../media/mediaFacts.ts';
import { buildPreview } from './buildPreview.ts';
import { pageReadings } from '../reading/pageReadings.ts';
import type { PageNote, PageRequest } from './pageThread.ts';
import { createFontStep, type FontStep } from './previewFonts.ts';
import { buildStandalonePage } from './standalonePage.ts';

const media = createMediaFacts();
let addFonts: FontStep | undefined;
/** Of the page whose fonts were asked for last: a note on one that is done is heard by nobody. */
let noteOnFonts: (note: PageNote) => void;

const fetchFont = request as unknown as typeof fetch; // the same, through the person's proxy
const installed = createInstalledFonts();

answerRequests<PageRequest, unknown, PageNote>(async (asked, { note }) => {
  if ('reading' in asked) return (pageReadings[asked.reading] as (...given: unknown[]) => unknown)(...asked.given);
  const warn = (message: string) => note({ warn: message });
  if ('html' in asked) {
    noteOnFonts = note;
    addFonts ??= createFontStep({
      ...{ cacheFolder: asked.cacheFolder, fetch: fetchFont },
      warn: (message) => noteOnFonts({ warn: message }),
      noteLoss: (lost) => noteOnFonts({ lost }),
    });
    return addFonts(asked.html, () => note('slow'));
  }
  if ('alone' in asked) {
    const { alone, cacheFolder, libraryFolder } = asked;
    const cache = createFontCache(cacheFolder, warn);
    const faces = createInstalledFaces({ installed, cache, warn, info: warn });
    const fonts = { fetch: fetchFont, cache, warn, info: warn, installed: faces };
    return buildStandalonePage({ secondsOf: media.secondsOf, libraryFolder, fonts }, alone);
  }
  const { project, page, libraryBase } = asked;
  const before = performance.eventLoopUtilization();
  // The stage says that there is nothing yet; a film that does not answer would be taken for one that hangs.
  const pageOfNone = page.capture ? {} : { pageOfNone: '' };
  const built = await buildPreview({ secondsOf: media.secondsOf, libraryBase, ...pageOfNone }, project, page);
  note({ activeMs: Math.round(performance.eventLoopUtilization(before).active) });
  return built;
});
