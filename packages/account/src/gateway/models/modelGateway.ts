/*
 * Takes a call of the app's own agent, sends it to the model's service at the cost of whoever
 * pays, and streams the answer back. `serve` finds the form of the call and keeps its clock,
 * `answer` checks it, takes out pictures and turns refusals into errors of that form, and `send`
 * makes the call shorter or smaller and repeats it. What the service holds, which forms go without
 * pictures and which features it has told of are shared by all calls of one gateway.
 * `payerChanged` has to be called when another account pays, since the first two hold for one
 * account only.
 */
import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import type { Response as ServiceAnswer } from 'undici';
import type { PaidBy, Payer } from '../../paying/payer.ts';
import { readErrorBody } from '../../paying/readErrorBody.ts';
import { SignedOut } from '../../signedInRequest.ts';
import { type GatewayRequest, jsonOf, pick } from '../gatewayRequest.ts';
import type { Caller } from '../grants.ts';
import { type Clock, startClock } from './callClock.ts';
import { sendDirectly } from './directModels.ts';
import { createHeldCalls, featuresHeader, heldHeader } from './heldCalls.ts';
import { type ModelApi, modelApis, type ModelCall, picturesOf } from './modelApis.ts';
import { createRefusedPictures } from './refusedPictures.ts';
import { readAlong } from './readAlong.ts';
import { untilFree } from './untilFree.ts';

/** What the app's own agent may send at once. */
export const mostModelBytes = 32 * 2 ** 20;

interface ModelGatewayParts {
  /**
   * Asked again for each attempt, as the payer can change or go while the gateway lives. Without
   * one, calls are refused with 403.
   */
  payer: () => Payer | undefined;
  refusedFile: string;
  /** Something was paid for: less is left of the plan. At most once a minute. */
  onPaid: () => void;
  /** The service sees no more pictures in such calls. */
  blocked?: (api: ModelApi['name']) => void;
  /** The environment, where calls go straight to the makers of models. */
  direct?: NodeJS.ProcessEnv | undefined;
  pausesMs?: readonly number[];
}

/**
 * Ten minutes, 10 seconds more than the `answerMs` for which the service may stay silent.
 */
const callMs = 10 * 60_000;
const paidEveryMs = 60_000;
const smallBytes = 16 * 1024;
/**
 * Without its last part, so that the path of the request can follow it, be it `/messages` or
 * `/responses`.
 */
const root = paidRoutes.agent.path.replace(/\/messages$/, '');

const needWords: Record<PayNeed, string> = {
  key: 'The Vantora agent needs a Vantora plan that includes it, or a Zentrik API key. Add one in Settings.',
  new_key: 'Zentrik no longer takes your API key. Add a new one in Settings.',
  credits: 'Your Zentrik API key is out of credits.',
  vna_usage: 'Your Vantora plan is out of credits for this month.',
  vna_plan: 'The Vantora agent needs a Vantora plan or a Zentrik API key.',
};

/**
 * The way of the app's own agent to its model: at the person's cost, word by word as they come. Whatever goes wrong is an
 * answer in the form that the agent speaks.
 */
