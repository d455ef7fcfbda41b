/*
 * Opens a WebSocket to OBS, goes through its handshake and turns the message stream into a client
 * with promises and listeners. The server's hello is answered with an identify message, and only
 * the identified message that follows hands the client to the caller. After that, responses find
 * their request by id in `pending`, and events go to the listeners of their type. When the socket
 * closes, whatever still waits is settled, so no request is left hanging.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createHash } from 'node:crypto';
import { WebSocket } from 'ws';
import { obsWords } from './obsWords.ts';

/** The kinds of messages, as the protocol numbers them. */
const op = { hello: 0, identify: 1, identified: 2, event: 5, request: 6, response: 7 } as const;
/** Events about the program itself, its scenes, and recording, stream and replay buffer. */
const subscriptions = 1 | 4 | 64;
/**
 * The close code that tells a failed login from other endings.
 */
const wrongPassword = 4009;

export type Fields = Record<string, unknown>;

export interface ObsClient {
  /** Fails with a `Refusal`; an `ObsSilent` when no answer came in time. */
  request: (type: string, data?: Fields) => Promise<Fields>;
  /** Answers what ends it. */
  on: (type: string, hear: (data: Fields) => void) => () => void;
  close: () => void;
  closed: Promise<{ code: number; reason: string }>;
}

/**
 * A class of its own lets callers tell a missing answer from a refused request, while both are
 * still a `Refusal`.
 */
export class ObsSilent extends Refusal {}

interface ObsOptions {
  url?: string;
  password?: string | undefined;
  helloMs?: number;
  requestMs?: number;
}

export type ConnectObs = (options?: ObsOptions) => Promise<ObsClient>;

/** Connects to the recording program on this computer, by version 5 of its protocol. */
export const connectObs: ConnectObs = ({
  url = 'ws://127.0.0.1:4455',
  password,
  helloMs = 5000,
  requestMs = 10_000,
} = {}) =>
  new Promise((connected, failed) => {
    const socket = new WebSocket(url, 'obswebsocket.json', { handshakeTimeout: helloMs });
    const pending = new Map<string, (answer: { data: Fields } | { failure: Error }) => void>();
    const hearers = new Map<string, Set<(data: Fields) => void>>();
    let asked = 0;
    let isOpen = true;
    let settleClosed: (how: { code: number; reason: string }) => void;
    const send = (kind: number, data: Fields) => socket.send(JSON.stringify({ op: kind, d: data }));

    // Runs until the identified message, not just until the socket opens. The promise fails before
    // the socket is terminated, so that this reason stands and not the one from the close handler.
    const hello = setTimeout(() => {
      failed(new Refusal(obsWords.silent));
      socket.terminate();
    }, helloMs);

    const client: ObsClient = {
      request: (type, data) =>
        new Promise((answered, refused) => {
          // `isOpen` turns false only on the close event, after which no answer could come.
          if (!isOpen) return refused(new Refusal(obsWords.ended));
          const id = String(++asked);
          const timer = setTimeout(() => settle({ failure: new ObsSilent(obsWords.tooLate) }), requestMs);
          // Answer, timeout and close all end here. The id is forgotten at once, so an answer that
          // comes after the timeout finds nothing and is dropped.
          function settle(answer: { data: Fields } | { failure: Error }) {
            clearTimeout(timer);
            pending.delete(id);
            if ('data' in answer) answered(answer.data);
            else refused(answer.failure);
          }
          pending.set(id, settle);
          send(op.request, { requestType: type, requestId: id, ...(data && { requestData: data }) });
        }),
      on(type, hear) {
        // A set holds the same function once per type, so adding it twice still needs only one
        // removal.
        const those = hearers.get(type) ?? new Set();
        hearers.set(type, those.add(hear));
        return () => void those.delete(hear);
      },
      close: () => socket.close(),
      closed: new Promise((settle) => (settleClosed = settle)),
    };

    function take(kind: unknown, data: Fields) {
      if (kind === op.hello) {
        const needs = fieldsOf(data.authentication);
        // Stays empty when the server asks for no login or no password was given; identify then
        // goes out without it.
        const authentication = needs && password && answerTo(needs, password);
        send(op.identify, {
          rpcVersion: 1,
          eventSubscriptions: subscriptions,
          ...(authentication && { authentication }),
        });
      } else if (kind === op.identified) {
        clearTimeout(hello);
        connected(client);
      } else if (kind === op.response) {
        const { requestId, requestStatus, responseData } = data;
        const { comment, result } = fieldsOf(requestStatus) ?? {};
        const refusal = typeof comment === 'string' && comment ? comment : 'OBS refused the request.';
        const answer = result === true ? { data: fieldsOf(responseData) ?? {} } : { failure: new Refusal(refusal) };
        pending.get(String(requestId))?.(answer);
      } else if (kind === op.event) {
        // A listener that throws is noted, and the others still hear the event.
        for (const hear of hearers.get(String(data.eventType)) ?? [])
          try {
            hear(fieldsOf(data.eventData) ?? {});
          } catch (failure) {
            noteError(failure, 'obsListener');
          }
      }
    }

    socket.on('message', (bytes) => {
      const message = parse(String(bytes));
      if (message) take(message.op, fieldsOf(message.d) ?? {});
    });
    socket.on('error', () => failed(new Refusal(obsWords.unreachable)));
    socket.on('close', (code, reason) => {
      clearTimeout(hello);
      isOpen = false;
      const refused = password ? obsWords.wrongPassword : obsWords.noPassword;
      // Does nothing once the client was handed over or an earlier failure was told, as a promise
      // settles only once.
      failed(new Refusal(code === wrongPassword ? refused : obsWords.unreachable));
      // Copied first, because each `settle` deletes its entry from the map.
      for (const settle of [...pending.values()]) settle({ failure: new Refusal(obsWords.ended) });
      settleClosed({ code, reason: String(reason) });
    });
  });

/**
 * Arrays and null count as no fields, so callers can fall back to an empty object.
 */
export function fieldsOf(value: unknown): Fields | undefined {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : undefined;
}

function parse(text: string): Fields | undefined {
  try {
    return fieldsOf(JSON.parse(text));
  } catch {
    return undefined;
  }
}

/** The password itself is never sent. */
function answerTo({ challenge, salt }: Fields, password: string): string {
  // Password and salt are hashed to base64 first; that text joined with the challenge is hashed
  // again. The order of joining matters to the server.
  const hashed = (text: string) => createHash('sha256').update(text).digest('base64');
  return hashed(hashed(password + String(salt)) + String(challenge));
}
