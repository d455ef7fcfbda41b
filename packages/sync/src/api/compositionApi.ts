/*
 * Calls the composition service as the signed-in person and returns answers that have passed the
 * schemas of `wire`. A method builds its path with `at`, sends it through a function made by
 * `requests`, and has `read` check the status, load the body and parse it. Failures come from
 * three places: `readSyncError` for an error status, `outside` where the call or its body broke
 * off, and `parse` for a body that doesn't fit. Ordinary calls, the start of an upload and renames
 * each have their own time limit.
 */
import type { ReadAccess } from '@vantora/account/access.ts';
import { Offline, SignedOut, signedInRequest } from '@vantora/account/signedInRequest.ts';
import { readBody } from '@vantora/system/http/request.ts';
import type { Response } from 'undici';
import type { z } from 'zod';
import { ManifestError } from '../manifest.ts';
import type { BindingKey, SendSummary, SyncManifest } from '../records.ts';
import { SyncApiError, readSyncError } from './syncApiError.ts';
import * as wire from './wire.ts';

const callMs = 30_000;
/** A manifest can have 8 MiB. */
const beginMs = 120_000;
const renameMs = 10_000;
/**
 * 64 * 1,048,576 = 67,108,864 bytes, the bound given to `readBody` for a successful answer.
 */
const mostBytes = 64 * 2 ** 20;
/**
 * Both paged lists ask for this many items; the token of one page is passed in to get the next.
 */
const pageSize = 50;

interface ApiOptions {
  access: ReadAccess;
  /** Ends every call. */
  signal?: AbortSignal;
  /** Somebody else's share that lets the person work on the composition. */
  reviewProject?: string;
}

/** The access for as long as it is that of the key's account: nothing is ever done in the name of the next one. */
export const accessAs =
  (access: ReadAccess, { account, backend }: Pick<BindingKey, 'account' | 'backend'>): ReadAccess =>
  async (refused) => {
    // Asks again on each call, so a change of account or backend between two calls is noticed. A
    // mismatch gives the same undefined as having no access at all.
    const now = await access(refused);
    return now?.owner === account && now.zentrikApi === backend ? now : undefined;
  };

