import type { UsageWindow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { homedir } from 'node:os';

import { factsOf, programOf } from '../engines.ts';
import { parseObject, textOf } from '../parsers/parser.ts';

const { home, keys = [] } = factsOf('claude')!;
/** The variables that say whose account it is, and who pays. */
const accountNames = [home, ...keys].filter((name) => name !== undefined);

const longestMs = 20_000;
const againAfter = { failure: 60_000, success: 5 * 60_000 };

/** Claude Code's own report of what the person has used; empty where there is none. It costs them nothing. */
async function askForReport(env: NodeJS.ProcessEnv): Promise<string> {
  const args = ['-p', '/usage', '--output-format', 'json', '--strict-mcp-config'];
  const { stdout } = await runFile(programOf('claude', env), args, {
    env,
    cwd: homedir(),
    input: '',
    timeoutMs: longestMs,
  });
  return textOf(parseObject(stdout)?.result);
}

function windowsOf(report: string): UsageWindow[] {
  return Object.entries({ '5-hour': 'session', Weekly: 'week' }).flatMap(([label, name]) => {
    const used = new RegExp(String.raw`Current ${name}[^%]*?(\d+(?:\.\d+)?)% used`, 'i').exec(report)?.[1];
    return used === undefined ? [] : [{ label, usedPercent: Number(used) }];
  });
}

/** Where the person stands with Claude before any run has told. What was read of one account never counts for another. */
export function createUsageProbe(ask = askForReport, now: () => Epoch = Date.now) {
  let known: { account: string; windows: UsageWindow[]; nextAt: Epoch; asking?: Promise<void> } | undefined;

  return async function read(env: NodeJS.ProcessEnv, { wait = false } = {}): Promise<UsageWindow[]> {
    const account = accountNames.map((name) => env[name]).join('\0');
    if (known?.account !== account) known = { account, windows: [], nextAt: 0 };
    const own = known;
    if (own.nextAt <= now()) {
      own.nextAt = Infinity;
      own.asking = ask(env)
        .then(windowsOf, () => [])
        .then((windows) => {
          if (windows.length) own.windows = windows;
          own.nextAt = now() + (windows.length ? againAfter.success : againAfter.failure);
        });
    }
    if (wait) await own.asking;
    return own.windows;
  };
}
