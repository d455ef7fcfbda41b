import { readBody, request } from '@vantora/system/http/request.ts';
import { z } from 'zod';

/** Where the speech service answers, and the proof of who pays. The address ends without a slash. */
export interface SpeechAccess {
  address: string;
  token: string;
}

interface Posted {
  /** The same for a request that is sent again: the service charges it once. */
  key: string;
  signal: AbortSignal;
  timeoutMs: number;
}

/** `offline` or `timeout` where no answer came; nothing for a fault of the program. */
export function whyNoAnswer(failure: unknown): 'offline' | 'timeout' | undefined {
  const { reason } = failure as { reason?: unknown };
  return reason === 'offline' || reason === 'timeout' ? reason : undefined;
}

export interface SpeechReply {
  status: number;
  /** Nothing where it is no JSON. */
  body: unknown;
  /** When a busy service has time again. */
  retryAfterMs: number;
}

const largestAnswer = 64 * 1024 * 1024;

/** Sends sound to the speech service; `body` is JSON, or the bytes of a file. Any status is an answer. */
export async function postSpeech(
  { address, token }: SpeechAccess,
  route: string,
  body: object | Uint8Array,
  { key, signal, timeoutMs }: Posted,
): Promise<SpeechReply> {
  const isFile = body instanceof Uint8Array;
  const response = await request(address + route, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${token}`,
      'content-type': isFile ? 'audio/ogg' : 'application/json',
      'idempotency-key': key,
    },
    body: isFile ? body : JSON.stringify(body),
    signal,
    timeoutMs: Math.ceil(timeoutMs),
    patient: true,
  });
  const text = (await readBody(response, largestAnswer, signal)).toString('utf8');
  return {
    status: response.status,
    body: parse(text),
    retryAfterMs: 1000 * (Number(response.headers.get('retry-after')) || 5),
  };
}

export type Audio = { type: 'base64'; media_type: string; data: string } | { type: 'asset_id'; asset_id: string };

/** Up to this size sound goes inside the request; to write more of it as text would hold the process up. */
const mostInline = 1024 * 1024;
const asset = z.object({ data: z.object({ asset_id: z.string() }) });

/** The sound as a request names it; the reply where the service did not take it. `asFile`: whatever its size. */
export async function soundFor(
  access: SpeechAccess,
  bytes: Buffer,
  { asFile = bytes.length > mostInline, ...sending }: Posted & { asFile?: boolean },
): Promise<Audio | SpeechReply> {
  if (!asFile) return { type: 'base64', media_type: 'audio/ogg', data: bytes.toString('base64') };
  const reply = await postSpeech(access, '/v3/assets', bytes, sending);
  const id = asset.safeParse(reply.body).data?.data.asset_id;
  return id === undefined ? reply : { type: 'asset_id', asset_id: id };
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
