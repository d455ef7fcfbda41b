import type { ProjectMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { buildPreview } from '@vantora/studio-server/preview/buildPreview.ts';
import { createPreviewFonts, insistOnFonts } from '@vantora/studio-server/preview/previewFonts.ts';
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
  const fontParts = { cacheFolder: join(dataFolder(), 'fonts'), fetch, warn };
  const fonts = createPreviewFonts(fontParts);
  const parts = {
    // Renders play no file in the browser, and a preview plays what the browser can.
    mediaFacts: () => Promise.resolve({ codecs: {}, facts: {} }),
    prepareCopy: () => {},
    secondsOf: media.secondsOf,
    libraryBase,
  };
  return async (path: string, { capture }: { capture: boolean }): Promise<string | null> => {
    const page = await buildPreview(parts, folder, { path, capture });
    if (page === null) return null;
    const { html, isWhole } = await fonts.add(page, { waits: true });
    if (isWhole) return html;
    const whole = capture
      ? await insistOnFonts(page, fontParts).catch((failure: Error) => warn(failure.message))
      : null;
    if (whole) return whole;
    note('A font of this film could not be fetched, so another stands in its place.');
    return html;
  };
}
