import { homedir } from 'node:os';

import { type Fields, fieldsOf, parseObject, textOf } from '../parsers/parser.ts';
import { type Hear, startAgent, writeLine } from '../processes/agentTurn.ts';
import type { SpawnPlan } from '../processes/spawnPlan.ts';

export interface CodexStep {
  method: string;
  at: number;
  /** Once it is answered. */
  ms?: number;
}

const rejection = 'The person does not allow this. Find another way, or say what you need.';

/** What Codex asks of its client. Nothing is granted that the run's access does not grant anyway. */
export function codexServerAnswer(method: string, params: Fields, allowed: boolean): object {
  switch (method) {
    case 'item/commandExecution/requestApproval':
    case 'item/fileChange/requestApproval':
      return { result: { decision: allowed ? 'accept' : 'decline' } };
    case 'execCommandApproval':
    case 'applyPatchApproval':
      return { result: { decision: allowed ? 'approved' : { denied: { rejection } } } };
    case 'item/permissions/requestApproval':
      return { result: { permissions: (allowed && params.permissions) || {}, scope: 'turn' } };
    case 'mcpServer/elicitation/request':
      return { result: { action: 'decline', content: null } };
    case 'item/tool/requestUserInput':
      return { result: { answers: {} } };
    case 'item/tool/call':
      return { result: { success: false, contentItems: [{ type: 'inputText', text: 'Vantora has no such tool.' }] } };
    case 'currentTime/read':
      return { result: { currentTimeAt: Math.floor(Date.now() / 1000) } };
    default:
      return { error: { code: -32_601, message: 'Vantora does not support this request.' } };
  }
}

interface SessionParts extends Pick<Hear, 'stderr'> {
  /** A notification, or a request. Answers true for a request that it will answer itself. */
  hear?: (message: Fields, line: string) => boolean | undefined;
  allowed?: () => boolean;
}

/** Codex as a server: one JSON message a line, requests both ways. */
export function openCodexSession(plan: SpawnPlan, { allowed, hear, stderr }: SessionParts) {
  const waiting = new Map<unknown, (answer: Fields) => void>();
  const steps: CodexStep[] = [];
  let lastId = 0;

  const child = startAgent(plan, {
    stderr,
    line(line) {
      const message = parseObject(line);
      // Half a message, from a program that was ended in the middle of it, is nothing that it says.
      if (!message) return line.trimStart().startsWith('{') ? undefined : stderr(`${line}\n`);
      const { id, method, params } = message;
      if (method === undefined) return waiting.get(id)?.(message);
      if (hear?.(message, line) || id === undefined) return;
      writeLine(child, { id, ...codexServerAnswer(textOf(method), fieldsOf(params) ?? {}, allowed?.() ?? false) });
    },
  });
  const gone = child.ended.then((): Fields => ({ error: { message: 'Codex disconnected during chat setup.' } }));

  async function request(method: string, params: object): Promise<Fields> {
    const step: CodexStep = { method, at: performance.now() };
    const id = (lastId += 1);
    steps.push(step);
    const answered = new Promise<Fields>((settle) => waiting.set(id, settle));
    writeLine(child, { id, method, params });
    const { error, result } = await Promise.race([answered, gone]);
    waiting.delete(id);
    step.ms = performance.now() - step.at;
    if (error) throw new Error(textOf(fieldsOf(error)?.message) || 'Codex refused the chat request.');
    return fieldsOf(result) ?? {};
  }

  async function greet(): Promise<void> {
    const clientInfo = { name: 'vantora', title: 'Vantora', version: '1' };
    await request('initialize', { clientInfo, capabilities: { experimentalApi: true } });
    writeLine(child, { method: 'initialized' });
    const apiKey = plan.env.CODEX_API_KEY;
    if (apiKey) await request('account/login/start', { type: 'apiKey', apiKey });
  }

  return { child, steps, request, greet };
}

const askLimitMs = 10_000;

/** One question to a server that is started for it. Nothing: it did not answer. */
export async function askCodex(program: string, env: NodeJS.ProcessEnv, method: string, params: object) {
  const { CODEX_API_KEY: _key, ...signedIn } = env; // handing it over would sign the person out of their own account
  const plan = { program, args: ['app-server'], cwd: homedir(), env: signedIn, release: async () => {} };
  const { child, greet, request } = openCodexSession(plan, { stderr: () => {} });
  const limit = setTimeout(() => void child.end(0), askLimitMs);
  try {
    await greet();
    return await request(method, params);
  } catch {
    return undefined;
  } finally {
    clearTimeout(limit);
    await child.end(0);
  }
}
