import { dataFolder } from '@vantora/system/paths/appFolders.ts';
import { readLines } from '@vantora/system/process/readLines.ts';
import { readFile } from 'node:fs/promises';
import { type IncomingMessage, request } from 'node:http';
import { join } from 'node:path';
import { addAbortSignal } from 'node:stream';
import { text } from 'node:stream/consumers';
import { finished } from 'node:stream/promises';
import type { Command } from './command.ts';

interface Message {
  id?: string | number;
  method?: string;
  params?: { clientInfo?: { name?: string } };
}

const notRunning = 'Vantora is not open. Open it, then try again.';
const outsideRun = 'These tools are there while Vantora runs this agent.';

/**
 * Hands what a chat app says on its output on to the app that runs, and the answers back. The app's key never stands in
 * the chat app's settings or among a program's arguments.
 */
export const mcpCommand: Command = {
  usage: 'mcp',
  help: 'Connects a chat app with Vantora: its settings call this.',
  example: 'vantora mcp',
  options: { run: { type: 'boolean' }, computer: { type: 'boolean' } },
  async run({ options, signal }) {
    const find = options.run ? async () => endpointOfRun(options.computer === true) : endpointOfApp;
    const open = new Set<Promise<void>>();
    let client = 'another app';

    async function answer(line: string) {
      const { id, method, params } = JSON.parse(line) as Message;
      if (method === 'initialize') client = params?.clientInfo?.name?.replaceAll(/[^\w.-]+/g, '-') || client;
      const { ok, said } = await find()
        .then((endpoint) => ask(endpoint, line, client, signal))
        .catch(() => ({ ok: false, said: '' }));
      if (ok && said) process.stdout.write(`${said}\n`);
      if (ok || id === undefined || signal.aborted) return;
      const error = errorIn(said) ?? { code: -32_000, message: options.run ? outsideRun : notRunning };
      process.stdout.write(`${JSON.stringify({ jsonrpc: '2.0', id, error })}\n`);
    }

    readLines(addAbortSignal(signal, process.stdin), (line) => {
      if (!line.trim()) return;
      const answering = answer(line).catch((failure: Error) => void process.stderr.write(`${failure.message}\n`));
      open.add(answering);
      void answering.then(() => open.delete(answering));
    });
    await finished(process.stdin, { writable: false }).catch(() => {}); // a stop ends it too
    await Promise.all(open);
  },
};

interface Endpoint {
  url: string;
  token?: string;
}

/** For agents that take their tool servers from their settings alone: the variables of each run say which one is its own. */
function endpointOfRun(computer: boolean): Endpoint {
  const { VNA_RUN_TOOLS: url = '', VNA_RUN_TOKEN: token } = process.env;
  return { url: computer ? url.replace('/mcp/image/', '/mcp/computer/') : url, token };
}

async function endpointOfApp(): Promise<Endpoint> {
  const data = dataFolder();
  const [port, key] = await Promise.all(['port', 'mcp-key'].map((name) => readFile(join(data, name), 'utf8')));
  return { url: `http://127.0.0.1:${port!.trim()}/mcp?token=${key!.trim()}` };
}

/** Not by `fetch`, which gives up after five minutes: a question to the person may wait longer. */
async function ask({ token, url }: Endpoint, body: string, client: string, signal: AbortSignal) {
  const headers = {
    accept: 'application/json, text/event-stream',
    'content-type': 'application/json',
    'user-agent': client,
    ...(token && { authorization: `Bearer ${token}` }),
  };
  const response = await new Promise<IncomingMessage>((answered, fail) => {
    request(url, { method: 'POST', headers, signal, agent: false }, answered).on('error', fail).end(body);
  });
  return { ok: response.statusCode! < 300, said: (await text(response)).trim() };
}

/** The app turns a request away before it has read its id, and the chat app would wait for ever for that id. */
function errorIn(said: string): object | undefined {
  try {
    const { error } = JSON.parse(said) as { error?: { message?: unknown } };
    return typeof error?.message === 'string' ? error : undefined;
  } catch {
    return undefined;
  }
}
