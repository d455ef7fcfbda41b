/*
 * Brings the videos and pictures behind a link into a project by way of a job at a service.
 * `bringIn` finds out who is signed in and derives a receipt path from account and link; `take`
 * then starts the job or picks up the one in the receipt. The job is polled until it is over, and
 * `download` saves its items one after another. The receipt is the only state that outlives a
 * call: first a key, then also the job. Refusals and a run-out time become a `LinkAnswer` with a
 * sentence, while unexpected failures are thrown.
 */
import type { ReadAccess } from '@vantora/account/access.ts';
import { Offline, signedInRequest } from '@vantora/account/signedInRequest.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { readInside, removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { createHash, randomUUID } from 'node:crypto';
import { basename, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Response } from 'undici';
import { z } from 'zod';
import { countLinkImport, type LinkStage } from './countLinkImport.ts';
import type { LinkGate } from './linkGate.ts';
import type { LinkWords } from './linkWords.data.ts';
import { type Data, readAnswer } from './postJson.ts';
import type { ServiceError } from './refusalWords.ts';
import { DownloadFailure } from './resumableDownload.ts';
import { saveResult } from './saveResult.ts';

export interface LinkImportParts {
  access: ReadAccess;
  /**
   * The path it returns can be that of a file the project already had; `download` tells this by
   * the name.
   */
  importFile: (project: Folder, file: string, name: string, signal: AbortSignal) => Promise<ProjectPath>;
  gate: LinkGate;
  words: LinkWords;
  /** Of a post with several items only its first video counts. */
  firstVideo?: true;
  /** Between two looks at a job. */
  pollMs?: number;
}

interface Imported {
  path: ProjectPath;
  note?: string;
  seconds?: Seconds | undefined;
  audio?: boolean | undefined;
  width?: number | undefined;
  height?: number | undefined;
}

export type LinkAnswer =
  | (Imported & { job_id: string })
  | { job_id: string; items: Imported[] }
  | { answer: string; job_id?: string; status?: 'pending' };

const route = '/v1/vantora/media-imports';
const folder = '.vantora/media-imports';
const requestMs = 30_000;

/**
 * The id becomes part of the polling path, so only 32 lowercase hex digits are let through.
 */
const jobId = z.string().regex(/^[\da-f]{32}$/);
/**
 * `job` is missing from the moment the key is written until the service has named a job.
 */
const receipt = z.object({ key: z.uuid(), job: jobId.optional() });
type Receipt = z.infer<typeof receipt>;

/**
 * A negative or mistyped number counts as unknown and does not spoil the item.
 */
const number = z.number().min(0).optional().catch(undefined);
/**
 * Only `download_url` is required. An unknown kind is taken for a video, and unusable metadata for
 * none.
 */
const item = z.object({
  kind: z.enum(['image', 'video']).catch('video'),
  download_url: z.string(),
  metadata: z
    .object({
      media_type: z.string().optional().catch(undefined),
      duration: number,
      width: number,
      height: number,
      has_audio: z.boolean().optional().catch(undefined),
    })
    .catch({}),
});
type Item = z.infer<typeof item>;

const damaged = 'The saved import receipt is invalid; restore it before retrying this link.';

/**
 * Videos and pictures of a web page, which a service fetches. Each link has a receipt in its project: asked for again, also
 * after a restart, it is the same import.
 */
