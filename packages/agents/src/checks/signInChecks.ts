import { existsSync } from 'node:fs';
import { mkdir, readFile, readdir } from 'node:fs/promises';
import { join } from 'node:path';

import { type EngineId, codexLogins, copilotSignedInWords, signedOutWords } from '../engineFacts.data.ts';
import { factsOf } from '../engines.ts';
import { codexHome, codexSettings } from '../environment/agentHomes.ts';
import { parseObject, textOf } from '../parsers/parser.ts';
import { makePrivateFolder, removeFolder } from '../processes/spawnPlan.ts';
import { type ProgramAnswer, askProgram } from './askProgram.ts';

export interface SignInCheck {
  /** Null: it cannot be told. */
  signedIn: boolean | null;
  /** What pays, as the agent words it. */
  plan?: string;
  /** Codex: by what it is signed in. */
  login?: string;
  /** A key pays, and it comes from a variable. */
  billsApiKey?: true;
  byEnv?: true;
  homeMissing?: true;
}

interface Asked {
  program: string;
  env: NodeJS.ProcessEnv;
  timeoutMs: number;
}

/** Claude Code's word for being paid by the use. */
export const claudeApiPlan = 'Claude API';

/** Whether it works with a key from its environment: its maker's, or that of a provider that the person has chosen. */
export async function worksByKey(engine: string, env: NodeJS.ProcessEnv): Promise<boolean> {
  const { keys = [] } = factsOf(engine) ?? {};
  const providerKey = engine === 'codex' ? (await codexSettings(env)).providerKey : undefined;
  return [...keys, providerKey].some((name) => name && env[name]?.trim());
}

export async function checkSignIn(engine: EngineId, asked: Asked): Promise<SignInCheck> {
  const { env, program, timeoutMs } = asked;
  const { billing, statusCommand } = factsOf(engine)!;
  if (engine === 'codex' && env.CODEX_HOME && !existsSync(codexHome(env)))
    return { signedIn: false, homeMissing: true };
  if (billing && env[billing.key]?.trim()) {
    return {
      signedIn: true,
      byEnv: true,
      billsApiKey: true,
      ...(engine === 'claude' ? { plan: claudeApiPlan } : { login: 'app_key' }),
    };
  }
  if (await worksByKey(engine, env))
    return { signedIn: true, byEnv: true, ...(engine === 'codex' && { login: 'env' }) };
  if (engine === 'copilot') return { signedIn: await copilotSignedIn(asked) };
  if (engine === 'hermes') return { signedIn: await hermesSignedIn(asked) };
  if (!statusCommand) return { signedIn: null };
  const answer = await askProgram(program, statusCommand, env, { timeoutMs });
  const signedIn = readStatus(answer);
  // Providers of the person's own settings, models on this computer and free ones need no sign-in.
  if (engine === 'opencode' && signedIn === false) return { signedIn: await offersModels(asked) };
  if (signedIn && engine === 'codex') {
    const { login = 'other', plan } = codexLogins.find(({ words }) => words.test(answer.text)) ?? {};
    return { signedIn, login, ...(plan && { plan }) };
  }
  const plan = signedIn && planIn(answer);
  return { signedIn, ...(plan && { plan }) };
}

async function offersModels({ env, program, timeoutMs }: Asked): Promise<boolean | null> {
  const { code, stdout } = await askProgram(program, ['models'], env, { timeoutMs });
  return /^[\w.-]+\/\S+/m.test(stdout) || (code === 0 ? false : null);
}

/** Some say what they know and then do not end. */
function readStatus({ code, stalled, stdout, text }: ProgramAnswer): boolean | null {
  if (signedOutWords.test(text)) return false;
  return code === 0 || (stalled && (stdout.trim() !== '' || /\blogged in\b/i.test(text))) ? true : null;
}

function planIn({ stdout }: ProgramAnswer): string | undefined {
  const { authMethod, subscriptionType } = parseObject(stdout) ?? {};
  const kind = textOf(subscriptionType);
  if (kind) return `Claude ${kind[0]!.toUpperCase()}${kind.slice(1)}`;
  return /key|console/i.test(textOf(authMethod)) ? claudeApiPlan : undefined;
}

async function inOwnFolder<Result>(engine: string, work: (folder: string) => Promise<Result>): Promise<Result> {
  const folder = await makePrivateFolder(`${engine}-check`);
  return work(folder).finally(() => removeFolder(folder));
}

/** Copilot tells only its log what it knows. Asked for a model that there is not, it gets no further than that. */
export function askCopilot(
  { env, program, timeoutMs }: Asked,
  model: string,
): Promise<{ text: string; logs: string[] }> {
  return inOwnFolder('copilot', async (cwd) => {
    const folder = join(cwd, 'logs');
    await mkdir(folder);
    const args = ['-p', 'ok', '--model', model, '--no-auto-update', '--log-level', 'debug', '--log-dir', folder];
    const { text } = await askProgram(program, args, env, { cwd, timeoutMs });
    const names = await readdir(folder);
    return { text, logs: await Promise.all(names.map((name) => readFile(join(folder, name), 'utf8').catch(() => ''))) };
  });
}

async function copilotSignedIn(asked: Asked): Promise<boolean | null> {
  const { logs, text } = await askCopilot(asked, 'vantora-sign-in-check');
  if (logs.some((log) => copilotSignedInWords.test(log))) return true;
  return signedOutWords.test(text) ? false : null;
}

function hermesSignedIn({ env, program, timeoutMs }: Asked): Promise<boolean | null> {
  const args = [
    'chat',
    '-q',
    'ok',
    '--format',
    'stream-json',
    '--max-turns',
    '1',
    '--source',
    'tool',
    '--ignore-rules',
  ];
  return inOwnFolder('hermes', async (cwd) => {
    const { stdout } = await askProgram(program, [...args, '--model', 'vantora-sign-in-check'], env, {
      cwd,
      timeoutMs,
    });
    const result = stdout
      .split('\n')
      .map(parseObject)
      .findLast((line) => line?.type === 'result');
    if (signedOutWords.test(textOf(result?.error))) return false;
    return result?.session_id ? true : null;
  });
}
