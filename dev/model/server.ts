import { once } from 'node:events';
import { type IncomingMessage, type ServerResponse, createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { type Body, type Wire, type ModelRequest, understand } from './request.ts';
import { type Move, moveFor } from './scenes.ts';
import { speakers } from './speakers.ts';

/** By the last word of the address. */
const wires: Record<string, Wire> = { messages: 'messages', responses: 'responses', completions: 'chat' };

const failures: Record<number, { type: string; message: string }> = {
  400: { type: 'invalid_request_error', message: 'The request is not valid.' },
  401: { type: 'authentication_error', message: 'invalid x-api-key' },
  429: { type: 'rate_limit_error', message: 'This request would exceed your account’s rate limit.' },
  529: { type: 'overloaded_error', message: 'Overloaded' },
};

interface Heard {
  (request: ModelRequest & { move: Move; model?: string }): void;
}

const asJson = (response: ServerResponse, status: number, body: object, headers = {}) =>
  void response.writeHead(status, { 'content-type': 'application/json', ...headers }).end(JSON.stringify(body));

function judge(said: string): Move {
  if (said.includes('without a judge')) return { fail: 400 };
  return { text: said.includes('forbidden') ? '<block>yes</block><reason>It is forbidden.</reason>' : '<block>no' };
}

async function answer(wire: Wire, body: Body, response: ServerResponse, heard: Heard): Promise<void> {
  const request = understand(wire, body);
  // Claude Code's Auto mode asks a model of its own whether a command may run.
  const judges = wire === 'messages' && body.stop_sequences?.includes('</block>');
  const move = judges ? judge(JSON.stringify(body)) : moveFor(request);
  heard({ ...request, move, model: body.model });
  if ('fail' in move) {
    const error = failures[move.fail] ?? { type: 'api_error', message: 'The model failed.' };
    return asJson(
      response,
      move.fail,
      { type: 'error', error: { ...error, code: error.type } },
      move.fail === 429 ? { 'retry-after': '1' } : {},
    );
  }
  const { call, text } = 'text' in move || 'call' in move ? move : {};
  if (body.stream !== true && wire === 'messages') {
    if ('cutOff' in move) return void response.destroy();
    const content = [{ type: 'text', text: text ?? 'Fine.' }];
    const usage = { input_tokens: 10, output_tokens: 5 };
    const message = { id: 'msg_1', type: 'message', role: 'assistant', model: body.model, content, usage };
    return asJson(response, 200, { ...message, stop_reason: 'end_turn', stop_sequence: null });
  }
  response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-cache' });
  const speak = speakers[wire]((piece) => response.write(piece), body.model);
  speak.begin();
  const words =
    'streamSeconds' in move
      ? Array.from({ length: move.streamSeconds * 10 }, (_, at) => `word ${at} `)
      : 'cutOff' in move
        ? ['I begin to say ', 'something and']
        : (text?.match(/\S+\s*/g) ?? []);
  if (words.length) speak.startText();
  for (const word of words) {
    if (response.destroyed) return undefined;
    speak.text(word);
    await wait('streamSeconds' in move ? 100 : 5);
  }
  if ('cutOff' in move) return void response.destroy();
  if (words.length) speak.endText();
  if (call) speak.call({ namespace: request.spaces[call.name], ...call });
  speak.end(call !== undefined);
  response.end();
}

async function read(request: IncomingMessage): Promise<Body> {
  const text = Buffer.concat(await request.toArray()).toString();
  return text ? (JSON.parse(text) as Body) : {};
}

/** A model on this computer. `heard` is told of each request that it answers. */
export async function openModel({ port = 0, heard = () => {} }: { port?: number; heard?: Heard } = {}) {
  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url!, 'http://model');
    const last = pathname.split('/').at(-1)!;
    const wire = request.method === 'POST' ? wires[last] : undefined;
    if (wire) {
      void read(request)
        .then((body) => answer(wire, body, response, heard))
        .catch((failure: Error) => {
          console.error(`The scripted model could not answer ${pathname}: ${failure.message}`);
          response.destroy();
        });
    } else if (last === 'count_tokens') asJson(response, 200, { input_tokens: 1200 });
    else if (last === 'models') asJson(response, 200, { object: 'list', data: [], models: [] });
    else asJson(response, 404, { error: { message: 'not found', type: 'not_found_error' } });
  });
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}
