import { costWords } from '@vantora/studio-contracts/account/credits.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteGuardRefusal } from '@vantora/system/reports/noteGuardRefusal.ts';
import { AsyncLocalStorage } from 'node:async_hooks';
import type { PaidBy } from './payer.ts';

export interface PaidQuestion {
  message: string;
  detail: string;
  yes: string;
}

export interface PaidWish {
  project: Folder;
  title?: string;
  /** Goes on after "asked to". */
  action?: string;
  /** Further sentences on what is made. */
  more?: string;
  /** About what it costs, in credits of the plan. */
  credits?: number | null | undefined;
  /** It never comes to more. */
  most?: number;
  /** An agent asks, not a page. */
  fromAgent?: boolean;
  /** Somebody else's work is in the project: its pages or texts may have led to the wish. */
  isReceived: (project: Folder) => Promise<boolean>;
  /** Shows the question where the wish came from. */
  ask: (question: PaidQuestion) => Promise<boolean>;
}

interface Wish {
  confirm: (by: PaidBy) => Promise<boolean>;
  /** Who was last about to pay for it; nobody for what costs nothing. */
  by?: PaidBy;
}

/**
 * Whether the person wants something paid. They are asked where work of somebody else is in play, once for each act, and
 * only when it comes to paying. A yes is for the payer that it was given for.
 */
export function createConsent(payer: () => string | undefined) {
  const wishes = new AsyncLocalStorage<Wish>();
  let generation = 0;

  return {
    /** Another account is signed in, or another key saved: what was allowed before is not any more. */
    payerChanged() {
      generation++;
    },
    /** Does `work`, and pays for what it needs only as `wish` lets it. */
    async with<Result>({ ask, isReceived, project, ...wish }: PaidWish, work: () => Promise<Result>): Promise<Result> {
      let answer: Promise<boolean> | undefined;
      const [before, owner] = [generation, payer()];
      const find = async (by: PaidBy) => {
        const isWished = !(await isReceived(project)) || (await ask(paidQuestion(by, owner, wish)));
        if (!isWished) noteGuardRefusal('paid', 'not_confirmed', project);
        return isWished;
      };
      const asked: Wish = {
        async confirm(by) {
          const isConfirmed = (await (answer ??= find(by))) && generation === before && payer() === owner;
          if (isConfirmed) asked.by = by;
          return isConfirmed;
        },
      };
      return wishes.run(asked, work);
    },
    /** For the payer, right before something is paid. Outside of such work nobody has been asked, so nothing is. */
    confirmed: async (by: PaidBy): Promise<boolean> => (await wishes.getStore()?.confirm(by)) ?? false,
    /** Whether the work that asks has taken from the person's plan. */
    usesPlan: (): boolean => wishes.getStore()?.by?.payer === 'plan',
  };
}

function paidQuestion(
  by: PaidBy,
  owner = 'the current account',
  {
    action = 'run a paid Zentrik action',
    credits,
    fromAgent = false,
    more,
    most = 0,
    title = 'Allow this action to use Zentrik credits?',
  }: Pick<PaidWish, 'action' | 'credits' | 'fromAgent' | 'more' | 'most' | 'title'>,
): PaidQuestion {
  const purse = by.payer === 'plan' ? `from the signed-in Zentrik plan of ${owner}` : 'with your Zentrik API key';
  const bound = credits && most > credits ? `, and at most ${costWords(most, by.payer)}` : '';
  const cost = credits ? ` for about ${costWords(credits, by.payer)}${bound}` : '';
  const ownWish = fromAgent ? '\n\nGo ahead only if you just asked for this yourself.' : '';
  return {
    message: title,
    detail: `Vantora asked to ${action}${cost}. It is paid ${purse}.${more ? ` ${more}` : ''}${ownWish}`,
    yes: 'Allow',
  };
}
