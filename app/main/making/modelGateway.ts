import { untilFree } from '@vantora/account/gateway/models/untilFree.ts';
import type { KeyCards } from '@vantora/runs/keyCards.ts';
import { readBody } from '@vantora/system/http/request.ts';
import type { Gateway } from '@vantora/tools/vision/askModel.ts';
import { randomUUID } from 'node:crypto';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { agentPays } from './paidWishes.ts';

const longestAnswer = 16 * 2 ** 20;

/** The maker's way to models, for tools that look at pictures. Nothing where nobody could pay. */
export function modelGateway(host: Host, keyCards: KeyCards): Gateway | undefined {
  if (!host.joints.ask('account')) return undefined;
  return async ({ body, feature, headers, route, run, signal, timeoutMs }) => {
    const request = {
      ...{ route, feature, signal, timeoutMs },
      body: JSON.parse(Buffer.from(body).toString()) as unknown,
      headers: { ...headers, 'idempotency-key': randomUUID() },
    };
    try {
      const sent = await agentPays(host)(run.project, 'have pictures read', async () =>
        untilFree(async () => payingOf(host).payer.send(request), signal),
      );
      if ('need' in sent) {
        keyCards.show(run.jobId, sent.need);
        const need = sent.need === 'credits' || sent.need === 'new_key' ? 'key' : sent.need;
        return { need, ...(sent.skip && { skip: sent.skip }) };
      }
      const { by, response } = sent;
      const text = String(await readBody(response, longestAnswer, signal));
      return { payer: by.payer, response: { status: response.status, text } };
    } catch (failure) {
      signal.throwIfAborted();
      const { cause, name } = failure as Error;
      if (name !== 'Offline' && !(cause instanceof Error)) throw failure;
      const isLate = cause instanceof Error && (cause as { reason?: string }).reason === 'timeout';
      return { payer: 'plan', response: isLate ? 'timeout' : 'offline' };
    }
  };
}
