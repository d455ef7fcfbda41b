/*
 * Adds up the mounted HTML, the mounts, the elements and the generated text of one page, and
 * throws as soon as a total passes its limit. The charging methods share one set of totals held in
 * a closure, so charges count together only when they go to the same budget. An amount is added
 * before it is checked: a total exactly at the limit passes, and a refused amount stays counted.
 * The error pairs a readable message with the figures behind it.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { RENDER_BUDGET } from '../limits.ts';

type BudgetKind = 'bytes' | 'mounts' | 'elements' | 'generated';

interface BudgetDetails {
  bytes: number;
  limitBytes: number;
  mounts?: number;
  elements?: number;
  limitElements?: number;
  /**
   * Tells which total broke its limit, and so how to read `bytes`: for 'generated' it is the
   * generated text, otherwise the mounted HTML.
   */
  exceeded: BudgetKind;
}

class RenderBudgetError extends Refusal {
  readonly details: BudgetDetails;

  constructor(message: string, details: BudgetDetails) {
    super(message);
    this.details = details;
  }
}

/** Named in charges for what stands in the page itself. */
export const ENTRY_PAGE = 'the entry page';

const LINK_ONCE = 'Bundle scripts and fonts with the project, or link each one once.';
/**
 * Keys must match the `where` strings of the callers letter for letter; any other string is taken
 * for a composition and gets the general message.
 */
const GENERATED_KINDS = new Map([
  [
    'composition variables',
    { what: 'Composition variable styles', advice: 'Shorten the variable values or declare them on fewer elements.' },
  ],
  [
    'variable media sources',
    { what: 'Variable-bound media sources', advice: 'Use shorter URLs or bind fewer elements.' },
  ],
  ['scripts', { what: 'Inlined scripts', advice: LINK_ONCE }],
  ['style sheets', { what: 'Inlined style sheets', advice: LINK_ONCE }],
]);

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
      // Page and mounts share this total: with a limit of 100, a page of 60 elements leaves room
      // for 40 mounted ones.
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
    /** `where` is a scene's file, or one of the kinds that belong to none. */
    chargeGenerated(where: string, bytes: number) {
      // Held to the same limit as the mounted HTML but counted apart, so with a limit of 10 MB a
      // page may reach 10 MB of either.
      used.generated += bytes;
      if (used.generated <= limits.bytes) return;
      const [sum, limit] = [size(used.generated), `One render generates at most ${size(limits.bytes)}`];
      const kind = GENERATED_KINDS.get(where);
      const message = kind
        ? `${kind.what} add up to ${sum}. ${limit}. ${kind.advice}`
        : `Scripts, styles and rebased asset paths generated for compositions, ending at ${where}, add up to ${sum}. ` +
          `${limit} for its mounts. Merge small inline scripts and style rules, keep data-composition-id values short, or ` +
          'mount scenes fewer times.';
      throw new RenderBudgetError(message, { bytes: used.generated, limitBytes: limits.bytes, exceeded: 'generated' });
    },
  };
}

export type RenderBudget = ReturnType<typeof createRenderBudget>;

function size(bytes: number): string {
  if (bytes < 1024) return `${bytes} bytes`;
  // Kilobytes are rounded to whole numbers and megabytes to one decimal: 1536 bytes read "2 KB",
  // 1572864 read "1.5 MB".
  return bytes < 1024 * 1024 ? `${Math.round(bytes / 1024)} KB` : `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}
