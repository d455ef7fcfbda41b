/*
 * Answers a program's request by sending it on to the paid service, after checking the route, the
 * load and what may leave the computer. Routes that cost go through the checks for buying and then
 * to one order or several batches, while the others are read as whoever paid for the job. Both
 * ways share a map from job ids to their purchases: buying fills it, and looking uses it to pick
 * the payer and to forget orders that failed. Failures while serving become answers, and each
 * request that gets that far is tracked.
 */
import { retiredImageModels } from '@vantora/studio-contracts/making/prices.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { Payer } from '../paying/payer.ts';
import { failureAnswer, handBack, lacking, refuse, signInFirst } from './answers.ts';
import { checkModelCall } from './checkModelCall.ts';
import { answerMs, type GatewayAnswer, type GatewayRequest, jsonOf, pick } from './gatewayRequest.ts';
import { gatewayRoute, type GatewayRoute } from './gatewayRoutes.ts';
import type { Caller } from './grants.ts';
import { type Bought, payOnce, wasSent } from './payOnce.ts';
import { inBatches } from './translationBatches.ts';

/** A model may be shown a picture and asked about it. */
const pictureQuestion = {
  ...{ mostBytes: 10e6, models: ['claude-sonnet-4-5'], mostTokens: 4096 },
  parts: ['image', 'text'] as const,
};
const mostAtOnce = 8;
const mostEachMinute = 240;
const jobsKnown = 2000;

/**
 * The maker's services for programs that agents run, and for the renderer of films: in the person's name and at their
 * cost, but only what films are made of. Such a program never holds a proof of the person's.
 */
