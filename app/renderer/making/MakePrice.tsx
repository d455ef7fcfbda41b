/*
 * Shows the money side of a request: its price, the balance, a shortage, or what is needed before
 * it can be paid for. The components ask useWhoPays for the route of the request's kind and return
 * null when they have nothing to say. The answer carries either a payer or a need, and testing for
 * one of these keys picks the branch. Prices come from wishPrice in plan credits, so a key's
 * dollars are converted before the two are compared.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { costWords, planAmount, planCreditsPerCost, usdAmount } from '@vantora/studio-contracts/account/credits.ts';
import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import type { CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import { wishPrice } from '@vantora/studio-contracts/making/prices.ts';
import type { RefObject } from 'react';
import { useWhoPays, type WhoPays } from '../account/whoPays.ts';
import { openKeyAsk } from '../frame/keyAsk.ts';
import { routeOf } from './asks.ts';

/** What the press beside it will cost. */
export function MakePrice({ ask }: { ask: CreationRequest }) {
  const paying = useWhoPays(routeOf(ask.kind));
  const price = wishPrice(ask);
  // A missing price and an amount of zero both show nothing.
  if (!price?.amount) return null;
  return (
    <span
      data-make-price
      aria-live="polite"
      title={`${price.label}. ${price.detail}`}
      className="figures px-2 text-tool whitespace-nowrap text-ink-2"
    >
      {costWords(price.amount, paying && 'payer' in paying ? paying.payer : 'plan')}
    </span>
  );
}

/** In a menu of choices: the price of each. */
export function ChoicePrice({ ask }: { ask: CreationRequest }) {
  // The empty object stands in when there is no price, so that destructuring doesn't throw and
  // amount is simply undefined.
  const { amount } = wishPrice(ask) ?? {};
  return amount ? <span className="figures ml-auto pl-4 text-ink-3">{amount.toLocaleString('en-US')}</span> : null;
}

/** What is left to pay it with. */
export function MakeBalance({ ask }: { ask: CreationRequest }) {
  const paying = useWhoPays(routeOf(ask.kind));
  // Past this line there is a payer, which the reads of payer, left and usd below rely on.
  if (!paying || 'need' in paying) return null;
  const isPlan = paying.payer === 'plan';
  // A key's balance may be null. Leaving here is what allows the non-null assertion on usd further
  // down.
  if (!isPlan && paying.usd === null) return null;
  const isShort = isTooLittle(paying, ask);
  return (
    <p
      data-make-balance={isPlan ? 'plan' : isShort ? 'short' : 'ok'}
      title={isPlan ? 'What your plan has left' : 'What your Zentrik API key has left'}
      className={`figures mt-1 border-t border-line px-[9px] pt-2 pb-1 ${isShort ? 'text-failed' : 'text-ink-2'}`}
    >
      {isPlan ? planAmount(paying.left) : usdAmount(paying.usd!)} left
    </p>
  );
}

/**
 * Turns the dollars into credits and compares strictly. If one dollar were 100 credits, 2 dollars
 * would give 200: enough for a price of 200, too little for 201. A null balance is never called
 * short, and a missing price counts as 0.
 */
const isTooLittle = (paying: WhoPays | undefined, ask: CreationRequest): boolean =>
  paying !== undefined &&
  'usd' in paying &&
  paying.usd !== null &&
  paying.usd * planCreditsPerCost < (wishPrice(ask)?.amount ?? 0);

/** The person's key has not enough left for it. */
export function MakeShortage({ ask }: { ask: CreationRequest }) {
  const paying = useWhoPays(routeOf(ask.kind));
  // isTooLittle is false for a null balance, so usd is a number in the message below.
  if (!paying || !('usd' in paying) || !isTooLittle(paying, ask)) return null;
  return (
    <p role="status" className="figures px-3.5 pb-2 text-read text-failed">
      Your Zentrik API key has only {usdAmount(paying.usd!)} left.
    </p>
  );
}

/**
 * Being a Record over PayNeed, the table must have an entry for each need, or it does not compile.
 */
const needs: Record<PayNeed, { words: string; action: string }> = {
  key: { words: 'Add a Zentrik API key to make this', action: 'Add key' },
  new_key: { words: 'Zentrik no longer accepts your API key', action: 'Replace key' },
  credits: { words: 'Your Zentrik API key has no credits left', action: 'Replace key' },
  vna_usage: { words: 'This month’s usage is used up. Your own key can pay', action: 'Add key' },
  vna_plan: { words: 'This needs a plan, or a Zentrik API key', action: 'Add key' },
};

/** Nobody would pay for it yet. */
export function MakeNeed({ ask, words: field }: { ask: CreationRequest; words: RefObject<HTMLElement | null> }) {
  const paying = useWhoPays(routeOf(ask.kind));
  // With a payer there is nothing to ask for; what remains has a need, which is the key into the
  // table.
  if (!paying || 'payer' in paying) return null;
  const { action, words } = needs[paying.need];
  return (
    <p
      role="status"
      data-words-bar-need={paying.need}
      className="flex items-center gap-2 rounded-t-panel bg-waiting-soft py-1.5 pr-2 pl-3.5 text-tool text-waiting"
    >
      <span className="min-w-0 flex-1">{words}</span>
      <Button size="tool" kind="line" onClick={() => openKeyAsk({ from: 'making', focus: () => field.current })}>
        {action}
      </Button>
    </p>
  );
}
