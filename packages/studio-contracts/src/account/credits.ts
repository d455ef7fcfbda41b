/** The service counts costs in API credits; plans are counted in thousandths of them. */
export const planCreditsPerCost = 1000;

/** `amount`: as it is shown. */
export function creditsFor(cost: number): { amount: number; exact: number } {
  const exact = cost * planCreditsPerCost;
  return { amount: exact > 0 ? Math.max(1, Math.round(exact)) : 0, exact };
}

const grouped = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2 });

/** 1,200 */
export const creditNumber = (amount: number): string => grouped.format(amount);

export const planAmount = (amount: number): string => `${creditNumber(amount)} credit${amount === 1 ? '' : 's'}`;

const dollars = new Intl.NumberFormat('en-US', { style: 'currency', currency: 'USD' });

export const usdAmount = (usd: number): string => dollars.format(usd);

/** A plan is counted in credits, a key in money. */
export const costWords = (credits: number, payer: 'plan' | 'key'): string =>
  payer === 'key' ? usdAmount(credits / planCreditsPerCost) : planAmount(credits);
