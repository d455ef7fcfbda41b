/*
 * Sends signed-in requests to the publishing service on behalf of one workspace and turns the
 * answers into checked values or a `PublishFailed`. The caller gives the account access first,
 * then a workspace id, and gets the calls bound to it. Requests go through `ask`, which takes
 * `data` out of the answer and throws on a refusal; where the answer's form matters, `read` then
 * holds that value against a schema from `wire`. Failures travel as exceptions until a promise is
 * wrapped in `orFailure`, which turns the expected ones into plain values.
 */
import { AccountUnreachable, type ReadAccess } from '@vantora/account/access.ts';
import { Offline, SignedOut, signedInRequest } from '@vantora/account/signedInRequest.ts';
import type { PlatformLimits, PublishForm } from '@vantora/studio-contracts/publish/publishFields.ts';
import type { PublishFailure, PublishPlatform } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { readBody } from '@vantora/system/http/request.ts';
import type { Response } from 'undici';
import { z } from 'zod';
import * as wire from './wire.ts';

const timeoutMs = 30_000;
/** Somebody writes there. */
const draftMs = 90_000;
const largestAnswer = 8 * 2 ** 20;
const root = '/v1/social_publish';
/**
 * Keeps an id within its own path segment: `a/b` becomes `a%2Fb`.
 */
const word = encodeURIComponent;

/**
 * Each field has its own `catch`, so a malformed `job` becomes undefined without costing the error
 * code beside it.
 */
const refusal = z.looseObject({
  error_code: z.string().optional().catch(undefined),
  reason: z.string().optional().catch(undefined),
  job: wire.job.optional().catch(undefined),
  daily_limit: z.number().optional().catch(undefined),
  waitlist_ahead: z.number().optional().catch(undefined),
  waitlist_available: z.boolean().optional().catch(undefined),
});

/** What the service does not do, as a value: pages decide by it. Thrown here, caught by `orFailure`. */
export class PublishFailed extends Error {
  override name = 'PublishFailed';
  readonly failure: PublishFailure;
  constructor(failure: PublishFailure, cause?: unknown) {
    super(`publish ${failure.status} ${failure.error_code}`, { cause });
    this.failure = failure;
  }
}

/**
 * Status 0 stands for a failure without an HTTP status.
 */
export const failed = (error_code: string, status = 0) => new PublishFailed({ error_code, status });

export const orFailure = <Answer>(work: Promise<Answer>): Promise<Answer | PublishFailure> =>
  work.catch((failure: unknown) => {
    if (failure instanceof PublishFailed) return failure.failure;
    if (failure instanceof Offline || failure instanceof AccountUnreachable)
      return { error_code: 'offline', status: 0 };
    throw failure;
  });

