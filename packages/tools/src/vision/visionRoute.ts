/*
 * Turns a request body into a question for `askModel` and the outcome into an HTTP response. Calls
 * of one created route share its slots, so a call may wait before it starts. A body of the wrong
 * shape answers 400, a refusal 403, a passed time limit 504 and any other failure 502.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';

import { parseObject } from '@vantora/agents/parsers/parser.ts';
import { createCheckSlots } from '../slots.ts';
import { askModel, visionQuestion } from './askModel.ts';

export const mostVisionBytes = 24_000_000;

const expected = 'expected { system, blocks: [text or image blocks], schema?: JSON schema }';

/** Answers the tools of a run that ask a model about pictures, a few at a time. */
export function createVisionRoute(longestMs = 300_000) {
  const slots = createCheckSlots(4);
  return async (body: string, asking: Parameters<typeof askModel>[1]): Promise<Response> => {
    const question = visionQuestion.safeParse(parseObject(body)).data;
    if (!question) return Response.json({ error: expected }, { status: 400 });
    let limit: AbortSignal | undefined;
    try {
      return await slots.withSlot(asking.signal, Infinity, async () => {
        // The clock starts once a slot is held, so waiting for one costs no time. It spans all
        // replies to a question, while the reader's `timeoutMs` holds for each try.
        limit = timeLimit(longestMs);
        const signal = AbortSignal.any([asking.signal, limit]);
        const { cut, text } = await askModel(question, { ...asking, signal });
        return Response.json({ text, cut });
      });
    } catch (failure) {
      const { message } = failure as Error;
      // Checked before the kind of failure, because a passed limit may surface as any error.
      // `limit` is undefined if the call failed while waiting for its slot.
      if (limit?.aborted && !asking.signal.aborted)
        return Response.json(
          { error: 'Reading the pictures took too long. Ask about fewer of them.' },
          { status: 504 },
        );
      return failure instanceof Refusal
        ? Response.json({ refusal: message }, { status: 403 })
        : Response.json({ error: message }, { status: 502 });
    }
  };
}
