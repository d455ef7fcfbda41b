import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { type RequestOptions, request } from '@vantora/system/http/request.ts';
import type { Response } from 'undici';
import type { Access, HostKey, ReadAccess } from '../access.ts';
import { Offline, SignedOut, bodyOf, signedInRequest } from '../signedInRequest.ts';
import { choosePayer, type PlanAnswer, PlanUnconfirmed } from './choosePayer.ts';
import { hashOf, isSamePayer, type PaidBy, type PaidRequest, type Payer, PayerChanged } from './payer.ts';
import { readErrorBody } from './readErrorBody.ts';
import { stickyPayers } from './stickyPayers.ts';

interface PayerParts {
  access: ReadAccess;
  /** The person's own key with the service. */
  ownKey: () => Promise<string | undefined>;
  /** The service no longer takes it. */
  keyRejected: (key: string) => void;
  /** The services that a key is sent to, also while the account cannot be reached. */
  address: (api: HostKey) => Promise<string | undefined>;
  /** What the plan of this owner pays for. */
  plan: (owner: string) => Promise<PlanAnswer>;
  /** What is remembered of the plan is out of date. */
  forgetPlan: () => void;
  /** Asked before anything is paid for; not about what the plan gives. */
  confirmed: (by: PaidBy) => Promise<boolean>;
  fetch?: typeof request;
}

/** The service answers when a thing is made or begun; some take long. */
const sendMs = 60_000;
const readMs = 20_000;

/** What the service says when the plan does not pay: then nothing was charged. */
const refusals: Record<string, PayNeed> = {
  vna_usage_exhausted: 'vna_usage',
  vna_plan_required: 'vna_plan',
  vna_not_covered: 'key',
};

/** So long a plan that has refused is passed over for the person's own key, unless more is left on it. */
const refusedMs = 10 * 60_000;

interface Chosen {
  by: PaidBy;
  /** The plan gives it. */
  free?: true;
  noteRefusal?: () => void;
}

/** Says nothing on whether the request was taken. */
const busy = new Set([408, 409, 425, 429]);

