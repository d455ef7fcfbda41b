/*
 * Sends one call in the person's name and gives back the body as the caller's shape reads it, or
 * throws. A GET goes through `read`, which may join a request already under way; other methods go
 * straight to `ask`. The answer is shared as text and `check` parses it for each caller, so those
 * who share it can still use different shapes. Failures meet in one catch, which gives lost
 * connections the status 0, reports what is a `BrandApiError` and throws it on. `boundToSignIn`
 * wraps a person so that a series of calls ends when the sign-in changes.
 */
import type { Access, ReadAccess } from '@vantora/account/access.ts';
import { Offline, signedInRequest } from '@vantora/account/signedInRequest.ts';
import { networkCode } from '@vantora/account/wire/networkCode.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readBody, type request } from '@vantora/system/http/request.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Response } from 'undici';
import { z } from 'zod';
import { BrandApiError, hasCode, sentenceFor } from './brandApiError.ts';
import { actionOf, routeTemplate } from './brandRoute.ts';

const timeoutMs = 30_000;
const mostBytes = 16 * 2 ** 20;

/** Refusals of everyday use: whoever asked handles them, and nobody needs to hear of them. */
const quietCodes = [
  'brand_kit_not_found',
  'brand_revision_stale',
  'flag_off',
  'kit_change_proposal_gone',
  'kit_change_in_progress',
  'not_workspace_manager',
  'workspace_default_brand_kit_conflict',
  'workspace_default_brand_kit_atom_removed',
];
/**
 * Each part may be missing: a refusal in another form still becomes an error, with a null code and
 * a sentence chosen by its status.
 */
const refusal = z.object({ error: z.object({ code: z.string().nullish(), message: z.string().nullish() }) });

export interface Person {
  access: ReadAccess;
  /** Differs once somebody else is signed in, or the same person works in another workspace. */
  signInNow: () => unknown;
  fetch?: typeof request;
}

/** Answers what the service sends, as `shape` reads it; everything else is a `BrandApiError`. */
export type BrandCall = <Shape extends z.ZodType>(
  shape: Shape,
  method: string,
  path: string,
  body?: unknown,
  signal?: AbortSignal,
) => Promise<z.output<Shape>>;

interface Answer {
  response: Response;
  text: string;
}

export function createBrandCall({ access, fetch, signInNow }: Person): BrandCall {
  const send = signedInRequest({
    ...{ access, host: 'snipfoldApi', timeoutMs, tag: 'brand kits' },
    ...(fetch && { fetch }),
  });
  /** Those who read the same at once share one request. */
  const reading = new Map<string, Promise<Answer>>();

  async function ask(method: string, path: string, body: unknown, signal?: AbortSignal): Promise<Answer> {
    // The label is the route without ids, so the name of a kit does not get into it.
    const { route } = routeTemplate(path);
    const { response } = await send(method, path, body, { label: route, ...(signal && { signal }) });
    return { response, text: String(await readBody(response, mostBytes, signal)) };
  }
  function read(path: string, signal?: AbortSignal): Promise<Answer> {
    if (signal) return ask('GET', path, undefined, signal); // whose end must not be another's
    // The sign-in is part of the key as text, so readers whose sign-ins read differently do not
    // share an answer.
    const key = `${String(signInNow())}\n${path}`;
    const known = reading.get(key);
    if (known) return known;
    // The entry goes on success and on failure alike, so the map holds only requests under way and
    // a later read asks again. Nothing is awaited between the look-up and `set`, so two reads
    // cannot both miss.
    const asked = ask('GET', path, undefined).finally(() => reading.delete(key));
    reading.set(key, asked);
    return asked;
  }

  return async (shape, method, path, body, signal) => {
    try {
      const answer = method === 'GET' ? await read(path, signal) : await ask(method, path, body, signal);
      return check(shape, answer);
    } catch (failure) {
      // Comes first, so that a call its own caller ended is neither taken for a lost connection
      // nor reported.
      if (signal?.aborted) throw signal.reason;
      // `RequestFailure` is recognised by its name, not its class, so this text has to match the
      // name that the error carries.
      const isOut = failure instanceof Offline || (failure as Error).name === 'RequestFailure';
      const told = isOut ? new BrandApiError(0, null, (failure as Error).message, { cause: failure }) : failure;
      // Other errors, such as a `Refusal` because the sign-in changed, pass on as they are and
      // unreported.
      if (told instanceof BrandApiError) report(told, method, path);
      throw told;
    }
  };
}

function check<Shape extends z.ZodType>(shape: Shape, { response, text }: Answer): z.output<Shape> {
  const facts = { request_id: response.headers.get('x-request-id') ?? undefined };
  const body = parsed(text);
  if (!response.ok) {
    const { code = null, message } = refusal.safeParse(body).data?.error ?? {};
    const server = response.headers.get('server') ?? undefined;
    // Only text that is no JSON counts as unreadable; an empty answer was parsed as null and
    // counts as "json".
    const cause = { ...facts, reason: 'refused', server, body: body === undefined ? 'unreadable' : 'json' };
    throw new BrandApiError(response.status, code, message || sentenceFor(response.status), { cause });
  }
  const read = shape.safeParse(body);
  if (read.success) return read.data;
  // Names the place and not the value: a first listed kit without its id gives
  // "kits.0.brand_kit_id". The status of this error is that of a successful answer, so `reason` is
  // what tells it apart.
  const cause = { ...facts, reason: 'bad-body', field: read.error.issues[0]?.path.join('.') };
  throw new BrandApiError(response.status, null, sentenceFor(response.status), { cause });
}

/** `undefined` for what is no JSON; an empty answer is null. */
function parsed(text: string): unknown {
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function report(failure: BrandApiError, method: string, path: string): void {
  const { cause, code, status } = failure;
  const { kit, route } = routeTemplate(path);
  // A cause that is an Error comes from a lost connection; the causes that `check` makes are plain
  // objects with their own reason.
  const { reason, ...facts } = (
    cause instanceof Error ? { reason: 'network', network: networkCode(cause) } : cause
  ) as Record<string, string | undefined>;
  const known = { action: actionOf(method, route), reason, route, kit, status, code: code ?? undefined, ...facts };
  const record = Object.fromEntries(Object.entries(known).filter(([, value]) => value !== undefined));
  console.warn(`[brand kits] ${method} ${route} ${reason}:`, record);
  // These still get the warning above, but no error is noted for them.
  if (status === 401 || hasCode(failure, ...quietCodes)) return;
  // A refused POST to "/v1/brand/kits/{id}/items" gets the call "post-items-refused", so failures
  // can be told apart by action and reason.
  noteError(failure, 'brandKits', { ...record, call: `${String(record.action)}-${reason}` });
}

/** The same person from now on: when somebody else is signed in, nothing more is sent, and nothing in their name. */
export function boundToSignIn({ access, signInNow, ...more }: Person): Person {
  const asked = signInNow();
  const assertSame = () => {
    if (signInNow() !== asked) throw new Refusal('Your sign-in changed, so nothing more was sent. Try again.');
  };
  return {
    ...more,
    signInNow,
    async access(refused): Promise<Access | undefined> {
      assertSame();
      const now = await access(refused);
      // Checked again because the sign-in may change while access is being fetched, and that
      // access must not be used for the earlier person's call.
      assertSame();
      return now;
    },
  };
}
