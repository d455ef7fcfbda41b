import { type Fields, fieldsOf, listOf, textOf } from '@vantora/agents/parsers/parser.ts';

/** A change to a kit that the guide offers. Nothing happens until the person has agreed. */
export interface ProposalCard {
  proposalId: string;
  kitId: string;
  kitName: string;
  summary: string;
  /** The messages that have led to it; null where that is not known. */
  causedBy: string[] | null;
}

export type GuideAnswer =
  | { kind: 'words'; text: string }
  | { kind: 'refused'; code: string }
  | { kind: 'card'; card: ProposalCard }
  | { kind: 'quiet' | 'unmatched' };

/** News of its own work, which are no answer. */
const leftOut = new Set(['progress', 'thinking', 'tool']);

/** Nothing for an offer that does not say what it is about. */
function cardOf(offer: Fields): ProposalCard | undefined {
  const { brand_kit_id: kitId, kit_name: kitName, summary } = fieldsOf(offer.change) ?? {};
  const card = {
    proposalId: textOf(offer.proposal_id),
    kitId: textOf(kitId),
    kitName: textOf(kitName),
    summary: textOf(summary),
  };
  if (Object.values(card).includes('')) return undefined;
  const causes = Array.isArray(offer.caused_by) ? (offer.caused_by as unknown[]) : [null];
  return { ...card, causedBy: causes.every((one) => typeof one === 'string') ? causes : null };
}

export const proposalOffers = (answer: unknown): ProposalCard[] =>
  listOf(fieldsOf(answer)?.offers).flatMap((offer) => cardOf(offer) ?? []);

/** Finds the answer to one message among all that is said in the session. `known`: proposals that were there before it. */
export function guideReplyReader(messageId: string, known: ReadonlySet<string>) {
  const words: string[] = [];
  let isHeard = false;
  let hasWorked = false;

  return {
    words: () => words.join('\n\n'),
    hear(event: unknown): GuideAnswer | undefined {
      const { type, data: told } = fieldsOf(event) ?? {};
      const data = fieldsOf(told) ?? {};
      isHeard ||= type === 'message' && data.role === 'user' && data.message_id === messageId;
      if (!isHeard) return undefined;
      switch (type) {
        case 'kit_change.proposed': {
          const card = cardOf(data);
          if (!card || known.has(card.proposalId)) return undefined;
          return card.causedBy?.includes(messageId) === false ? { kind: 'unmatched' } : { kind: 'card', card };
        }
        case 'message':
          if (data.role === 'agent' && data.lane === 'client' && textOf(data.text) && !leftOut.has(textOf(data.kind)))
            words.push(textOf(data.text));
          return undefined;
        case 'message.status':
          return data.message_id === messageId && data.status === 'failed'
            ? { kind: 'refused', code: textOf(data.failure_code) || 'failed' }
            : undefined;
        case 'error':
          return data.retryable === true ? undefined : { kind: 'refused', code: 'error' };
        case 'agent.status':
          hasWorked ||= data.busy === true;
          if (data.busy !== false) return undefined;
          if (words.length) return { kind: 'words', text: words.join('\n\n') };
          return hasWorked ? { kind: 'quiet' } : undefined;
        default:
          return undefined;
      }
    },
  };
}
