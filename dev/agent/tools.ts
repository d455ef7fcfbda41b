import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { readFileSync } from 'node:fs';

interface Server {
  url: string;
  headers: Record<string, string>;
}

/** The app's tool server, found as the agent that is played would find it: in its own configuration. */
function findServer(args: string[]): Server {
  const option = (...names: string[]) => args[args.findIndex((arg) => names.includes(arg)) + 1];
  const token = process.env.VNA_RUN_TOKEN ?? '';
  const named = args.some((arg) => arg === '--mcp-config' || arg === '--additional-mcp-config');
  if (named) {
    const value = option('--mcp-config', '--additional-mcp-config')!;
    const config = JSON.parse(value.startsWith('{') ? value : readFileSync(value, 'utf8')) as {
      mcpServers: Record<string, Server>;
    };
    const { url, headers } = Object.values(config.mcpServers)[0]!;
    return { url, headers: { Authorization: headers.Authorization!.replace('${VNA_RUN_TOKEN}', token) } };
  }
  const codex = args.find((arg) => /^mcp_servers\.\w+\.url=/.test(arg));
  if (codex)
    return {
      url: JSON.parse(codex.slice(codex.indexOf('=') + 1)) as string,
      headers: { Authorization: `Bearer ${token}` },
    };
  throw new Error('No tool server was configured.');
}

async function withClient<Answer>(args: string[], work: (client: Client) => Promise<Answer>): Promise<Answer> {
  const { url, headers } = findServer(args);
  // Loaded only when a scene needs it: that takes a second.
  const { Client } = await import('@modelcontextprotocol/sdk/client/index.js');
  const { StreamableHTTPClientTransport } = await import('@modelcontextprotocol/sdk/client/streamableHttp.js');
  const client = new Client({ name: 'stand-in', version: '1' });
  await client.connect(new StreamableHTTPClientTransport(new URL(url), { requestInit: { headers } }));
  try {
    return await work(client);
  } finally {
    await client.close();
  }
}

export function listTools(args: string[]): Promise<string[]> {
  return withClient(args, async (client) => (await client.listTools()).tools.map(({ name }) => name));
}

export function callTool(args: string[], name: string, input: Record<string, unknown>): Promise<string> {
  return withClient(args, async (client) =>
    JSON.stringify((await client.callTool({ name, arguments: input })).content),
  );
}