/** The service that holds the connections to the platforms and does the posting. Each request goes out once. */
export function createPublishClient(access: ReadAccess) {
  const parts = { access, host: 'zentrikApi', tag: 'publish' } as const;
  const usual = signedInRequest({ ...parts, timeoutMs });
  const patient = signedInRequest({ ...parts, timeoutMs: draftMs });

  /** What is said in the name of one workspace. */
  return (spaceId: string) => {
    async function ask(method: string, path: string, body?: unknown, { mayBeNull = false, call = usual } = {}) {
      const headers = { 'x-space-id': spaceId };
      // A missing sign-in takes the form of a 401 refusal, so callers handle both alike. Other
      // errors pass unchanged, among them `AccountUnreachable`, which `orFailure` knows.
      const { response } = await call(method, root + path, body, { headers }).catch((failure: unknown) => {
        if (failure instanceof Offline) throw new PublishFailed({ error_code: 'offline', status: 0 }, failure);
        throw failure instanceof SignedOut ? failed('login_required', 401) : failure;
      });
      const told = await bodyOf(response);
      // A success status is not enough. Missing `data` counts as a failure, and null does too
      // unless the call allows it.
      if (response.ok && told !== undefined && (mayBeNull || told !== null)) return told;
      // A 200 without usable `data` becomes 502, as its own status would report a success.
      const status = response.ok ? 502 : response.status;
      const { error_code, reason, ...details } = refusal.safeParse(told).data ?? {};
      // `||` also skips an empty code. With neither field given, a 503 yields `server_error` and a
      // 404 `request_failed`.
      const code = error_code || reason || (status >= 500 ? 'server_error' : 'request_failed');
      console.warn('[publish] refused:', status, code);
      // The details are spread last, yet cannot overwrite the code or status, because `passOn`
      // lets neither name through.
      throw new PublishFailed({ error_code: code, status, ...passOn(details) });
    }
    /** An answer of another form is the service's fault, not ours. */
    async function read<Schema extends z.ZodType>(schema: Schema, asked: Promise<unknown>): Promise<z.output<Schema>> {
      // The request is awaited outside the schema check, so a refusal thrown by `ask` keeps its
      // own code and status.
      const answer = schema.safeParse(await asked);
      if (!answer.success) throw new PublishFailed({ error_code: 'server_error', status: 502 }, answer.error);
      return answer.data;
    }
    const jobs = '/jobs';
    const jobPath = (id: string) => `${jobs}/${word(id)}`;
    const query = (values: Record<string, string | number>) =>
      `?${new URLSearchParams(Object.entries(values).map(([name, value]) => [name, String(value)]))}`;

    return {
      status: () => read(wire.status, ask('GET', '/desktop/status')),
      specs: async (): Promise<Partial<Record<PublishPlatform, PlatformLimits>>> =>
        (await read(wire.specs, ask('GET', '/prefill/specs'))).platforms,

      // The platform's account
      connection: (platform: PublishPlatform) => read(wire.connection, ask('GET', `/${platform}/connection`)),
      authorizeUrl: async (platform: PublishPlatform, loopback_port: number, code_challenge: string) =>
        (
          await read(
            wire.authorize,
            ask('GET', `/${platform}/authorize-url${query({ loopback_port, code_challenge })}`),
          )
        ).authorize_url,
      finishConnect: (platform: PublishPlatform, ticket: string, verifier: string) =>
        read(wire.connection, ask('POST', `/${platform}/desktop-connect`, { ticket, verifier })),
      // Gives back `data` as it came, without a schema; null is a valid answer here.
      disconnect: (platform: PublishPlatform) => ask('POST', `/${platform}/disconnect`, undefined, { mayBeNull: true }),

      // Posts
      submit: (platform: PublishPlatform, form: PublishForm & { video_id: string; timezone?: string }) =>
        read(wire.job, ask('POST', `/${platform}/jobs`, { ...form, submitted_from: 'desktop' })),
      job: (id: string) => read(wire.job, ask('GET', jobPath(id))),
      jobs: async (start: string, end: string) =>
        (await read(wire.jobs, ask('GET', jobs + query({ start, end })))).jobs,
      notices: async () => (await read(wire.jobs, ask('GET', '/notices'))).jobs,
      acknowledge: (id: string) => ask('POST', `${jobPath(id)}/acknowledge`, undefined, { mayBeNull: true }),
      cancelJob: (id: string) => ask('POST', `${jobPath(id)}/cancel`, undefined, { mayBeNull: true }),
      deleteJob: (id: string) => ask('DELETE', jobPath(id), undefined, { mayBeNull: true }),
      editJob: (id: string, changes: Partial<PublishForm>) => read(wire.job, ask('PATCH', jobPath(id), changes)),
      // Null has to be allowed twice, once for `ask` and once in the schema; otherwise it would
      // end as a 502.
      nextSlot: (after: string) =>
        read(
          wire.slot.nullable(),
          ask('GET', `/youtube/schedule-settings/next-slot${query({ after })}`, undefined, { mayBeNull: true }),
        ),
      draftDetails: (script: string) =>
        read(wire.details, ask('POST', '/youtube/draft-details', { script }, { call: patient })),

      // How they do
      stats: (id: string) => read(wire.stats, ask('GET', `${jobPath(id)}/stats`)),
      statsList: () => read(wire.statsList, ask('GET', '/stats')),
      analytics: (id: string, days: number) =>
        read(wire.insights, ask('GET', `${jobPath(id)}/analytics${query({ days })}`)),
      overview: (days: number) => read(wire.overview, ask('GET', `/analytics/overview${query({ days })}`)),
    };
  };
}

/**
 * Unwrapped twice, since the factory returns a function that takes the workspace id and only that
 * returns the calls.
 */
export type PublishClient = ReturnType<ReturnType<typeof createPublishClient>>;

/**
 * The refusal schema is loose, so unknown fields survive parsing and are dropped here: `{
 * daily_limit: 5, other: 1 }` leaves `{ daily_limit: 5 }`.
 */
const passedOn = new Set(['job', 'daily_limit', 'waitlist_ahead', 'waitlist_available']);
const passOn = (details: object) =>
  Object.fromEntries(Object.entries(details).filter(([name, value]) => value !== undefined && passedOn.has(name)));

/** What is in `data`: nothing where there is no such answer. */
async function bodyOf(response: Response): Promise<unknown> {
  try {
    const body: unknown = JSON.parse(String(await readBody(response, largestAnswer)));
    return typeof body === 'object' && body !== null && 'data' in body ? body.data : undefined;
  } catch (failure) {
    // A body that is not JSON counts as having no `data`, so `ask` still judges by the status: an
    // HTML page with a 503 stays a 503.
    if (failure instanceof SyntaxError) return undefined;
    // An answer that could not be read has status 0 even if its headers said 200. For a new post,
    // `submit` in the runs takes that as an order that may have arrived.
    throw new PublishFailed({ error_code: 'offline', status: 0 }, failure);
  }
}
