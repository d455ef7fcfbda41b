import { probe } from '@vantora/ffmpeg/probe.ts';
import type { RenderEvent } from '@vantora/studio-contracts/exports/toolLines.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { download } from '@vantora/system/http/download.ts';
import { request } from '@vantora/system/http/request.ts';
import { upload } from '@vantora/system/http/upload.ts';
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';
import { RenderFailure } from '../render/renderFailure.ts';

const RENDERS = '/v3/vantora/renders';
const TRIES = 4;
const largestFilm = 50e9;

const assetAnswer = z.object({ asset_id: z.string(), uploads: z.record(z.string(), z.url()) });
const renderAnswer = z.object({
  id: z.string().regex(/^[\w-]+$/),
  status: z.string(),
  /** 0 to 100. */
  progress: z.number().default(0),
  video_url: z.url().optional(),
  error: z.string().optional(),
});

export interface CloudRender {
  folder: string;
  entry: string;
  files: readonly string[];
  settings: { format: string; resolution: string; quality: string; fps: number };
  output: string;
  /** The project as the service has it, where it was sent before. */
  assetId?: string | undefined;
  /** Names this render at the service: however often it is asked for with this key, it is made and charged once. */
  key: string;
  service: { address: string; token: string };
  pollSeconds: number;
  signal: AbortSignal;
  tell: (event: RenderEvent) => void;
}

/**
 * Sends a project, has it rendered, and saves the film. Called off, it stops the render there too, or says that it
 * could not.
 */
export async function renderInCloud(asked: CloudRender): Promise<void> {
  const { entry, settings, key, output, service, signal, tell } = asked;
  const assetId = asked.assetId ?? (await sendFiles(asked));
  signal.throwIfAborted();
  tell({ code: 'cloud_render', done: 0, total: 100 });
  // Not called off on its way: only its answer tells what there is to stop.
  const body = { asset_id: assetId, entry, ...settings };
  let render = renderAnswer.parse(await ask(service, RENDERS, { body, key }));
  try {
    while (render.status !== 'completed') {
      if (render.status === 'failed' || render.status === 'cancelled')
        throw failed(`The cloud could not render this film${render.error ? `: ${render.error}` : '.'}`);
      tell({ code: 'cloud_render', done: render.progress, total: 100 });
      await wait(asked.pollSeconds * 1000, undefined, { signal });
      render = renderAnswer.parse(await ask(service, `${RENDERS}/${render.id}`, { signal }));
    }
  } catch (failure) {
    if (!signal.aborted) throw failure;
    await ask(service, `${RENDERS}/${render.id}/cancel`, { body: {}, signal: timeLimit(8000) }).catch(
      (cause: unknown) => {
        throw new RenderFailure('cloud_not_stopped', 'Stop could not reach the cloud render.', { cause });
      },
    );
    throw signal.reason;
  }

  const notVideo = failed("The cloud sent back something that isn't a video, so nothing was saved.");
  if (!render.video_url) throw notVideo;
  const address = render.video_url;
  const onProgress = (done: number, total?: number) => tell({ code: 'download', done, ...(total && { total }) });
  // An earlier film of that name gives way to a film alone.
  await replaceWhole(output, async (file) => {
    await again(signal, () => download(address, file, { maxBytes: largestFilm, signal, onProgress }));
    const facts = await probe(file, signal).catch(() => undefined);
    signal.throwIfAborted();
    if (!facts?.video || !facts.containers.includes(settings.format)) throw notVideo;
  });
}

/** The service is told each file by its content, and asks for those that it does not have. */
async function sendFiles({ folder, files, service, signal, tell }: CloudRender): Promise<string> {
  const listed = [];
  for (const [done, path] of files.entries()) {
    tell({ code: 'pack', done, total: files.length });
    const bytes = await readInside(folder, path);
    listed.push({ path, sha256: contentHash(bytes), bytes: bytes.length });
  }
  const { asset_id: id, uploads } = assetAnswer.parse(
    await ask(service, '/v3/vantora/assets', { body: { files: listed }, signal }),
  );
  const wanted = [
    ...new Map(listed.filter(({ sha256 }) => uploads[sha256]).map((file) => [file.sha256, file])).values(),
  ];
  const total = wanted.reduce((sum, { bytes }) => sum + bytes, 0);
  let sent = 0;
  for (const { path, sha256, bytes } of wanted) {
    const content = await readInside(folder, path);
    if (contentHash(content) !== sha256) throw failed(`${path} changed while it was being sent. Export again.`);
    const onProgress = (done: number) => tell({ code: 'upload', done: sent + done, total });
    await again(signal, async () => {
      const status = await upload(uploads[sha256]!, content, { signal, onProgress });
      if (status >= 300) throw new Error(`The upload was answered with ${status}.`);
    });
    sent += bytes;
  }
  return id;
}

/** A request to the service: a POST where there is a body. Answers the `data` of what comes back. */
function ask(
  { address, token }: CloudRender['service'],
  path: string,
  { body, key, signal }: { body?: object; key?: string; signal?: AbortSignal },
) {
  const headers = {
    authorization: `Bearer ${token}`,
    'content-type': 'application/json',
    ...(key && { 'idempotency-key': key }),
  };
  const sent = body && { method: 'POST', body: JSON.stringify(body) };
  const lost =
    key &&
    'The answer of the cloud was lost, so it may be rendering this film and charge for it. Export it again the same way later: it is charged once.';
  return again(
    signal,
    async () => {
      const answer = await request(address.replace(/\/$/, '') + path, {
        ...sent,
        headers,
        signal,
        timeoutMs: 30_000,
        redirect: 'error',
      });
      const { ok, status } = answer;
      const told = answer.json() as Promise<{ data?: unknown; error?: { code?: string; message?: string } }>;
      const { data, error } = await (ok ? told : told.catch(() => ({ data: undefined, error: undefined })));
      if (ok) return data;
      const { code = '', message } = error ?? {};
      if (code !== 'plan_unconfirmed' && (status === 429 || status >= 500))
        throw new Error(`The cloud answered ${status}.`);
      const sentence =
        sentences[code] ?? message ?? `The cloud refused this export (${status}). Export on this computer instead.`;
      // Who may not ask, or asks how far it is, learns nothing about a render that was ordered before: it may still be made.
      if (!body || unheard.has(status)) throw new RenderFailure('cloud_lost', sentence);
      throw failed(sentence);
    },
    lost,
  );
}

/** What failed on the way is tried anew; what was refused is not. */
async function again<Result>(
  signal: AbortSignal | undefined,
  work: () => Promise<Result>,
  otherwise?: string,
): Promise<Result> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await work();
    } catch (cause) {
      signal?.throwIfAborted();
      if (cause instanceof RenderFailure || (cause as NodeJS.ErrnoException).code === 'ENOSPC') throw cause;
      if (attempt === TRIES)
        throw new RenderFailure(
          'cloud_lost',
          otherwise ?? 'The cloud could not be reached. Check your internet connection, or export on this computer.',
          { cause },
        );
      await wait(250 * 3 ** attempt, undefined, { signal }).catch(() => signal?.throwIfAborted());
    }
  }
}

/** The order itself was not looked at. */
const unheard = new Set([401, 402, 403, 409, 503]);

const sentences: Record<string, string | undefined> = {
  vantora_sign_in_required: 'Cloud export uses your Zentrik sign-in. Sign in to Zentrik, or export on this computer.',
  route_not_allowed: "Cloud export can't send this project right now. Export on this computer instead.",
};

/** There will be no film, and nothing more is charged. */
const failed = (sentence: string) => new RenderFailure('cloud_failed', sentence);
