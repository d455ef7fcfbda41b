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
      return inJson(read(homedir(), '.openclaw', 'openclaw.json'));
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
      return inJson(value.startsWith('{') ? value : read(value), 'mcpServers');
    }
  }
}

async function transportTo({
  args,
  bearer_token_env_var: variable,
  command,
  headers,
  url,
}: Server = {}): Promise<Transport> {
  if (command) {
    const { StdioClientTransport } = await import('@modelcontextprotocol/sdk/client/stdio.js');
    return new StdioClientTransport({ command, args, env: env as Record<string, string> });
  }
  if (!url) throw new Error('No tool server was configured.');
  const filled = (text: string) =>
    text.replaceAll(/\$\{(\w+)\}|\{env:(\w+)\}/g, (_, one?: string, other?: string) => env[one ?? other!] ?? '');
  const proof = filled(variable ? `Bearer \${${variable}}` : (headers?.Authorization ?? ''));
  const { StreamableHTTPClientTransport } = await import('@modelcontextprotocol/sdk/client/streamableHttp.js');
  return new StreamableHTTPClientTransport(new URL(filled(url)), {
    requestInit: { headers: { Authorization: proof } },
  });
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
