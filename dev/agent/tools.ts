/*
 * Sends JSON-RPC requests to the one tool server that a played agent has configured. The process
 * arguments name the agent and carry its own options, and findServer digs the server's entry out
 * of the place where that agent keeps it. listTools and callTool go through ask, which starts a
 * program when the entry has a command and posts to the address otherwise; both throw when that
 * fails. meetTools goes past ask and turns a failure into a status or an empty list instead.
 */
import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

interface Server {
  url?: string;
  headers?: Record<string, string>;
  /**
   * The name of an environment variable, not the token itself; addressOf looks the value up when
   * it builds the header.
   */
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
  // The value is the argument right after the name; of a name given twice, the last one counts.
  const option = (...names: string[]) => args[args.findLastIndex((arg) => names.includes(arg)) + 1] ?? '';
  // Walks down the keys of `path` and takes vna_media there. A key that is missing makes the
  // result undefined, while text that is no JSON throws.
  const inJson = (text: string, ...path: string[]) =>
    (
      path.reduce<unknown>((value, key) => (value as Record<string, unknown> | undefined)?.[key], JSON.parse(text)) as
        | Servers
        | undefined
    )?.vna_media;
  switch (name) {
    case 'codex': {
      // Takes what stands between the first two double quotes: `mcp_servers.vna_media.url="abc"`
      // gives abc, and a value without quotes gives undefined.
      const setting = (key: string) =>
        args.find((arg) => arg.startsWith(`mcp_servers.vna_media.${key}=`))?.split('"')[1];
      return { url: setting('url'), bearer_token_env_var: setting('bearer_token_env_var') };
    }
    case 'grok':
      // Only the second line of the file is parsed, so the JSON must fit on it. The key '0'
      // reaches the first element of a list.
      return inJson(read(option('--agent')).split('\n')[1]!, 'mcpServers', '0');
    case 'opencode':
      // Two nestings are understood; the deeper one is tried first and wins.
      return inJson(env.OPENCODE_CONFIG_CONTENT!, 'mcp', 'servers') ?? inJson(env.OPENCODE_CONFIG_CONTENT!, 'mcp');
    case 'hermes':
      // The YAML is turned into JSON text so that the same walk serves it.
      return inJson(
        JSON.stringify((await import('yaml')).parse(read(homedir(), '.hermes', 'config.yaml'))),
        'mcp_servers',
      );
    case 'openclaw':
      return inJson(read(option('--config')), 'mcp', 'servers');
    case 'agy': {
      // The first of the three folders that has the file counts. With none, the read throws, and
      // findServer rejects.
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
      // The option holds either the JSON itself or the path of a file with it; a leading brace
      // tells which.
      const value = option('--mcp-config', '--additional-mcp-config');
      const server = value ? inJson(value.startsWith('{') ? value : read(value), 'mcpServers') : undefined;
      return name === 'claude' && server?.tools ? undefined : server;
    }
  }
}

function addressOf({ bearer_token_env_var: variable, headers, url = '' }: Server) {
  // One of the two groups matches at a time, for `${NAME}` or `{env:NAME}`. With NAME set to abc,
  // `Bearer ${NAME}` becomes `Bearer abc`; an unset variable becomes an empty string.
  const filled = (text: string) =>
    text.replaceAll(/\$\{(\w+)\}|\{env:(\w+)\}/g, (_, one?: string, other?: string) => env[one ?? other!] ?? '');
  // The variable's name is wrapped as a placeholder so that `filled` looks it up. It goes before a
  // configured Authorization header, and other configured headers are not sent.
  const proof = filled(variable ? `Bearer \${${variable}}` : (headers?.Authorization ?? ''));
  return { url: filled(url), headers: { Authorization: proof } };
}

const [name = '', ...args] = process.argv.slice(2);

function post(server: Server, method: string, params?: object): Promise<Response> {
  const { headers, url } = addressOf(server);
  const accept = 'application/json, text/event-stream';
  return fetch(url, {
    method: 'POST',
    headers: { ...headers, accept, 'content-type': 'application/json' },
    body: JSON.stringify({ jsonrpc: '2.0', id: 1, method, params }),
  });
}

/** Agents look at their tools as they begin, whether they use them or not. Answers how that went, as Claude Code tells it. */
export async function meetTools(): Promise<{ name: string; status: string }[]> {
  // A configuration that cannot be read counts as no server here, so the agent still begins.
  const server = await findServer(name, args).catch(() => undefined);
  if (!server?.url) return [];
  const answer = await post(server, 'tools/list').catch(() => undefined);
  // Only the status matters, so the body is dropped unread instead of holding the connection.
  await answer?.body?.cancel();
  return [{ name: 'vna_media', status: answer?.ok ? 'connected' : 'failed' }];
}

/** Without the library of the protocol, which takes a second to load. */
async function askAddress(server: Server, method: string, params: object): Promise<object> {
  if (!server.url) throw new Error('No tool server was configured.');
  const answer = await post(server, method, params);
  const text = await answer.text();
  if (!answer.ok) throw new Error(`The tool server answered ${answer.status}: ${text}`);
  // A stream tells of the progress before it answers.
  const messages = text.startsWith('{') ? [text] : [...text.matchAll(/^data: (.+)$/gm)].map(([, data]) => data!);
  // The last message is the answer: of two data lines, the second is parsed.
  const { error, result } = JSON.parse(messages.at(-1)!) as {
    error?: { code: number; message: string };
    result: object;
  };
  // The protocol can report an error inside a successful HTTP answer, so the status alone does not
  // settle it.
  if (error) throw new Error(`MCP error ${error.code}: ${error.message}`);
  return result;
}

async function askProgram(
  { args: given, command }: Server,
  method: string,
  params: Record<string, unknown>,
): Promise<object> {
  const { Client } = await import('@modelcontextprotocol/sdk/client/index.js');
  const { StdioClientTransport } = await import('@modelcontextprotocol/sdk/client/stdio.js');
  const { ResultSchema } = await import('@modelcontextprotocol/sdk/types.js');
  const client = new Client({ name: 'stand-in', version: '1' });
  // The transport hands on only a few variables by itself, so the whole environment is given
  // explicitly.
  await client.connect(
    new StdioClientTransport({ command: command!, args: given, env: env as Record<string, string> }),
  );
  try {
    // Ten minutes, because a tool may work far longer than the library's usual limit.
    return await client.request({ method, params }, ResultSchema, { timeout: 600_000 });
  } finally {
    // Runs after a failed request too; otherwise the started program could keep this process
    // alive.
    await client.close();
  }
}

async function ask<Answer>(method: string, params: Record<string, unknown> = {}): Promise<Answer> {
  // An empty entry has no command, so it goes to askAddress, which throws a readable error.
  const server = (await findServer(name, args)) ?? {};
  return (await (server.command ? askProgram : askAddress)(server, method, params)) as Answer;
}

export async function listTools(): Promise<string[]> {
  const { tools } = await ask<{ tools: { name: string }[] }>('tools/list');
  return tools.map((tool) => tool.name);
}

export async function callTool(tool: string, input: Record<string, unknown>): Promise<string> {
  const { content } = await ask<{ content: unknown }>('tools/call', { name: tool, arguments: input });
  return JSON.stringify(content);
}
