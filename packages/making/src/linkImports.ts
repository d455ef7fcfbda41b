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
import { countLinkImport } from './countLinkImport.ts';
import { type Data, readAnswer } from './postJson.ts';
import type { ServiceError } from './refusalWords.ts';
import { saveResult } from './saveResult.ts';

export interface LinkImportParts {
  access: ReadAccess;
  importFile: (project: Folder, file: string, name: string, signal: AbortSignal) => Promise<ProjectPath>;
  /** Between two looks at a job, and after a service that has had enough. */
  pollMs?: number;
  quietMs?: number;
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
const mostTries = 3;

const jobId = z.string().regex(/^[\da-f]{32}$/);
const receipt = z.object({ key: z.uuid(), job: jobId.optional() });
type Receipt = z.infer<typeof receipt>;

const number = z.number().min(0).optional().catch(undefined);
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

const ended: Record<string, string> = {
  not_found: 'There is no video at this link, or it is private.',
  unsupported: 'Videos cannot be brought in from this site. Ask the person for the file instead.',
  too_long: 'This video is too long to be brought in from a link. Ask the person for the file instead.',
};
const signIn = 'Bringing a video in from a link needs the person to be signed in.';
const unavailable = 'The import service can’t be reached. Try again in a few minutes: the same import goes on.';
const damaged = 'The saved import receipt is invalid; restore it before retrying this link.';
const still =
  'Still importing when its time ran out. Importing the same url again picks this import back up without starting another; nothing is charged.';

/**
 * Videos and pictures of a web page, which a service fetches. Each link has a receipt in its project: asked for again, also
 * after a restart, it is the same import.
 */
export function createLinkImports({ access, importFile, pollMs = 3000, quietMs = 60_000 }: LinkImportParts) {
  const call = signedInRequest({ access, host: 'snipfoldApi', timeoutMs: requestMs, tag: 'link import' });
  /** One account starts one import after another, and none while the service has had enough. */
  let starts: Promise<unknown> = Promise.resolve();
  let quietUntil = 0;

  const inTurn = <Result>(work: () => Promise<Result>): Promise<Result> => {
    const mine = starts.then(work, work);
    starts = mine.catch(() => undefined);
    return mine;
  };

  async function start(link: string, key: string, signal: AbortSignal): Promise<Response> {
    return inTurn(async () => {
      for (let tries = 1; ; tries++) {
        await wait(Math.max(0, quietUntil - Date.now()), undefined, { signal });
        const { response } = await call('POST', route, { url: link }, { headers: { 'idempotency-key': key }, signal });
        if (response.status !== 429) return response;
        quietUntil = Date.now() + quietMs;
        if (tries === mostTries) return response;
        await response.body?.cancel();
      }
    });
  }

  async function take(project: Folder, path: ProjectPath, link: string, signal: AbortSignal) {
    return withFileLock(join(project, path), async (): Promise<{ job: string } | { answer: string }> => {
      const text = await unlessMissing(readInside(project, path).then(String));
      const kept = text === undefined ? { key: randomUUID() } : readReceipt(text);
      if (!kept) return { answer: damaged };
      if (kept.job) return { job: kept.job };
      await writeJsonInside(project, path, kept);
      const response = await start(link, kept.key, signal);
      const { data, error } = await readAnswer(response);
      const job = jobId.safeParse(data?.job_id).data;
      if (response.ok && job) {
        await writeJsonInside(project, path, { ...kept, job });
        return { job };
      }
      const isFinal =
        response.status >= 400 && response.status < 500 && ![401, 408, 409, 429].includes(response.status);
      if (isFinal) await removeInside(project, path);
      return { answer: refusal(response.status, error) };
    });
  }

  function refusal(status: number, { code, message }: ServiceError): string {
    if (status === 401) return signIn;
    if (status === 404) return "Imports aren't switched on for this app's environment yet.";
    const until = new Date(quietUntil).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });
    if (status === 429)
      return `Snipfold kept refusing imports as too many at once, even after waiting. Don't call again before ${until}: ask the person to upload the video file instead.`;
    const known = ended[String(code)];
    if (known) return known;
    if (status >= 500) return unavailable;
    return `The import service refused this (${status})${typeof message === 'string' ? `: ${message}` : '.'}`;
  }

  async function download(project: Folder, job: string, data: Data, signal: AbortSignal): Promise<LinkAnswer> {
    const items = z
      .array(item)
      .min(1)
      .safeParse(Array.isArray(data.items) ? data.items : [data]).data;
    if (!items) return { answer: 'The import brought no file that could be used.', job_id: job };
    const serviceAddress = async () => (await access())?.snipfoldApi;
    const said = typeof data.source_url === 'string' ? data.source_url : 'video';
    const words = said.replace(/^https?:\/\/(?:www\.)?/, '').replaceAll(/[^a-z\d]+/gi, ' ');
    const name = `Imported ${words.trim().slice(0, 40).trim()} ${job.slice(-6)}`;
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
    bringIn: (project: Folder, link: string, signal: AbortSignal): Promise<LinkAnswer> =>
      countLinkImport(link, async (enter) => {
        const who = await access().catch(() => 'offline' as const);
        if (who === 'offline') return { answer: unavailable };
        if (!who) return { answer: signIn };
        const named = createHash('sha256').update(JSON.stringify([who.snipfoldApi, who.owner, link]));
        const path = `${folder}/${named.digest('hex')}.json`;
        let job: string | undefined;
        try {
          const taken = await take(project, path, link, signal);
          if ('answer' in taken) return taken;
          ({ job } = taken);
          enter('poll');
          for (;;) {
            const asked = await call('GET', `${route}/${job}`, undefined, { signal }).catch((failure: unknown) => {
              if (signal.aborted || !(failure instanceof Offline)) throw failure;
            });
            if (!asked) {
              await wait(pollMs, undefined, { signal });
              continue;
            }
            const { owner, response } = asked;
            // To another account it is unknown. The receipt stays for the one that began it.
            if (owner !== who.owner) return { answer: signIn, job_id: job };
            const { data = {}, error } = await readAnswer(response);
            const isOver = response.status === 404 || data.status === 'failed' || data.status === 'completed';
            if (data.status === 'completed') enter('download');
            const done = data.status === 'completed' && (await download(project, job, data, signal));
            if (isOver) await removeInside(project, path);
            if (done) return done;
            if (response.status === 404)
              return {
                answer:
                  "That import job isn't known: it may have expired, or belong to another account. Import the link again.",
                job_id: job,
              };
            if (data.status === 'failed') {
              const { code, message } = (data.failure ?? {}) as Data;
              return { answer: ended[String(code)] ?? (typeof message === 'string' ? message : 'The import failed.') };
            }
            if (!response.ok && response.status < 500) return { answer: refusal(response.status, error), job_id: job };
            await wait(pollMs, undefined, { signal });
          }
        } catch (failure) {
          if (signal.aborted) return { answer: still, status: 'pending', ...(job && { job_id: job }) };
          if (isRefusal(failure)) return { answer: failure.message, ...(job && { job_id: job }) };
          throw failure;
        }
      }),
  };
}

export type LinkImports = ReturnType<typeof createLinkImports>;

function readReceipt(text: string): Receipt | undefined {
  try {
    return receipt.parse(JSON.parse(text));
  } catch {
    return undefined;
  }
}

const pictures: Record<string, string> = { 'image/png': '.png', 'image/webp': '.webp', 'image/gif': '.gif' };

const endingsOf = (kind: Item['kind'], type: string | undefined) =>
  kind === 'video'
    ? { ending: '.mp4', endings: ['.mp4', '.webm', '.mov'] }
    : { ending: pictures[type ?? ''] ?? '.jpg', endings: ['.jpg', '.jpeg', '.png', '.webp', '.gif'] };
