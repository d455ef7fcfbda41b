/*
 * Puts a question to the guide and confirms the changes that it offers. A question gets a session,
 * notes which proposals are already there, posts the text and leaves the listening to
 * `askGuideSession`; the proposal id of a card that comes back can then go to `keep`. Both ways
 * run through `refusing`, which swaps the failures it knows for sentences that a person can read.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { z } from 'zod';
import { type BrandCall } from '../client/brandCall.ts';
import { BrandApiError, hasCode } from '../client/brandApiError.ts';
import { type GuideAnswer, proposalOffers } from './guideReply.ts';
import { askGuideSession } from './guideSession.ts';

const usualGraceMs = 20_000;
const session = z.object({ session_id: z.string().min(1) });
const message = z.object({ message_id: z.string().min(1) });
const kept = z.object({ outcome: z.string(), target: z.string().nullish() });

interface GuideParts {
  call: BrandCall;
  /** The service's own address; nothing while nobody is signed in. */
  origin: () => Promise<string | undefined>;
  graceMs?: number;
}

/** Zibbo in the workspace's own session, where it can offer changes to the brand kits. */
export function createGuide({ call, graceMs = usualGraceMs, origin }: GuideParts) {
  const refusing = async <Result>(work: () => Promise<Result>): Promise<Result> => {
    try {
      return await work();
    } catch (failure) {
      throw guideSessionRefusal(failure);
    }
  };
  return {
    /** Nothing where no answer came. */
    ask: (text: string, signal: AbortSignal): Promise<GuideAnswer | null> =>
      refusing(async () => {
        const address = await origin();
        if (!address) return null;
        const { session_id: sessionId } = await call(session, 'POST', '/v1/sessions', { kind: 'guide' }, signal);
        const path = `/v1/sessions/${encodeURIComponent(sessionId)}`;
        // Has to be read before the message is posted. A proposal that this very message brings
        // about would otherwise count as known, and the reader would pass over it.
        const known = new Set(
          proposalOffers(await call(z.unknown(), 'GET', `${path}/proposals`, undefined, signal)).map(
            ({ proposalId }) => proposalId,
          ),
        );
        const { message_id: messageId } = await call(message, 'POST', `${path}/messages`, { text }, signal);
        return askGuideSession({ call, graceMs, known, messageId, origin: address, sessionId, signal });
      }),
    /** Makes a change that the person has agreed to. */
    keep: (proposalId: string) =>
      refusing(() => call(kept, 'POST', `/v1/kit-change-proposals/${encodeURIComponent(proposalId)}/keep`)),
  };
}

/**
 * Gives back what is to be thrown and does not throw itself. A failure that it does not know comes
 * back as it was.
 */
function guideSessionRefusal(failure: unknown): unknown {
  const refuse = (sentence: string) => new Refusal(sentence, { cause: failure });
  if (hasCode(failure, 'kit_change_proposal_gone'))
    return refuse(
      'That change is no longer waiting: it ran out or Zibbo replaced it. Nothing was changed. Ask Zibbo again.',
    );
  if (hasCode(failure, 'kit_change_in_progress'))
    return refuse('That change is being applied right now. Read the kit in a moment to see whether it landed.');
  // Any 404 counts as switched off, whichever call it came from, `keep` included. The proposal
  // codes are therefore tested first: one that arrives with a 404 would otherwise get this
  // sentence.
  if (hasCode(failure, 'flag_off') || (failure instanceof BrandApiError && failure.status === 404))
    return refuse(
      'Zibbo is not switched on for this workspace yet. Nothing was asked. The person can ask in Snipfold on the web.',
    );
  return failure;
}
