import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { type ParseError, parse } from 'jsonc-parser';
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { parseDocument } from 'yaml';

import {
  addressVariable,
  toolLimitMs,
  toolServerName,
  toolServers,
  tokenVariable,
} from '../commandLines/runOptions.ts';
import { homeOf } from '../environment/agentHomes.ts';
import { type Fields, fieldsOf } from '../parsers/parser.ts';
import type { Launch, Prepared } from './launch.ts';

// Agents that learn of tools only from their own settings.

/** Nothing: the text is no object, even with comments and trailing commas allowed. */
export function parseSettings(text: string): Fields | undefined {
  const problems: ParseError[] = [];
  const value: unknown = text.trim() ? parse(text, problems, { allowTrailingComma: true }) : {};
  return problems.length ? undefined : fieldsOf(value);
}

export async function qoderSettings(env: NodeJS.ProcessEnv): Promise<Fields | undefined> {
  const file = join(env.QODER_CONFIG_DIR || join(homeOf(env), '.qoder'), 'settings.json');
  const text = await unlessMissing(readFile(file, 'utf8'), '').catch(() => undefined);
  const settings = text === undefined ? undefined : parseSettings(text);
  if (text === undefined) console.warn('[qoder] settings unreadable');
  else if (!settings) console.warn("[qoder] settings are not valid JSON; the run keeps qodercli's own defaults");
  return settings;
}

/** Only tool servers that are named count, so the person's own are named too: in a file, as they may hold keys. */
export async function prepareQoder({ env, privateFolder }: Launch): Promise<Prepared> {
  const mcpServers = fieldsOf((await qoderSettings(env))?.mcpServers);
  if (!mcpServers) return {};
  const userMcp = join(await privateFolder('run'), 'mcp-config.json');
  await writeFile(userMcp, JSON.stringify({ mcpServers }), { mode: 0o600 });
  return { options: { userMcp } };
}

/** Always the same entry, so that it is written once: address and token come with each run. */
const hermesEntry = {
  url: `\${${addressVariable}}`,
  headers: { Authorization: `Bearer \${${tokenVariable}}` },
  timeout: toolLimitMs / 1000,
};

/** Answers whether the file had to be changed. The person's own comments and layout stay. */
export async function addHermesEntry(env: NodeJS.ProcessEnv): Promise<boolean> {
  const file = join(env.HERMES_HOME || join(homeOf(env), '.hermes'), 'config.yaml');
  const text = (await unlessMissing(readFile(file, 'utf8'))) ?? '';
  const document = parseDocument(text);
  const [problem] = document.errors;
  if (problem) throw new Refusal(`Hermes' config.yaml does not parse: ${problem.message}`);
  const servers = (document.toJS() as { mcp_servers?: unknown } | null)?.mcp_servers;
  if (servers !== undefined && !fieldsOf(servers)) {
    throw new Refusal("Hermes' config.yaml has an mcp_servers that is not a mapping.");
  }
  if (JSON.stringify(fieldsOf(servers)?.[toolServerName]) === JSON.stringify(hermesEntry)) return false;
  // Every value is read as text. As numbers, long ids would be rounded, and "+49" and "007" would lose their first
  // signs.
  const asWritten = parseDocument(text, { schema: 'failsafe' });
  const entry = asWritten.createNode({ ...hermesEntry, timeout: String(hermesEntry.timeout) });
  asWritten.setIn(['mcp_servers', toolServerName], entry);
  await writeWhole(file, asWritten.toString({ lineWidth: 0 }));
  return true;
}

/**
 * OpenClaw reads everything from one settings file. So it gets one of the run's own, which takes up the person's; those
 * may only lie in the same folder. An entry in the person's file would not do: outside a run its address is missing, and
 * OpenClaw then refuses the whole file.
 */
export async function prepareOpenclaw({ env, options, own }: Launch): Promise<Prepared> {
  const { pluginDirs: extraDirs = [], tools } = options;
  const state = env.OPENCLAW_STATE_DIR || join(env.OPENCLAW_HOME || homeOf(env), '.openclaw');
  const file = env.OPENCLAW_CONFIG_PATH || join(state, 'openclaw.json');
  const headers = { Authorization: `Bearer \${${tokenVariable}}` };
  const servers = toolServers(tools).map(({ limitMs, name, url }) => [
    name,
    { url, transport: 'streamable-http', headers, requestTimeoutMs: limitMs },
  ]);
  const settings = {
    ...(existsSync(file) && { $include: `./${basename(file)}` }),
    ...(servers.length > 0 && { mcp: { servers: Object.fromEntries(servers) as Fields } }),
    ...(extraDirs.length > 0 && { skills: { load: { extraDirs } } }),
  };
  const settingsFile = join(dirname(file), `vantora-run-${randomUUID().slice(0, 8)}.json`);
  await mkdir(dirname(file), { recursive: true });
  await writeFile(settingsFile, JSON.stringify(settings), { mode: 0o600 });
  own(() => rm(settingsFile, { force: true }));
  return { options: { settingsFile } };
}