/** Everything that costs goes through here: from the plan of the signed-in person, or with a key of their own. */
export function openPayer({
  access,
  address,
  confirmed,
  fetch = request,
  forgetPlan,
  keyRejected,
  ownKey,
  plan,
}: PayerParts): Payer {
  const sent = stickyPayers();
  /** By owner and feature: what was left on the plan when it refused, although its reading said that it pays. */
  const refused = new Map<string, { left: number; until: Epoch }>();
  /** The account may be another one at any moment, also after the renewal of a token. */
  const accessOf =
    (owner: string): ReadAccess =>
    async (refused) => {
      const now = await access(refused);
      if (now && ownerIdOf(now) !== owner) throw new PayerChanged();
      return now;
    };

  async function choose({ by, feature, route }: PaidRequest): Promise<Chosen | { need: PayNeed; skip: string }> {
    const key = await ownKey();
    const now = await access().catch((failure: unknown) => {
      if (key) return undefined;
      throw new Offline(failure);
    });
    const owner = now && ownerIdOf(now);
    if (by) {
      const isHere = by.payer === 'plan' ? by.owner === owner : key !== undefined && hashOf(key) === by.keyHash;
      if (!isHere) throw new PayerChanged();
      return { by };
    }
    if (now && !now.owner) throw new PlanUnconfirmed();
    if (!now && !key) throw new SignedOut();
    const bought = feature ?? featureOf(route);
    const answer = now?.owner ? await plan(now.owner) : null;
    const choice = choosePayer({ feature: bought, keySaved: key !== undefined, plan: answer, tryFirst: true });
    if ('need' in choice) return choice;
    if (choice.payer === 'key') return { by: { payer: 'key', keyHash: hashOf(key!), skip: choice.skip } };
    const ofPlan = { payer: 'plan', owner: owner! } as const;
    if (choice.free) return { by: ofPlan, free: true };
    const left = typeof answer === 'object' && answer ? answer.left : 0;
    const last = refused.get(`${owner} ${bought}`);
    if (key && last && last.until > Date.now() && left <= last.left)
      return { by: { payer: 'key', keyHash: hashOf(key), skip: 'used_up' } };
    return {
      by: ofPlan,
      noteRefusal: () => refused.set(`${owner} ${bought}`, { left, until: Date.now() + refusedMs }),
    };
  }

  /** Once it has left, whoever sends it again asks the same payer, unless the service has turned it away. */
  async function leave(
    { headers, route, switched }: PaidRequest,
    by: PaidBy,
    wire: string,
    send: () => Promise<Response>,
  ) {
    await switched?.(wire, by);
    const takeBack = sent.remember(route, headers['idempotency-key'] ?? '', by, wire);
    const response = await send();
    if (response.status >= 400 && response.status < 500 && !busy.has(response.status)) takeBack();
    return response;
  }

  async function sendByKey(asked: PaidRequest, by: PaidBy & { payer: 'key' }, wire = asked.headers['idempotency-key']) {
    const key = await ownKey();
    if (!key || hashOf(key) !== by.keyHash) throw new PayerChanged();
    const { api, body, headers, route, signal, timeoutMs = sendMs } = asked;
    const response = await leave(asked, by, wire ?? '', async () =>
      byKey(
        key,
        route,
        {
          method: 'POST',
          headers: { 'content-type': 'application/json', ...headers, ...(wire && { 'idempotency-key': wire }) },
          body: bodyOf(body),
          signal,
          timeoutMs,
        },
        api,
      ),
    );
    return { response, by };
  }

  async function byKey(
    key: string,
    path: string,
    options: RequestOptions,
    api: HostKey = 'zentrikApi',
  ): Promise<Response> {
    const at = await address(api);
    if (!at) throw new Offline();
    try {
      const response = await fetch(at + path, {
        ...options,
        headers: { ...(options.headers as Record<string, string>), 'x-api-key': key },
        redirect: 'error',
        patient: true,
      });
      if (response.status === 401) keyRejected(key);
      return response;
    } catch (failure) {
      if (options.signal?.aborted) throw failure;
      throw new Offline(failure);
    }
  }

  return {
    choose,

    async present() {
      const [key, now] = await Promise.all([ownKey(), access().catch(() => undefined)]);
      const owner = now && ownerIdOf(now);
      return [
        ...(owner ? [{ payer: 'plan' as const, owner }] : []),
        ...(key ? [{ payer: 'key' as const, keyHash: hashOf(key) }] : []),
      ];
    },

    async send(request) {
      const before = request.by ? undefined : sent.held(request.route, request.headers['idempotency-key'] ?? '');
      const asked = before
        ? { ...request, by: before.by, headers: { ...request.headers, 'idempotency-key': before.wire } }
        : request;
      const chosen = await choose(asked);
      if ('need' in chosen) return chosen;
      const { by } = chosen;
      if (!chosen.free && !(await confirmed(by))) throw new NotConfirmed();
      if (by.payer === 'key') return sendByKey(asked, by);

      const { api: host = 'zentrikApi', body, headers, route, signal, timeoutMs = sendMs } = asked;
      const wire = headers['idempotency-key'] ?? '';
      const call = signedInRequest({ access: accessOf(by.owner), host, timeoutMs, tag: 'payer', fetch });
      const response = await leave(
        asked,
        by,
        wire,
        async () => (await call('POST', route, body, { headers, signal })).response,
      );
      const refusal = response.ok ? undefined : await readErrorBody(response);
      const need = refusals[refusal?.code ?? ''];
      // Less is left now, or less than was thought.
      if (need || !(chosen.free || asked.isSmall)) forgetPlan();
      if (!need) return { response, by };

      await response.body?.cancel();
      const key = await ownKey();
      if (!key || asked.by) return { need, skip: 'refused', why: refusal?.message };
      chosen.noteRefusal?.();
      // Another payer is another charge to the service, so it gets a key of its own: the same for all who send this.
      const keyHash = hashOf(key);
      const next: PaidBy & { payer: 'key' } = { payer: 'key', keyHash, skip: 'refused' };
      // Nobody was asked about what the plan was to give.
      if (!(await confirmed(next))) throw new NotConfirmed();
      return sendByKey(asked, next, hashOf(`${wire} ${keyHash}`));
    },

    async read({ body, by, first = by?.payer, headers = {}, method = 'GET', path, signal, timeoutMs = readMs }) {
      const key = await ownKey();
      const now = first === 'key' ? undefined : await access();
      const owner = now && ownerIdOf(now);
      if (owner && (!by || isSamePayer(by, { payer: 'plan', owner }))) {
        const call = signedInRequest({ access: accessOf(owner), host: 'zentrikApi', timeoutMs, tag: 'payer', fetch });
        return (await call(method, path, body, { headers, signal })).response;
      }
      const isHere = key && (!by || isSamePayer(by, { payer: 'key', keyHash: hashOf(key) }));
      const sent = body !== undefined && { body: bodyOf(body) };
      return isHere ? byKey(key, path, { method, headers, signal, timeoutMs, ...sent }) : undefined;
    },
  };
}

/** As records of payment name the account: see `PaidBy`. Nothing while the service has not said whose it is. */
const ownerIdOf = ({ owner }: Pick<Access, 'owner'>): string | undefined => (owner ? hashOf(owner) : undefined);

const featureOf = (route: string): string | readonly string[] =>
  Object.values(paidRoutes).find(({ path }) => path === route)?.feature ?? route;

class NotConfirmed extends Refusal {
  constructor() {
    super('Nothing was paid, because it was not confirmed.');
  }
}
