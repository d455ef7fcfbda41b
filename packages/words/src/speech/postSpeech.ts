import { readBody, request } from '@vantora/system/http/request.ts';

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
  });
  const text = (await readBody(response, largestAnswer, signal)).toString('utf8');
  return {
    status: response.status,
    body: parse(text),
    retryAfterMs: 1000 * (Number(response.headers.get('retry-after')) || 5),
  };
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
