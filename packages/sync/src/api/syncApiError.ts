/*
 * Turns an error answer of the service into a `SyncApiError`, whose `kind` callers can branch on.
 * `readSyncError` loads the body, `parseRefusal` takes out the known fields, and two tables choose
 * the kind: the service's code first, then the HTTP status, then "server". A body that can't be
 * read or parsed doesn't throw; it leaves details null. Failures without an answer use the same
 * class with only some details given.
 */
import { readBody } from '@vantora/system/http/request.ts';
import type { Response } from 'undici';
import { z } from 'zod';

/** What sync can do about a refusal. "server": nothing but tell it, and try again. */
export type SyncRefusal =
  | 'offline'
  | 'signed-out'
  | 'malformed'
  | 'not-enabled'
  | 'byok'
  | 'no-write-role'
  | 'composition-not-found'
  | 'not-found'
  | 'forbidden'
  | 'rate-limited'
  | 'too-large'
  | 'limit-reached'
  | 'title-taken'
  | 'upload-not-pending'
  | 'snapshot-not-downloadable'
  | 'server';

interface Details {
  /**
   * Stays 0 unless it is given, as for a call without an answer or a body that didn't fit its
   * schema.
   */
  status: number;
  /** The service's own word. */
  code: string | null;
  /** The part of the request that it is about. */
  param: string | null;
  requestId: string | null;
  retryAfterMs: number | null;
  detail: string | null;
  /** Another project has the title. */
  taken: { suggested: string | null; holder: string | null } | null;
}
/**
 * The base for each error's details, so readers find null and not undefined in a field that wasn't
 * given.
 */
const nothing: Details = {
  ...{ status: 0, code: null, param: null, requestId: null, retryAfterMs: null, detail: null, taken: null },
};

export class SyncApiError extends Error {
  override name = 'SyncApiError';
  readonly kind: SyncRefusal;
  readonly details: Details;

  constructor(kind: SyncRefusal, details: Partial<Details> = {}, cause?: unknown) {
    // The message carries the kind and the code; the service's own sentence stays in
    // `details.detail`.
    super(`composition sync: ${kind}${details.code ? ` (${details.code})` : ''}`, { cause });
    this.kind = kind;
    this.details = { ...nothing, ...details };
  }
}

/** For the log. */
export const toldRefusal = ({ details, kind }: SyncApiError) =>
  [kind, details.code ?? details.detail, details.requestId].filter((word) => word !== null).join(' ');

/** The same request may work a moment later. */
export const isPassing = (failure: unknown): failure is SyncApiError =>
  failure instanceof SyncApiError &&
  (failure.kind === 'offline' || failure.kind === 'rate-limited' || failure.details.status >= 500);

/**
 * The finer of the two tables: it can tell a missing composition from the plain "not-found" that a
 * 404 gives.
 */
const byCode: Record<string, SyncRefusal> = {
  vantora_sync_not_enabled: 'not-enabled',
  vantora_sync_own_key: 'byok',
  vantora_workspace_read_only: 'no-write-role',
  vantora_workspace_forbidden: 'forbidden',
  vantora_composition_not_found: 'composition-not-found',
  vantora_composition_limit_reached: 'limit-reached',
  vantora_composition_too_large: 'too-large',
  vantora_composition_title_taken: 'title-taken',
  vantora_upload_not_pending: 'upload-not-pending',
  vantora_snapshot_not_downloadable: 'snapshot-not-downloadable',
};
/**
 * Used where the code is absent or not in `byCode`.
 */
const byStatus: Record<number, SyncRefusal> = {
  401: 'signed-out',
  403: 'forbidden',
  404: 'not-found',
  413: 'too-large',
  429: 'rate-limited',
};

/**
 * A missing field or one of the wrong type becomes null, so one odd field doesn't cost the others.
 */
const word = z.string().nullable().catch(null);
const refusal = z.object({
  error: z.object({
    ...{ code: word, param: word, request_id: word, message: word },
    ...{ suggested_title: word, conflicting_composition_id: word },
  }),
});

export async function readSyncError(answer: Response): Promise<SyncApiError> {
  const { headers, status } = answer;
  // Reads at most 1 MiB (1 << 20 = 1,048,576 bytes). If reading fails, the status alone still
  // decides the kind.
  const text = await readBody(answer, 1 << 20).then(String, () => '');
  const error = parseRefusal(text);
  const code = error?.code ?? null;
  // HTTP also allows a date in this header. Only the number form is used: "1.5" gives 1500 ms, a
  // date gives null.
  const seconds = headers.get('retry-after');
  const taken = { suggested: error?.suggested_title ?? null, holder: error?.conflicting_composition_id ?? null };
  // An unknown code with status 429 gives "rate-limited"; an unknown code with 503 gives "server",
  // which `isPassing` still accepts because of the status.
  return new SyncApiError((code && byCode[code]) || byStatus[status] || 'server', {
    status,
    code,
    param: error?.param ?? null,
    requestId: error?.request_id ?? headers.get('x-zentrik-request-id'),
    retryAfterMs: seconds && /^\d+(\.\d+)?$/.test(seconds) ? Number(seconds) * 1000 : null,
    detail: error?.message ?? null,
    taken: code === 'vantora_composition_title_taken' ? taken : null,
  });
}

function parseRefusal(text: string) {
  try {
    return refusal.parse(JSON.parse(text)).error;
  } catch {
    // Reached for text that isn't JSON and for JSON without an `error` object.
    return undefined;
  }
}