export function createModelGateway({
  blocked,
  direct,
  onPaid,
  payer: payerNow,
  pausesMs,
  refusedFile,
}: ModelGatewayParts) {
  const refusedPictures = createRefusedPictures(refusedFile);
  const heldCalls = createHeldCalls();
  /** Kinds of calls that go without pictures, for as long as the same account pays. */
  const withoutPictures = new Set<ModelApi['name']>();
  // What the service said last that it can do. It is empty before the first answer, so the first
  // call goes whole and unpacked.
  let features = '';
  let paidAt = 0;

  async function send(caller: Caller, api: ModelApi, call: ModelCall, asked: GatewayRequest, clock: Clock) {
    const { headers, path, signal } = asked;
    const whole = JSON.stringify(call);
    // Made from the whole call, never from the shortened or packed body, so that each repeat
    // carries the same key and is not paid twice. Another order, path or a picture taken out gives
    // another key.
    const key = contentHash(`${caller.order()}\n${path}\n${whole}`).slice(0, 32);
    // Who paid for the first attempt; repeats of this call are sent with the same payer.
    let by: PaidBy | undefined;
    const post = async (body: string) => {
      const packed = features.includes('gzip') && body.length > smallBytes;
      clock.note({ model: String(call.model), requestBytes: body.length });
      const sent = await payerNow()!.send({
        ...{ route: root + path, api: 'snipfoldApi', feature: paidRoutes.agent.feature, isSmall: true },
        ...{
          body: packed ? await promisify(gzip)(body) : Buffer.from(body),
          signal,
          timeoutMs: callMs,
          ...(by && { by }),
        },
        headers: {
          ...pick(headers, ['accept', 'anthropic-version', 'anthropic-beta']),
          ...{ 'content-type': 'application/json', 'idempotency-key': key },
          ...(packed && { 'content-encoding': 'gzip' }),
        },
        switched: async () => clock.mark('sentMs'),
      });
      clock.mark('headersMs');
      if ('need' in sent) return sent;
      ({ by } = sent);
      features = sent.response.headers.get(featuresHeader) ?? features;
      return sent;
    };
    const ask = async () => {
      const held = api.name === 'messages' ? heldCalls.shorten(caller, api, call) : undefined;
      // If the base holds the first message and the call has three, only the base's id and the
      // last two are sent. Calls in the `responses` form always go whole.
      const short = features.includes('base') && held?.short;
      let sent = await post(short ? JSON.stringify(short) : whole);
      // Only a shortened call is sent again after 410; for a whole one that status is an answer
      // like any other. The unread body is let go first.
      if (short && !('need' in sent) && sent.response.status === 410) {
        await sent.response.body?.cancel();
        heldCalls.forget(caller);
        console.info("[llm gateway] Zentrik no longer held the call's base; sent it whole");
        sent = await post(whole);
      }
      // The hashes kept under this id are those of the whole call, even where a short one was
      // sent, so the next call can be compared from its start.
      const id = !('need' in sent) && sent.response.ok && sent.response.headers.get(heldHeader);
      if (id) held?.keep(id);
      return sent;
    };
    return untilFree(ask, signal, pausesMs);
  }

  async function answer(caller: Caller, api: ModelApi, asked: GatewayRequest, clock: Clock): Promise<Response> {
    const refuse = (status: number, type: string, message: string, headers = {}) =>
      Response.json(api.failure(type, message), { status, headers });
    const call = jsonOf(asked.body);
    if (!call) return refuse(400, 'invalid_request_error', 'The call is no JSON object.');
    if (direct) {
      const suffix = asked.path.slice(`/${api.name}`.length);
      clock.note({ model: String(call.model), requestBytes: asked.body.length });
      const sent = sendDirectly(api, call, asked, { env: direct, suffix, timeoutMs: callMs });
      // Has to be looked at before the await: an answer that has arrived has a `type` of its own
      // and would be taken for a failure.
      if ('type' in sent) return refuse(sent.status, sent.type, sent.message);
      const response = await sent;
      clock.mark('headersMs');
      return passOn(response);
    }
    if (!payerNow() || caller.order() === undefined)
      return refuse(403, 'permission_error', 'The request that this was for has ended.');
    // Changes the call itself, and must come before `send`, which makes the body, the key and the
    // hashes from it.
    if (withoutPictures.has(api.name)) for (const { replace } of picturesOf(api, call)) replace();
    else await refusedPictures.removeFrom(api, call);
    const sent = await caller.allowed('let the Vantora agent think', async () => send(caller, api, call, asked, clock));
    const lacking = (need: PayNeed) => {
      caller.lacks?.(need);
      return refuse(402, 'billing_error', needWords[need]);
    };
    if ('need' in sent) return lacking(sent.need);

    const { by, response } = sent;
    if (response.ok) {
      // `paidAt` starts at 0, so the first paid call is reported at once, and further ones within
      // the same minute are not.
      if (Date.now() - paidAt > paidEveryMs) {
        paidAt = Date.now();
        onPaid();
      }
      return passOn(response);
    }
    const told = await readErrorBody(response);
    // An error body without a message gives just the status; no readable error at all may come
    // from the network in front of the service, which `strayAnswer` looks into.
    const { code, message = told ? `Zentrik answered ${response.status}.` : strayAnswer(response), param } = told ?? {};
    await response.body?.cancel();
    // These two come before the general 401, because a rejected key of the person's needs a new
    // key, not a new sign-in.
    if (by.payer === 'key' && response.status === 401) return lacking('new_key');
    if (by.payer === 'key' && response.status === 402) return lacking('credits');
    if (response.status === 401)
      return refuse(401, 'authentication_error', 'Sign in to Vantora again, then try again.');
    noteError(new Error('The model of the Vantora agent refused a call'), 'modelRelay', {
      status: response.status,
      code,
    });
    if (code === 'images_blocked') {
      withoutPictures.add(api.name);
      blocked?.(api.name);
    }
    // `images_blocked` stops pictures for the whole form, `image_refused` just the one that
    // `param` points to. The caller hears of the latter only if `add` confirms it.
    if (code === 'images_blocked' || (code === 'image_refused' && (await refusedPictures.add(api, call, param ?? ''))))
      caller.pictureRefused?.();
    const retry = response.headers.get('retry-after');
    const type =
      response.status === 429 ? 'rate_limit_error' : response.status < 500 ? 'invalid_request_error' : 'api_error';
    return refuse(response.status, type, message, retry ? { 'retry-after': retry } : {});
  }

  async function serve(caller: Caller, asked: GatewayRequest): Promise<Response> {
    // Takes `/messages` and `/messages/count_tokens`, but not `/messagesx` or a path with a query.
    const api = Object.values(modelApis).find(({ name }) => new RegExp(`^/${name}(?:/[\\w/]+)?$`).test(asked.path));
    if (!api || asked.method !== 'POST')
      return Response.json({ error: { message: 'There is no such route.' } }, { status: 404 });
    // Every way out has to call this, or the caller goes on believing that the model is at work:
    // `fail` does it for what is thrown, the next steps for an answer without a body, and `over`
    // for one that is read along.
    const done = caller.serving?.() ?? (() => undefined);
    const fail = (status: number, type: string, message: string) => {
      done();
      return Response.json(api.failure(type, message), { status });
    };
    try {
      const clock = startClock();
      const given = await answer(caller, api, asked, clock);
      if (!given.body) done();
      const first = () => clock.mark('firstEventMs');
      const over = (isWhole: boolean) => {
        done();
        if (isWhole) clock.mark('totalMs');
        // Refusals have a body too and come through here, but only good answers give times.
        if (given.ok) caller.timed?.(clock.read());
      };
      return new Response(given.body && readAlong(given.body, { first, over }), given);
    } catch (failure) {
      // From the particular to the general: signed out, timed out, a refusal whose own words can
      // be shown, and then anything else. That last kind is noted as an error unless the agent
      // itself broke off the call.
      const { cause, message } = failure as Error;
      if (failure instanceof SignedOut) return fail(401, 'authentication_error', message);
      if ((cause as { reason?: unknown } | undefined)?.reason === 'timeout')
        return fail(504, 'timeout_error', 'The model did not answer in time.');
      if (isRefusal(failure)) return fail(502, 'api_error', message);
      if (!asked.signal.aborted) noteError(failure, 'modelGateway');
      return fail(502, 'api_error', 'Vantora couldn’t send this model call.');
    }
  }

  return {
    serve,
    // A call still under way keeps its id in the old account's map, so the new account never
    // builds on it.
    payerChanged() {
      heldCalls.forgetAll();
      withoutPictures.clear();
    },
  };
}

/** No answer of the service's own: what guards its network may have given it. */
function strayAnswer({ headers, status }: ServiceAnswer): string {
  if (headers.get('server') !== 'cloudflare') return `Zentrik answered ${status}.`;
  const ray = headers.get('cf-ray');
  console.info(`[llm gateway] cloudflare blocked the call: ${status} ray ${ray ?? 'none'}`);
  return `The call was stopped on its way, before it reached Zentrik (${status}${ray ? `, Ray ID ${ray}` : ''}). Try another network, or without a VPN.`;
}

/** The service's words as they come, and nothing that it says of its own connection. */
function passOn({ body, headers, status }: ServiceAnswer): Response {
  // Of the headers only the content type goes on; `retry-after` is added where refusals are made.
  return new Response(body as ReadableStream<Uint8Array> | null, { status, headers: pick(headers, ['content-type']) });
}