export function createServiceGateway(
  payerNow: () => Payer | undefined,
  /** Why something must not leave this computer for a project's film. */
  uploadRefusal: (project: Folder, asked: GatewayRequest) => Promise<string | undefined> = async () => undefined,
) {
  /** What is being made, by its id. */
  const jobs = new Map<string, Bought>();
  // Counted for each caller object. The weak map lets a caller's counts go once nothing else holds
  // the caller.
  const loads = new WeakMap<Caller, { now: number; minute: number; count: number }>();

  function remember(bought: Bought) {
    const { id, request_id, video_id, video_translation_ids, voice_id } = (bought.data ?? {}) as Record<
      string,
      unknown
    >;
    // Answers name their jobs in different fields, and translations give a list, which is
    // flattened so that each id leads to the same purchase.
    for (const known of [id, request_id, video_id, voice_id, video_translation_ids].flat())
      if (typeof known === 'string') jobs.set(known, bought);
    // A map lists its keys in the order they were first set, so the oldest go first: with 2003
    // known, three are deleted and the rest of the loop does nothing.
    for (const oldest of jobs.keys()) if (jobs.size > jobsKnown) jobs.delete(oldest);
  }

  async function buy(
    payer: Payer,
    caller: Caller,
    asked: GatewayRequest,
    { action, kind }: GatewayRoute & { costs: true },
  ): Promise<GatewayAnswer> {
    // These checks come before anything is sent or the caller is asked to allow it, so a refusal
    // here costs nothing.
    if (caller.order() === undefined)
      return { answer: refuse(403, 'request_ended', 'The request that this was for has ended.') };
    const why = caller.forbidden?.();
    if (why) return { answer: refuse(403, 'generation_off', why) };
    const problem = kind === 'vision' && checkModelCall(pictureQuestion, asked.body);
    if (problem) return { answer: refuse(400, problem, 'Here a model answers one question about one picture.') };
    const unmade = kind === 'image' && pictureProblem(asked);
    if (unmade) return { answer: unmade };
    // Each batch of a translation passes through here by itself, so its ids are remembered even
    // when a later batch fails.
    const send = async (one: GatewayRequest, by?: GatewayAnswer['by']) => {
      const bought = await payOnce(payer, caller, one, by);
      remember(bought);
      return bought;
    };
    return caller.allowed(action, async () =>
      kind === 'translation'
        ? inBatches(asked, { payer, send, wasSent: async (key) => wasSent(caller, asked.path, key) })
        : send(asked),
    );
  }

  /** As whoever has paid for it, and else as whoever else is here. */
  async function look(payer: Payer, caller: Caller, asked: GatewayRequest): Promise<GatewayAnswer> {
    const { body, headers, method, path, signal } = asked;
    // The job's id can be any part of the path or the query's text: "/v3/images/abc?x=1" is tried
    // as "v3", "images", "abc" and "x=1", and the first known one counts.
    const job = path
      .split(/[/?]/)
      .map((id) => jobs.get(id))
      .find(Boolean);
    const request = {
      ...{ method, path, signal, timeoutMs: answerMs, headers: pick(headers, ['accept', 'content-type', 'range']) },
      ...(method !== 'GET' && { body }),
    };
    const by = job?.by;
    const first = await payer.read({ ...request, ...(by && { by }) });
    // Just a GET is tried again with the other payer, since repeating another method could do its
    // work twice. A 500 is no sign of a wrong account and is handed back as it is.
    const isElsewhere = method === 'GET' && (!first || [401, 403, 404].includes(first.status));
    const second = isElsewhere
      ? await payer.read({ ...request, first: by?.payer === 'key' ? 'plan' : 'key' }).catch(() => undefined)
      : undefined;
    // The second answer wins if it is good or the only one. Otherwise the first stays, as it came
    // from the payer who is more likely to own the job.
    const found = second?.ok || !first ? second : first;
    // The answer that is not used has its body cancelled, so that its connection isn't held open.
    await (found === first ? second : first)?.body?.cancel();
    if (!found) return { answer: lacking(caller, 'key') };
    const answer = await handBack(caller, found, by);
    // A clone is read, because a body can be read once and the program still needs it.
    const told = jsonOf(new Uint8Array(await answer.clone().arrayBuffer()))?.data as { status?: unknown } | undefined;
    // Whoever asks for the same again wants another try, not this answer.
    if (told?.status === 'failed' || told?.status === 'cancelled') await job?.forget?.();
    return { answer, ...(by && { by }) };
  }

  return async (caller: Caller, given: GatewayRequest): Promise<Response> => {
    const payer = payerNow();
    // As the service will read it: without "..".
    const { pathname, search } = new URL(given.path, 'http://service');
    // The route check and the sending use this same path. "/v3/images/../../v1/oauth/userinfo" is
    // judged as "/v1/oauth/userinfo", not as something below images.
    const asked = { ...given, path: pathname + search };
    const route = gatewayRoute(caller, asked.method, pathname);
    if (!route) return refuse(403, 'route_not_allowed', 'Programs of agents cannot ask for this.');
    if (!payer) return signInFirst();
    const load = loads.get(caller) ?? { now: 0, minute: 0, count: 0 };
    loads.set(caller, load);
    const minute = Math.floor(Date.now() / 60_000);
    if (load.minute !== minute) Object.assign(load, { minute, count: 0 });
    // With eight running, the request is refused before it is counted. Otherwise the 241st within
    // a clock minute is refused, and further ones keep counting until the minute changes.
    if (load.now >= mostAtOnce || ++load.count > mostEachMinute) {
      const error = { code: 'too_many_requests', message: 'Too many requests at once. Wait for the first answers.' };
      return Response.json({ error }, { status: 429, headers: { 'retry-after': '10' } });
    }
    // No await lies between the check and this line, so two requests can't both take the last
    // place. The finally below gives it back, also after a failure.
    load.now++;
    const serve = async (): Promise<GatewayAnswer> => {
      const why = caller.renders ? undefined : await uploadRefusal(caller.project, asked);
      if (why) return { answer: refuse(403, 'reference_refused', why) };
      return route.costs ? buy(payer, caller, asked, route) : look(payer, caller, asked);
    };
    const { answer, by } = await serve()
      .catch((failure: unknown): GatewayAnswer => ({ answer: failureAnswer(failure, asked.signal) }))
      .finally(() => load.now--);
    track('desktop_zentrik_call', {
      ...{ via: 'gateway', kind: route.kind, outcome: answer.status, ...(by && { payer: by.payer }) },
      ...(!route.costs && { charge: 'free' }),
    });
    return answer;
  };
}

/**
 * Gives the refusal, or undefined when the order may go on. The content type is looked at first,
 * so JSON sent as plain text is refused too.
 */
function pictureProblem({ body, headers }: GatewayRequest): Response | undefined {
  const wish = /^application\/json\b/.test(headers.get('content-type') ?? '') && jsonOf(body);
  if (!wish) return refuse(400, 'invalid_json', 'Send a JSON object, with the content type application/json.');
  const retired = retiredImageModels.get(wish.model);
  return retired === undefined ? undefined : refuse(400, 'image_model_retired', retired);
}
