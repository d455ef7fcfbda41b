import type { Epoch } from '@vantora/studio-contracts/units.ts';

import { type Fields, fieldsOf, listOf, numberOf, textOf } from './parser.ts';

/** What an agent says of itself beside its work. Each line adds to what the earlier ones said. */
export interface RunFacts {
  /** The version of its program. */
  have?: string;
  /** What it really works with. */
  model?: string;
  effort?: string;
  permissionMode?: string;
  /** "on", or why it does not work fast although it was asked to. */
  fastState?: string;
  tools?: string[];
  mcpServers?: { name: string; status: string }[];
  /** Its own word for why the last call of the model failed; empty once one has succeeded. */
  error?: string;
  code?: string;
  /** The HTTP status that its service answered. */
  status?: number;
  /** The failure came from a model's provider, not from the agent. */
  provider?: true;
  /** Its Auto mode could not judge a call, and so stopped it. */
  unjudged?: true;
  /** When the usage limit ends that it has run into. */
  resetsAt?: Epoch;
  usage?: { input: number; output: number; cacheRead: number; cacheWrite: number };
}

/** The id of the question for the settings that Claude Code has applied. */
export const appliedRequestId = 'applied-settings';

export function factsOfLine(engine: string, line: Fields): RunFacts {
  const facts = engine === 'opencode' ? opencodeFacts(line) : { ...claudeFacts(line), usage: usageOf(engine, line) };
  return Object.fromEntries(Object.entries(facts).filter(([, value]) => value !== undefined));
}

const given = (value: unknown) => textOf(value) || undefined;

function claudeFacts(line: Fields): RunFacts {
  if (line.type === 'system' && line.subtype === 'init') {
    const { claude_code_version, fast_mode_state, mcp_servers, model, permissionMode, tools } = line;
    const servers = listOf(mcp_servers).map(({ name, status }) => ({ name: textOf(name), status: textOf(status) }));
    return {
      have: given(claude_code_version),
      model: given(model),
      permissionMode: given(permissionMode),
      fastState: given(fast_mode_state),
      tools: Array.isArray(tools) ? tools.map(textOf) : undefined,
      mcpServers: Array.isArray(mcp_servers) ? servers : undefined,
    };
  }
  if (line.type === 'turn.failed') return { code: given(line.code) };
  if (line.subtype === 'api_retry') return { error: given(line.error) };
  if (line.type === 'assistant')
    return { error: textOf(line.error), code: given(line.api_error ?? line.api_error_code) };
  if (line.type === 'result' && line.is_error) {
    const isUnjudged = listOf(line.permission_denials).some((call) => call.auto_mode_unchecked);
    return {
      status: numberOf(line.api_error_status),
      code: /"type":\s*"(\w+_error)"/.exec(textOf(line.result))?.[1],
      unjudged: isUnjudged || undefined,
    };
  }
  if (line.type === 'control_response' && fieldsOf(line.response)?.request_id === appliedRequestId) {
    const { effort, model } = fieldsOf(fieldsOf(fieldsOf(line.response)?.response)?.applied) ?? {};
    return { model: given(model), effort: given(effort) };
  }
  const { resetsAt, status } = fieldsOf(line.rate_limit_info) ?? {};
  return status === 'rejected' && typeof resetsAt === 'number' ? { resetsAt: resetsAt * 1000 } : {};
}

function opencodeFacts({ error, type }: Fields): RunFacts {
  const { data, name } = fieldsOf(error) ?? {};
  const isProviders = type === 'error' && /^(?:API|Provider)/.test(textOf(name));
  return isProviders ? { provider: true, status: numberOf(fieldsOf(data)?.statusCode) } : {};
}

function usageOf(engine: string, line: Fields): RunFacts['usage'] {
  const usage = fieldsOf(line.usage);
  if (!usage || (engine !== 'openclaw' && engine !== 'quor')) return undefined;
  const count = (name: string) => numberOf(usage[name]) ?? 0;
  return {
    input: count('input'),
    output: count('output'),
    cacheRead: count('cacheRead'),
    cacheWrite: count('cacheWrite'),
  };
}
