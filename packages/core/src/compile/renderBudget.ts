import { RENDER_BUDGET } from '../limits.ts';

type BudgetKind = 'bytes' | 'mounts' | 'elements' | 'generated';

interface BudgetDetails {
  bytes: number;
  limitBytes: number;
  mounts?: number;
  elements?: number;
  limitElements?: number;
  exceeded: BudgetKind;
}

class RenderBudgetError extends Error {
  override name = 'RenderBudgetError';
  readonly details: BudgetDetails;

  constructor(message: string, details: BudgetDetails) {
    super(message);
    this.details = details;
  }
}

/** Named in charges for what stands in the page itself. */
export const ENTRY_PAGE = 'the entry page';

/** Counts what one page grows by while it is compiled, so that an oversized one fails early. */
export function createRenderBudget(limits: { bytes: number; mounts: number; elements: number } = RENDER_BUDGET) {
  const used = { bytes: 0, mounts: 0, elements: 0, generated: 0 };
  const advice = 'Mount large or repeated scenes fewer times.';

  return {
    used,
    charge(where: string, bytes: number) {
      used.bytes += bytes;
      used.mounts += 1;
      if (used.bytes <= limits.bytes && used.mounts <= limits.mounts) return;
      throw new RenderBudgetError(
        `Sub-composition mounts, ending at ${where}, add up to ${size(used.bytes)} across ${used.mounts} mounts. ` +
          `One render inlines at most ${size(limits.bytes)} of composition HTML in at most ${limits.mounts} mounts. ${advice}`,
        {
          bytes: used.bytes,
          limitBytes: limits.bytes,
          mounts: used.mounts,
          exceeded: used.mounts > limits.mounts ? 'mounts' : 'bytes',
        },
      );
    },
    chargeElements(where: string, count: number) {
      used.elements += count;
      if (used.elements <= limits.elements) return;
      const begin =
        where === ENTRY_PAGE
          ? `The entry page holds ${used.elements} elements.`
          : `Sub-composition mounts, ending at ${where}, add up to ${used.elements} elements.`;
      throw new RenderBudgetError(`${begin} One render inlines at most ${limits.elements} elements. ${advice}`, {
        bytes: used.bytes,
        limitBytes: limits.bytes,
        elements: used.elements,
        limitElements: limits.elements,
        exceeded: 'elements',
      });
    },
    chargeGenerated(where: string, bytes: number) {
      used.generated += bytes;
      if (used.generated <= limits.bytes) return;
      throw new RenderBudgetError(
        `Scripts, styles and rebased asset paths generated for compositions, ending at ${where}, add up to ` +
          `${size(used.generated)}. One render generates at most ${size(limits.bytes)} for its mounts. Merge small inline ` +
          `scripts and style rules, keep data-composition-id values short, or mount scenes fewer times.`,
        { bytes: used.generated, limitBytes: limits.bytes, exceeded: 'generated' },
      );
    },
  };
}

export type RenderBudget = ReturnType<typeof createRenderBudget>;

function size(bytes: number): string {
  if (bytes < 1024) return `${bytes} bytes`;
  return bytes < 1024 * 1024 ? `${Math.round(bytes / 1024)} KB` : `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}