export function createLinkImports(parts: LinkImportParts) {
  const { access, firstVideo, gate, importFile, pollMs = 3000, words } = parts;
  const call = signedInRequest({ access, host: 'snipfoldApi', timeoutMs: requestMs, tag: 'link import' });

  async function start(link: string, key: string, signal: AbortSignal): Promise<Response> {
    // The gate may call this again after a 429; each try carries the same key, so the service can
    // tell that it is the same import.
    const ask = () => call('POST', route, { url: link }, { headers: { 'idempotency-key': key }, signal });
    return gate.send(async () => (await ask()).response, signal);
  }

  async function take(project: Folder, path: ProjectPath, link: string, signal: AbortSignal) {
    // The lock covers reading, asking and writing. Two calls for one link could otherwise both
    // find no receipt and start two imports.
    return withFileLock(join(project, path), async (): Promise<{ job: string } | { answer: string }> => {
      const text = await unlessMissing(readInside(project, path).then(String));
      const kept = text === undefined ? { key: randomUUID() } : readReceipt(text);
      // An unreadable receipt is left in place and ends the call: a new key could begin the import
      // a second time.
      if (!kept) return { answer: damaged };
      if (kept.job) return { job: kept.job };
      // The key is stored before the request. If the answer never arrives, the next call sends the
      // same key again.
      await writeJsonInside(project, path, kept);
      const response = await start(link, kept.key, signal);
      const { data, error } = await readAnswer(response);
      const job = jobId.safeParse(data?.job_id).data;
      if (response.ok && job) {
        await writeJsonInside(project, path, { ...kept, job });
        return { job };
      }
      // A final no, such as 422, drops the receipt, and the next call starts with a new key. After
      // 401, 408, 409, 429 or a 5xx the key is kept for another try, as it is after a success
      // without a valid job id.
      const isFinal =
        response.status >= 400 && response.status < 500 && ![401, 408, 409, 429].includes(response.status);
      if (isFinal) await removeInside(project, path);
      return { answer: refusal(response.status, error) };
    });
  }

  // The status decides first for 401, 404 and 429, then the service's own code. An unknown code on
  // a 5xx reads as unavailable; what is left is told with its number.
  function refusal(status: number, { code, message }: ServiceError): string {
    if (status === 401) return words.signIn;
    if (status === 404) return words.notHere;
    if (status === 429) return words.tooMany(gate.opensAt());
    const known = words.ended[String(code)];
    if (known) return known;
    if (status >= 500) return words.unavailable;
    return `The import service refused this (${status})${typeof message === 'string' ? `: ${message}` : '.'}`;
  }

  async function download(project: Folder, job: string, data: Data, signal: AbortSignal): Promise<LinkAnswer> {
    // A job with one file may describe it at the top level instead of in `items`. One invalid item
    // fails the whole list, which then counts as empty.
    const given = z.array(item).safeParse(Array.isArray(data.items) ? data.items : [data]).data ?? [];
    const items = firstVideo ? given.filter(({ kind }) => kind === 'video').slice(0, 1) : given;
    if (items.length === 0) return { answer: words.noFile, job_id: job };
    const serviceAddress = async () => (await access())?.snipfoldApi;
    const said = typeof data.source_url === 'string' ? data.source_url : 'video';
    const site = said.replace(/^https?:\/\/(?:www\.)?/, '').replaceAll(/[^a-z\d]+/gi, ' ');
    const name = `Imported ${site.trim().slice(0, 40).trim()} ${job.slice(-6)}`;
    const saved: Imported[] = [];
    for (const [at, { download_url: link, kind, metadata }] of items.entries()) {
      const { path } = await saveResult(
        {
          name: items.length > 1 ? `${name} ${at + 1}` : name,
          ...endingsOf(kind, metadata.media_type),
          link: async () => link,
        },
        { serviceAddress, signal, importFile: (...file) => importFile(project, ...file) },
      );
      const { duration, has_audio: audio, height, width } = metadata;
      // A file that does not bear the new name was in the project before, so the answer says that
      // nothing was added.
      const note =
        !basename(path).startsWith(name) && `Same file as ${path}, already in the project; nothing new was added.`;
      saved.push({
        path,
        ...(note && { note }),
        ...(kind === 'video' && { seconds: duration, audio }),
        ...(width && { width, height }),
      });
    }
    return saved.length === 1 ? { ...saved[0]!, job_id: job } : { items: saved, job_id: job };
  }

  return {
    /** Settles with the files, or with a sentence on what to do. `signal`: the time that the caller has. */
    bringIn: (
      project: Folder,
      link: string,
      signal: AbortSignal,
      onStage?: (stage: LinkStage) => void,
    ): Promise<LinkAnswer> =>
      countLinkImport(link, async (count) => {
        const enter = (stage: LinkStage) => {
          count(stage);
          onStage?.(stage);
        };
        // A failed look at the account reads as offline; an empty result means nobody is signed
        // in.
        const who = await access().catch(() => 'offline' as const);
        if (who === 'offline') return { answer: words.unavailable };
        if (!who) return { answer: words.signIn };
        // Service address and owner are part of the hash, so accounts do not share a receipt for
        // the same link. `JSON.stringify` keeps the three values apart.
        const named = createHash('sha256').update(JSON.stringify([who.snipfoldApi, who.owner, link]));
        const path = `${folder}/${named.digest('hex')}.json`;
        let job: string | undefined;
        try {
          const taken = await take(project, path, link, signal);
          if ('answer' in taken) return taken;
          ({ job } = taken);
          enter('poll');
          for (;;) {
            // Being offline yields undefined and the loop waits for another look. An abort or any
            // other failure goes to the outer `catch`.
            const asked = await call('GET', `${route}/${job}`, undefined, { signal }).catch((failure: unknown) => {
              if (signal.aborted || !(failure instanceof Offline)) throw failure;
            });
            if (!asked) {
              await wait(pollMs, undefined, { signal });
              continue;
            }
            const { owner, response } = asked;
            // To another account it is unknown. The receipt stays for the one that began it.
            if (owner !== who.owner) return { answer: words.signIn, job_id: job };
            const { data = {}, error } = await readAnswer(response);
            const isOver = response.status === 404 || data.status === 'failed' || data.status === 'completed';
            if (data.status === 'completed') enter('download');
            // The files are saved before the receipt is removed. If the download throws or is
            // aborted, the receipt stays and the next call finds the same job.
            const done = data.status === 'completed' && (await download(project, job, data, signal));
            if (isOver) await removeInside(project, path);
            if (done) return done;
            if (response.status === 404) return { answer: words.notKnown, job_id: job };
            if (data.status === 'failed') {
              const { code, message } = (data.failure ?? {}) as Data;
              return { answer: words.ended[String(code)] ?? (typeof message === 'string' ? message : words.failed) };
            }
            // Other refusals end the polling. A 5xx, like a job still under way, is looked at
            // again until `signal` ends it.
            if (!response.ok && response.status < 500) return { answer: refusal(response.status, error), job_id: job };
            await wait(pollMs, undefined, { signal });
          }
        } catch (failure) {
          // Waits and requests reject when the time runs out, so this check comes first. `job_id`
          // is given only if the job was known by then.
          if (signal.aborted) return { answer: words.still, status: 'pending', ...(job && { job_id: job }) };
          if (!isRefusal(failure)) throw failure;
          // `notSaved` is optional; without it the failure speaks for itself.
          const answer = failure.cause instanceof DownloadFailure && words.notSaved ? words.notSaved : failure.message;
          return { answer, ...(job && { job_id: job }) };
        }
      }),
  };
}

export type LinkImports = ReturnType<typeof createLinkImports>;

/**
 * Text that is no JSON and JSON of another shape both give undefined, which `take` answers with
 * `damaged`.
 */
function readReceipt(text: string): Receipt | undefined {
  try {
    return receipt.parse(JSON.parse(text));
  } catch {
    return undefined;
  }
}

const pictures: Record<string, string> = { 'image/png': '.png', 'image/webp': '.webp', 'image/gif': '.gif' };

/**
 * `ending` is one suffix, `endings` the accepted set. An image of type `image/webp` gets `.webp`,
 * one of unknown type `.jpg`.
 */
const endingsOf = (kind: Item['kind'], type: string | undefined) =>
  kind === 'video'
    ? { ending: '.mp4', endings: ['.mp4', '.webm', '.mov'] }
    : { ending: pictures[type ?? ''] ?? '.jpg', endings: ['.jpg', '.jpeg', '.png', '.webp', '.gif'] };
