import { standInFonts } from '@vantora/core/fonts/standInFonts.ts';
import type { ProjectMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { buildPreview, type PreviewRequest } from '@vantora/studio-server/preview/buildPreview.ts';
import { createPreviewFonts, insistOnFonts } from '@vantora/studio-server/preview/previewFonts.ts';
import { request } from '@vantora/system/http/request.ts';
import { dataFolder } from '@vantora/system/paths/appFolders.ts';
import { join } from 'node:path';

interface PageParts {
  media: ProjectMediaFacts;
  libraryBase: string;
  warn: (sentence: string) => void;
  /** For what the person will see in the film. */
  note?: (sentence: string) => void;
}

/** Makes pages of a project whole: scenes, runtime and fonts are in them. Null where there is no such page. */
export function createPageBuilder(folder: string, { media, libraryBase, warn, note = warn }: PageParts) {
  // Each try to fetch a font has its words; the person reads one sentence for each that did not come, below.
  const warnOfNames = (message: string) => message.includes('is not a known family') && warn(message);
  const fetchFont = request as unknown as typeof fetch; // the same, through the person's proxy
  const fontParts = { cacheFolder: join(dataFolder(), 'fonts'), fetch: fetchFont, warn: warnOfNames };
  const fonts = createPreviewFonts(fontParts);
  return async (path: string, how: Pick<PreviewRequest, 'capture' | 'variables'>): Promise<string | null> => {
    // Renders play no file in the browser, and a preview plays what the browser can.
    const built = await buildPreview({ secondsOf: media.secondsOf, libraryBase }, folder, { path, ...how });
    if (built === null) return null;
    const { html: page } = built;
    const { html, isWhole } = await fonts.add(page, { waits: true });
    if (isWhole) return html;
    const whole = how.capture ? await insistOnFonts(page, fontParts).catch(() => null) : null;
    if (whole) return whole;
    for (const { family, standIn } of standInFonts(html))
      note(`The font ${family} could not be fetched: ${standIn} stands in its place.`);
    return html;
  };
}
