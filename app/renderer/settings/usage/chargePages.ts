import type { UsageCharge, UsagePage } from '@vantora/studio-contracts/account/usage.ts';

export type UsageHead = Pick<UsagePage, 'as_of' | 'window' | 'scope'>;

/** The charges of one question, page after page. All pages show the same moment, that of the first. */
export type ChargePages = { items: readonly UsageCharge[] } & (
  | { at: 'reading'; head?: UsageHead; cursor?: string }
  | { at: 'idle'; head: UsageHead; next: string | null; capped: boolean }
  | { at: 'failed'; head?: UsageHead; cursor?: string; message: string }
);

export type PagesEvent =
  | { type: 'page'; page: UsagePage }
  | { type: 'failed'; message: string }
  | { type: 'more' }
  | { type: 'retry' };

/** Older ones are reached by their day. */
export const mostCharges = 1_000;

export const firstPages: ChargePages = { at: 'reading', items: [] };

export function nextPages(pages: ChargePages, event: PagesEvent): ChargePages {
  const { items } = pages;
  switch (event.type) {
    case 'page':
      return pages.at === 'reading' ? withPage(pages, event.page) : pages;
    case 'failed':
      return pages.at === 'reading' ? { ...pages, at: 'failed', message: event.message } : pages;
    case 'more': {
      if (pages.at !== 'idle' || pages.next === null || pages.capped) return pages;
      return { at: 'reading', head: pages.head, items, cursor: pages.next };
    }
    case 'retry': {
      if (pages.at !== 'failed') return pages;
      const { cursor, head } = pages;
      return { at: 'reading', items, ...(head && { head }), ...(cursor !== undefined && { cursor }) };
    }
  }
}

function withPage(pages: Extract<ChargePages, { at: 'reading' }>, page: UsagePage): ChargePages {
  const { as_of, next_cursor: next, scope, window } = page;
  const head = pages.head ?? { as_of, scope, window };
  // The service may have cut a page from charges that are not this person's to see.
  if (page.items.length === 0 && next !== null) return { at: 'reading', head, items: pages.items, cursor: next };
  const items = [...pages.items, ...page.items];
  const capped = items.length > mostCharges || (items.length === mostCharges && next !== null);
  return { at: 'idle', head, items: items.slice(0, mostCharges), next, capped };
}
