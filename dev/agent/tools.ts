import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

interface Server {
  url?: string;
  headers?: Record<string, string>;
  bearer_token_env_var?: string;
  /** A program that is spoken with in place of an address. */
  command?: string;
  args?: string[];
  /** Some programs want the names of its tools here; Claude Code refuses an entry that has them. */
  tools?: string[];
}

type Servers = Record<string, Server | undefined>;

const { env } = process;
const read = (...path: string[]) => readFileSync(join(...path), 'utf8');

/** The app's tool server, found as the agent that is played would find it: in its own configuration, and nowhere else. */
async function findServer(name: string, args: string[]): Promise<Server | undefined> {
  const option = (...names: string[]) => args[args.findLastIndex((arg) => names.includes(arg)) + 1] ?? '';
  const inJson = (text: string, ...path: string[]) =>
    (
      path.reduce<unknown>((value, key) => (value as Record<string, unknown> | undefined)?.[key], JSON.parse(text)) as
        | Servers
        | undefined
    )?.vna_media;
  switch (name) {
    case 'codex': {
      const setting = (key: string) =>
        args.find((arg) => arg.startsWith(`mcp_servers.vna_media.${key}=`))?.split('"')[1];
      return { url: setting('url'), bearer_token_env_var: setting('bearer_token_env_var') };
    }
    case 'grok':
      return inJson(read(option('--agent')).split('\n')[1]!, 'mcpServers', '0');
    case 'opencode':
      return inJson(env.OPENCODE_CONFIG_CONTENT!, 'mcp', 'servers') ?? inJson(env.OPENCODE_CONFIG_CONTENT!, 'mcp');
    case 'hermes':
      return inJson(
        JSON.stringify((await import('yaml')).parse(read(homedir(), '.hermes', 'config.yaml'))),
        'mcp_servers',
      );
    case 'openclaw':
      return inJson(read(option('--config')), 'mcp', 'servers');
    case 'agy': {
      const file = ['config', 'antigravity', 'antigravity-cli'].map((folder) =>
        join(homedir(), '.gemini', folder, 'mcp_config.json'),
      );
      return Object.values((JSON.parse(read(file.find(existsSync) ?? '')) as { mcpServers: Servers }).mcpServers)[0];
    }
    case 'quor': {
      const { mediaToken, mediaUrl } = JSON.parse(env.VNA_AGENT_RUN!) as Record<string, string>;
      return { url: mediaUrl?.replace('/media/', '/image/'), headers: { Authorization: `Bearer ${mediaToken}` } };
    }
    default: {
      const value = option('--mcp-config', '--additional-mcp-config');
      const server = value ? inJson(value.startsWith('{') ? value : read(value), 'mcpServers') : undefined;
      return name === 'claude' && server?.tools ? undefined : server;
    }
  }
}

function addressOf({ bearer_token_env_var: variable, headers, url = '' }: Server) {
  const filled = (text: string) =>
    text.replaceAll(/\$\{(\w+)\}|\{env:(\w+)\}/g, (_, one?: string, other?: string) => env[one ?? other!] ?? '');
  const proof = filled(variable ? `Bearer \${${variable}}` : (headers?.Authorization ?? ''));
  return { url: filled(url), headers: { Authorization: proof } };
}

async function transportTo(server: Server = {}): Promise<Transport> {
  const { args, command } = server;
  if (command) {
    const { StdioClientTransport } = await import('@modelcontextprotocol/sdk/client/stdio.js');
    return new StdioClientTransport({ command, args, env: env as Record<string, string> });
  }
  const { headers, url } = addressOf(server);
  if (!url) throw new Error('No tool server was configured.');
  const { StreamableHTTPClientTransport } = await import('@modelcontextprotocol/sdk/client/streamableHttp.js');
  return new StreamableHTTPClientTransport(new URL(url), { requestInit: { headers } });
}

/** Agents look at their tools as they begin, whether they use them or not. Answers how that went, as Claude Code tells it. */
export async function meetTools(): Promise<{ name: string; status: string }[]> {
  const [name = '', ...args] = process.argv.slice(2);
  const server = await findServer(name, args).catch(() => undefined);
  if (!server?.url) return [];
  const { headers, url } = addressOf(server);
  const accept = 'application/json, text/event-stream';
  const answer = await fetch(url, {
    method: 'POST',
    headers: { ...headers, accept, 'content-type': 'application/json' },
    body: JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'tools/list' }),
  }).catch(() => undefined);
  await answer?.body?.cancel();
  return [{ name: 'vna_media', status: answer?.ok ? 'connected' : 'failed' }];
}

async function withClient<Answer>(work: (client: Client) => Promise<Answer>): Promise<Answer> {
  const [name = '', ...args] = process.argv.slice(2);
  // Loaded only when a scene needs it: that takes a second.
  const { Client } = await import('@modelcontextprotocol/sdk/client/index.js');
  const client = new Client({ name: 'stand-in', version: '1' });
  await client.connect(await transportTo(await findServer(name, args)));
  try {
    return await work(client);
  } finally {
    await client.close();
  }
}

export function listTools(): Promise<string[]> {
  return withClient(async (client) => (await client.listTools()).tools.map(({ name }) => name));
}

export function callTool(name: string, input: Record<string, unknown>): Promise<string> {
  const patience = { timeout: 600_000 };
  return withClient(async (client) =>
    JSON.stringify((await client.callTool({ name, arguments: input }, undefined, patience)).content),
  );
}
