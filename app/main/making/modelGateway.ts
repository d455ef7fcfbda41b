/*
 * Sends model requests through the app's payer and turns the outcome into one of three answers: a
 * response with its text, a need such as a key, or "offline" or "timeout". Agents and pages share
 * `gatewayFor` and differ in how they pay: an agent's request goes through `agentPays` and can
 * show a key card, while a page's runs directly because its consent was asked before.
 */
import { untilFree } from '@vantora/account/gateway/models/untilFree.ts';
import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import type { KeyCards } from '@vantora/runs/keyCards.ts';
import { readBody } from '@vantora/system/http/request.ts';
import type { Gateway } from '@vantora/tools/vision/askModel.ts';
import { randomUUID } from 'node:crypto';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { agentPays } from './paidWishes.ts';

/**
 * 16 MiB, the most that is read of an answer.
 */
const longestAnswer = 16 * 2 ** 20;

type Run = Parameters<Gateway>[0]['run'];
type Sent = Awaited<ReturnType<typeof untilFree>>;

/** The maker's way to models, for tools that look at pictures. Nothing where nobody could pay. */
export const modelGateway = (host: Host, keyCards: KeyCards): Gateway | undefined =>
  gatewayFor(host, {
    pays: ({ project }, work) => agentPays(host)(project, 'have pictures read', work),
    needs: ({ jobId }, need) => keyCards.show(jobId, need),
  });

/** The same for work of a page, which has asked for the person's consent as a whole. */
export const wishedModelGateway = (host: Host): Gateway | undefined =>
  gatewayFor(host, { pays: (_run, work) => work() });

interface GatewayUse {
  pays: (run: Run, work: () => Promise<Sent>) => Promise<Sent>;
  needs?: (run: Run, need: PayNeed) => void;
}

function gatewayFor(host: Host, { needs, pays }: GatewayUse): Gateway | undefined {
  // Decided when the gateway is built, not at each request.
  if (!host.joints.ask('account')) return undefined;
  return async ({ body, feature, headers, route, run, signal, timeoutMs }) => {
    // Built once, outside the function given to `untilFree`, so a repeated send carries the same
    // idempotency key. A body that isn't JSON throws here, ahead of the `try`, and is not taken
    // for a lost connection.
    const request = {
      ...{ route, feature, signal, timeoutMs },
      body: JSON.parse(Buffer.from(body).toString()) as unknown,
      headers: { ...headers, 'idempotency-key': randomUUID() },
    };
    try {
      const sent = await pays(run, async () => untilFree(async () => payingOf(host).payer.send(request), signal));
      if ('need' in sent) {
        needs?.(run, sent.need);
        // The caller hears "key" for both of these, while `needs` above was told the exact need.
        const need = sent.need === 'credits' || sent.need === 'new_key' ? 'key' : sent.need;
        return { need, ...(sent.skip && { skip: sent.skip }) };
      }
      const { by, response } = sent;
      const text = String(await readBody(response, longestAnswer, signal));
      return { payer: by.payer, response: { status: response.status, text } };
    } catch (failure) {
      // Has to come first, or a cancelled request could be reported as offline.
      signal.throwIfAborted();
      const { cause, name } = failure as Error;
      // Failed connections are told by the name Offline or by an Error as their cause, which is
      // how fetch wraps network failures. Anything else is thrown on.
      if (name !== 'Offline' && !(cause instanceof Error)) throw failure;
      const isLate = cause instanceof Error && (cause as { reason?: string }).reason === 'timeout';
      return { payer: 'plan', response: isLate ? 'timeout' : 'offline' };
    }
  };
}
