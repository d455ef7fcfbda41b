import { builtInFaces } from '@vantora/core/build/builtInFonts.ts';
import { embedFonts } from '@vantora/core/fonts/embedFonts.ts';
import { embedPreviewFonts, type PreviewFontsContext } from '@vantora/core/fonts/previewFonts.ts';
import { RENDER_FONTS } from '@vantora/core/limits.ts';
import { FONTS_MISSED } from '@vantora/core/marks.ts';
import { createHash } from 'node:crypto';
import { createFontCache } from '../fonts/fontCache.ts';
import { type FontLoss, fontLossOf } from '../fonts/fontLoss.ts';
import { createRecentlyUsed } from '../media/recentlyUsed.ts';
import { intoHead } from './pageAdditions.ts';

/** Below the preview's own address, since the frame reaches nothing else. */
export const fontsFolder = '.fonts';

const keptSheets = 16;

export interface FontedPage {
  html: string;
  /** False: fonts are missing, so the page is built again before long. */
  isWhole: boolean;
  /** The page with its fonts, where they were not waited for. */
  later?: Promise<FontedPage>;
}

export interface FontStepParts {
  /** Keeps font files between launches. */
  cacheFolder: string;
  fetch: typeof fetch;
  warn: (message: string) => void;
  noteLoss?: (loss: FontLoss) => void;
}

const styleOf = (html: string) => /<style data-vna-fonts="true">([^]*?)<\/style>/.exec(html)?.[1] ?? '';

/** Puts fonts into a page; one that misses some ends with a mark. `onSlow` tells that they are long in coming. */
export type FontStep = (html: string, onSlow?: () => void) => Promise<string>;

export function createFontStep({ cacheFolder, fetch, noteLoss, warn }: FontStepParts): FontStep {
  const context: PreviewFontsContext = {
    ...{ fetch, warn, cache: createFontCache(cacheFolder, warn), builtIn: builtInFaces, lost: new Map() },
    noteLoss: ({ address, cause, elapsedMs }) => noteLoss?.(fontLossOf(address, cause, elapsedMs)),
  };
  return (html, onSlow) => embedPreviewFonts(html, context, onSlow);
}

/** For a film that is kept: a font that does not come is asked for again, and ends in an error where it stays away. */
export async function insistOnFonts(html: string, { cacheFolder, fetch, warn }: FontStepParts): Promise<string> {
  const retry = { ...RENDER_FONTS, deadline: Date.now() + RENDER_FONTS.withinMs };
  const cache = createFontCache(cacheFolder, warn);
  return (await embedFonts(html, { fetch, warn, cache, retry, builtIn: builtInFaces })).html;
}

/** Fonts that a film only names are put into its preview; slow ones come after the first picture. */
export function createPreviewFonts(parts: FontStepParts, addFonts: FontStep = createFontStep(parts)) {
  const sheets = createRecentlyUsed<Promise<string>>({ count: keptSheets });

  /**
   * Pages whose fonts are being fetched, by digest. Whoever asks for the same page joins the work that is under way.
   */
  const steps = new Map<string, { fonted: Promise<FontedPage>; slow: Promise<undefined> }>();

  /** A film without its fonts is better than none. */
  async function embed(html: string, onSlow: () => void): Promise<FontedPage> {
    const page = await addFonts(html, onSlow).catch((failure: Error) => {
      parts.warn(`[studio-server] preview font process failed: ${failure.message}`);
      return html + FONTS_MISSED;
    });
    const isWhole = !page.endsWith(FONTS_MISSED);
    return { html: isWhole ? page : page.slice(0, -FONTS_MISSED.length), isWhole };
  }

  function stepFor(key: string, html: string) {
    let tellSlow!: () => void;
    const slow = new Promise<undefined>((settle) => (tellSlow = () => settle(undefined)));
    const step = { slow, fonted: embed(html, tellSlow).finally(() => steps.delete(key)) };
    steps.set(key, step);
    return step;
  }

  return {
    async add(html: string, { waits }: { waits: boolean }): Promise<FontedPage> {
      const key = createHash('sha256').update(html).digest('hex').slice(0, 16);
      const { fonted, slow } = steps.get(key) ?? stepFor(key, html);
      const inTime = await (waits ? fonted : Promise.race([fonted, slow]));
      if (inTime) return inTime;

      void sheets.keep(
        key,
        fonted.then((page) => styleOf(page.html)),
      );
      // As a sheet for print it holds up no picture.
      const link = `<link rel="stylesheet" href="${fontsFolder}/${key}.css" media="print" onload="this.media='all'">`;
      return { html: intoHead(html, link), isWhole: false, later: fonted };
    },

    /** The style sheet that a page without its fonts asks for; nothing for an unknown one. */
    sheet: (name: string) => sheets.get(name.replace(/\.css$/, '')),
  };
}

export type PreviewFonts = ReturnType<typeof createPreviewFonts>;
