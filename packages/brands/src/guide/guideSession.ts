/*
 * Enters a session, opens its event stream with a ticket and feeds the events to
 * `guideReplyReader` until one of them settles the answer. Words that were heard without such an
 * event are still given once the grace has run out. A stream that cannot be used, or that ends too
 * early, gives null, while a failure to enter or to connect is thrown.
 */
import { bodyOf, request } from '@vantora/system/http/request.ts';
import { createParser } from 'eventsource-parser';
import { z } from 'zod';
import type { BrandCall } from '../client/brandCall.ts';
import { type GuideAnswer, guideReplyReader } from './guideReply.ts';

/**
 * A missing or ill-typed field becomes an empty string, which leads to the null return below and
 * not to a failed parse.
 */
const entry = z.object({ stream_url: z.string().catch(''), ticket: z.string().catch('') });

interface AskedSession {
  call: BrandCall;
  /** The service's own address. */
  origin: string;
  sessionId: string;
  messageId: string;
  known: ReadonlySet<string>;
  /** So long more words may follow the first ones. */
  graceMs: number;
  signal: AbortSignal;
}

const mostBytes = 4 * 2 ** 20;

/** Only the service may be told the ticket, and only at this session. */
function streamAddress(url: string, { origin, sessionId }: AskedSession): URL | undefined {
  const address = URL.canParse(url, origin) ? new URL(url, origin) : undefined;
  const isOwn = address?.origin === new URL(origin).origin && address.pathname.includes(encodeURIComponent(sessionId));
  return isOwn ? address : undefined;
}

/** Listens for the guide's answer to a message; nothing where none comes. */
export async function askGuideSession(asked: AskedSession): Promise<GuideAnswer | null> {
  const { call, graceMs, known, messageId, sessionId, signal } = asked;
  const path = `/v1/sessions/${encodeURIComponent(sessionId)}/enter`;
  const { stream_url: url, ticket } = await call(entry, 'POST', path, undefined, signal);
  const address = streamAddress(url, asked);
  if (!address || !ticket) return null;
  const done = new AbortController();
  const headers = { accept: 'text/event-stream', authorization: `SnipfoldTicket ${ticket}` };
  const response = await request(address, {
    ...{ headers, redirect: 'error', patient: true },
    signal: AbortSignal.any([signal, done.signal]),
  });
  if (!response.ok || !response.headers.get('content-type')?.startsWith('text/event-stream')) {
    await response.body?.cancel();
    return null;
  }

  // The reader stays deaf until the person's own message has passed by in the stream. That message
  // was posted before the stream was opened, so a stream that does not repeat it ends without an
  // answer.
  const reader = guideReplyReader(messageId, known);
  let answer: GuideAnswer | undefined;
  let grace: NodeJS.Timeout | undefined;
  let isOver = false;
  const parser = createParser({
    onEvent({ data }) {
      // Once there is an answer, `??=` no longer calls the reader, so later events of the same
      // piece cannot replace it.
      if (data) answer ??= reader.hear(JSON.parse(data));
    },
  });
  const decoder = new TextDecoder();
  try {
    for await (const piece of bodyOf(response, mostBytes, signal)) {
      // `stream: true` holds back a character whose bytes are split between two pieces.
      parser.feed(decoder.decode(piece, { stream: true }));
      if (answer) return answer;
      // Later words do not start the timer again: with a grace of 20 seconds, words at second 3
      // and second 15 are given at second 23, unless an answer comes first.
      if (reader.words())
        grace ??= setTimeout(() => {
          isOver = true;
          done.abort();
        }, graceMs);
    }
  } catch {
    // It has ended, by itself or by the grace.
  } finally {
    clearTimeout(grace);
    done.abort();
  }
  // Only the grace lets loose words count. A stream that breaks off by itself, or a caller who has
  // cancelled, gets null even if some words were heard.
  return isOver && !signal.aborted ? { kind: 'words', text: reader.words() } : null;
}