/** Projects in the cloud. Whatever goes wrong is a `SyncApiError`, except a call that was called off. */
export function createCompositionApi({ access, reviewProject, signal }: ApiOptions) {
  // `timeoutMs` may be a function, which `renaming` needs for a limit that shrinks as its deadline
  // nears.
  const requests = (timeoutMs: number | (() => number)) => {
    const headers: Record<string, string> =
      reviewProject === undefined ? {} : { 'x-vantora-review-project': reviewProject };
    const request = signedInRequest({ access, host: 'zentrikApi', timeoutMs, tag: 'sync', headers });
    // `path` must be encoded already, since it is put into the address as it stands; `at` does
    // that for its parts.
    return (method: string, path: string, body?: unknown, sent: Record<string, string> = {}) =>
      request(method, `/v3/vantora/workspaces/${path}`, body, { headers: sent, ...(signal && { signal }) }).then(
        ({ response }) => response,
        (failure: unknown) => {
          // A call that was called off throws the signal's own reason, so callers can tell it from
          // a failure of the network.
          throw signal?.aborted ? signal.reason : outside(failure);
        },
      );
  };
  const call = requests(callMs);
  const beginning = requests(beginMs);

  async function read<Schema extends z.ZodType>(answer: Response, schema: Schema): Promise<z.infer<Schema>> {
    // Comes before the body is read, because a body can be consumed once and `readSyncError` needs
    // it for the service's code.
    if (!answer.ok) throw await readSyncError(answer);
    // The connection can still break while the body arrives, so this failure is sorted in the same
    // way as one of the request.
    const text = await readBody(answer, mostBytes, signal).catch((failure: unknown) => {
      throw signal?.aborted ? signal.reason : outside(failure);
    });
    return parse(String(text), schema);
  }
  const ask = async <Schema extends z.ZodType>(schema: Schema, ...request: Parameters<typeof call>) =>
    read(await call(...request), schema);
  /** Also for a service that does not know the route yet. */
  async function askOr404<Schema extends z.ZodType>(schema: Schema, path: string): Promise<z.infer<Schema> | null> {
    const answer = await call('GET', path);
    if (answer.status !== 404) return read(answer, schema);
    // Undici holds the connection until a body is consumed or cancelled, and nobody reads this
    // one.
    await answer.body?.cancel();
    return null;
  }

  // Takes the request function as a parameter, so that `renaming` can read under its own deadline
  // while `getComposition` uses the ordinary limit.
  async function readComposition(request: typeof call, space: string, composition: string, etag?: string | null) {
    const answer = await request('GET', at(space, composition), undefined, etag ? { 'if-none-match': etag } : {});
    const told = answer.headers.get('etag');
    // Must come before `read`: `ok` covers 200 to 299, so a 304 would be thrown as an error.
    // Without an etag in the answer, the one that was sent is kept.
    if (answer.status === 304) return { at: 'unchanged' as const, etag: told ?? etag ?? '' };
    return { at: 'fresh' as const, composition: await read(answer, wire.compositionTold), etag: told };
  }

  return {
    async createComposition(space: string, composition: string, title: string) {
      const answer = await call('PUT', at(space, composition), { title });
      // 201 means that this call made the composition; with any other success status `created` is
      // false.
      const created = answer.status === 201;
      return {
        composition: await read(answer, wire.compositionTold),
        etag: answer.headers.get('etag'),
        created,
      };
    },
    getComposition: (space: string, composition: string, etag?: string | null) =>
      readComposition(call, space, composition, etag),
    removeComposition: (space: string, composition: string) =>
      ask(wire.compositionTold, 'DELETE', at(space, composition)),
    listCompositions: (space: string, token?: string) =>
      ask(wire.pageOf(wire.compositionTold), 'GET', `${at(space)}${query({ limit: pageSize, token })}`),
    /** Null where the service has none for the workspace. */
    syncLimits: (space: string) => askOr404(wire.limitsTold, `${encodeURIComponent(space)}/composition-sync/limits`),

    async beginUpload(
      space: string,
      composition: string,
      order: {
        idempotencyKey: string;
        baseSnapshotId: string | null;
        resolvesConflictSnapshotIds: string[];
        summary: SendSummary | null;
        manifest: SyncManifest;
      },
    ) {
      const body = {
        base_snapshot_id: order.baseSnapshotId,
        resolves_conflict_snapshot_ids: order.resolvesConflictSnapshotIds,
        summary: order.summary,
        manifest: order.manifest,
      };
      // A repeat of the same upload has to carry the same key, so that the service can recognise
      // it; the caller therefore chooses and keeps it.
      const headers = { 'idempotency-key': order.idempotencyKey };
      // The whole manifest travels in this body, hence the request function with the longer limit.
      const answer = await beginning('POST', at(space, composition, 'uploads'), body, headers);
      const created = answer.status === 201;
      return { ...(await read(answer, wire.begunTold)), created };
    },
    uploadStatus: (space: string, composition: string, upload: string) =>
      ask(wire.uploadTold, 'GET', at(space, composition, 'uploads', upload)),
    /** Addresses for whole files. */
    uploadUrls: async (space: string, composition: string, upload: string, sha256s: string[]) => {
      // One request covers all the digests, each as an object of its own; `partUrls` sends the
      // same shape to the same route, with parts added.
      const body = { files: sha256s.map((sha256) => ({ sha256 })) };
      return (await ask(wire.wholeGrantsTold, 'POST', at(space, composition, 'uploads', upload, 'upload-urls'), body))
        .files;
    },
    /** Addresses for parts of one file. */
    partUrls: async (
      space: string,
      composition: string,
      upload: string,
      file: { sha256: string; multipartUploadId: string | null; parts: { number: number; sha256: string }[] },
    ) => {
      const parts = file.parts.map(({ number, sha256 }) => ({ part_number: number, sha256 }));
      const one = { sha256: file.sha256, multipart_upload_id: file.multipartUploadId, parts };
      const path = at(space, composition, 'uploads', upload, 'upload-urls');
      // One file was asked for, so its grants are the first entry. The schema lets an empty list
      // through, and then the result is undefined.
      return (await ask(wire.partGrantsTold, 'POST', path, { files: [one] })).files[0];
    },
    cancelUpload: (space: string, composition: string, upload: string) =>
      ask(wire.uploadTold, 'POST', at(space, composition, 'uploads', upload, 'cancel')),
    // Gives the same upload record as `uploadStatus`, so the state of the check can be read from
    // its `status`.
    submitUpload: (space: string, composition: string, upload: string) =>
      ask(wire.uploadTold, 'POST', at(space, composition, 'uploads', upload, 'verification')),

    // Without the flag, `include` is undefined and `query` drops it; an answer without a manifest
    // then has null there.
    getSnapshot: (space: string, composition: string, snapshot: string, { manifest = false } = {}) =>
      ask(
        wire.snapshotTold,
        'GET',
        at(space, composition, 'snapshots', snapshot) + query({ include: manifest ? 'manifest' : undefined }),
      ),
    // With `open` false no filter is sent, so snapshots aren't narrowed by their conflict state.
    listSnapshots: (space: string, composition: string, { open = false, token }: { open?: boolean; token?: string }) =>
      ask(
        wire.pageOf(wire.snapshotTold),
        'GET',
        at(space, composition, 'snapshots') +
          query({ limit: pageSize, token, conflict_state: open ? 'open' : undefined }),
      ),
    /** `from`: the snapshot, or the word of an earlier answer that goes on with it. */
    downloadUrls: (
      space: string,
      composition: string,
      from: { snapshotId: string } | { continuationToken: string },
      sha256s: string[],
    ) => {
      // The body names either the snapshot or the token, never both; the digests go along in both
      // cases.
      const which =
        'snapshotId' in from ? { snapshot_id: from.snapshotId } : { continuation_token: from.continuationToken };
      return ask(wire.downloadsTold, 'POST', at(space, composition, 'download-urls'), { ...which, sha256s });
    },
    discardConflict: (space: string, composition: string, snapshot: string) =>
      ask(wire.snapshotTold, 'POST', at(space, composition, 'conflicts', snapshot, 'discard')),
    // Null has two sources: a 404, or an answer whose `preview` is null or absent.
    getPreview: (space: string, composition: string, snapshot: string) =>
      askOr404(wire.previewTold, at(space, composition, 'snapshots', snapshot, 'preview')),
    publishPreview: (space: string, composition: string, snapshot: string, uploadId: string) =>
      ask(wire.previewTold, 'POST', at(space, composition, 'snapshots', snapshot, 'preview'), { upload_id: uploadId }),

    /** For a person who waits for the new name. `deadline` by the clock of `now`. */
    renaming(deadline: number, now: () => number = Date.now) {
      // The smaller of the two limits counts: with 25 s left a call gets 10,000 ms, with 4 s left
      // it gets 4,000. A rename and the read after it so share one deadline.
      const request = requests(() => Math.min(renameMs, deadline - now()));
      return {
        async renameComposition(space: string, composition: string, title: string) {
          const answer = await request('PATCH', at(space, composition), { title });
          return { composition: await read(answer, wire.compositionTold), etag: answer.headers.get('etag') };
        },
        readBackComposition: (space: string, composition: string, etag?: string | null) =>
          readComposition(request, space, composition, etag),
      };
    },
  };
}
export type CompositionApi = ReturnType<typeof createCompositionApi>;

