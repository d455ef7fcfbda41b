/** Fonts for a preview: all within one time limit, and the film goes on without those that do not come. */
import { LOST_FONT_MS, PREVIEW_FONTS_MS, PREVIEW_FONTS_SLOW_MS } from '../limits.ts';
import { FONTS_MISSED } from '../marks.ts';
import { embedFonts, type EmbedFontsContext } from './embedFonts.ts';

interface FontLoss {
  address: string;
  /** The status of a bad answer, or what the fetch failed with. */
  cause: unknown;
  elapsedMs: number;
}

export interface PreviewFontsContext extends Omit<EmbedFontsContext, 'retry' | 'installed' | 'onMissed'> {
  /** Until when addresses that never answered are not asked again. Whoever shows page after page keeps one for all. */
  lost?: Map<string, number>;
  noteLoss?: (loss: FontLoss) => void;
  budgetMs?: number;
}

/** A page that misses fonts ends with a mark, so that nobody keeps it. `onSlow` tells that they are long in coming. */
export async function embedPreviewFonts(
  html: string,
  context: PreviewFontsContext,
  onSlow?: () => void,
): Promise<string> {
  const budget = previewFontBudget(context, onSlow);
  let hasMissed = false;
  try {
    const fonted = await embedFonts(html, { ...context, fetch: budget.fetch, onMissed: () => (hasMissed = true) });
    return hasMissed ? fonted.html + FONTS_MISSED : fonted.html;
  } catch (failure) {
    context.warn(`[studio-server] preview fonts failed: ${(failure as Error).message}`);
    return html + FONTS_MISSED;
  } finally {
    budget.end();
  }
}

function previewFontBudget(context: PreviewFontsContext, onSlow?: () => void) {
  const { lost = new Map<string, number>(), noteLoss, budgetMs = PREVIEW_FONTS_MS } = context;
  const page = new AbortController();
  const timer = setTimeout(() => page.abort(new DOMException('font fetch timed out', 'TimeoutError')), budgetMs);
  for (const [address, until] of lost) if (until <= Date.now()) lost.delete(address);

  const budgeted: typeof fetch = async (asked, options) => {
    const address = asked instanceof Request ? asked.url : String(asked);
    if (lost.has(address)) throw new Error('font download lost a moment ago');
    const began = Date.now();
    const slow = onSlow && setTimeout(onSlow, PREVIEW_FONTS_SLOW_MS);
    const signal = options?.signal ? AbortSignal.any([options.signal, page.signal]) : page.signal;
    try {
      const answer = await context.fetch(asked, { ...options, signal });
      if (!answer.ok) noteLoss?.({ address, cause: answer.status, elapsedMs: Date.now() - began });
      return answer;
    } catch (cause) {
      const elapsedMs = Date.now() - began;
      // What fails at once costs nothing to try again, and is there as soon as the network is back.
      if (page.signal.aborted && elapsedMs >= budgetMs / 2) lost.set(address, Date.now() + LOST_FONT_MS);
      noteLoss?.({ address, cause, elapsedMs });
      throw cause;
    } finally {
      clearTimeout(slow);
    }
  };
  return { fetch: budgeted, end: () => clearTimeout(timer) };
}