/**
 * Each part is encoded by itself, so a slash in an id can't add a path level: `at('a b', 'c/d',
 * 'uploads')` gives `a%20b/compositions/c%2Fd/uploads`.
 */
const at = (space: string, ...below: string[]) =>
  [space, 'compositions', ...below].map((part) => encodeURIComponent(part)).join('/');

function query(members: Record<string, string | number | undefined>): string {
  // Drops undefined members only; a 0 would stay. `{ limit: 50, token: undefined }` becomes
  // `?limit=50`.
  const given = Object.entries(members).filter(([, value]) => value !== undefined);
  return given.length ? `?${new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString()}` : '';
}

function parse<Schema extends z.ZodType>(text: string, schema: Schema): z.infer<Schema> {
  try {
    // `safeParse` returns schema errors, but an error thrown inside a transform, such as a
    // `ManifestError` from the manifest check, passes through it and lands in the catch.
    const { data, error } = schema.safeParse(JSON.parse(text));
    if (!error) return data as z.infer<Schema>;
    // Names the place of the first issue and not its value: the path `['items', 0, 'title']`
    // becomes `items.0.title`.
    throw new SyncApiError('malformed', { detail: error.issues[0]!.path.join('.') }, error);
  } catch (failure) {
    // The error thrown just above lands here too and must keep its own detail.
    if (failure instanceof SyncApiError) throw failure;
    const detail = failure instanceof ManifestError ? `manifest: ${failure.code}` : 'not JSON';
    throw new SyncApiError('malformed', { detail }, failure);
  }
}

/** No answer came. */
function outside(failure: unknown): unknown {
  // There is no answer to take a status from, so 401 is set by hand.
  if (failure instanceof SignedOut) return new SyncApiError('signed-out', { status: 401 }, failure);
  const { cause, name, reason } = failure as Error & { reason?: string };
  // An error of another kind goes back unwrapped, so that a mistake in the code isn't told as
  // being offline.
  if (!(failure instanceof Offline) && name !== 'RequestFailure') return failure;
  // The timeout may be marked on the failure itself or on its cause, so both are looked at.
  const late = [reason, (cause as { reason?: string } | undefined)?.reason].includes('timeout');
  return new SyncApiError('offline', { detail: late ? 'it took too long' : null }, failure);
}
