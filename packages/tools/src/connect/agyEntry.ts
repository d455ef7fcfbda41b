import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { toolServerName } from '@vantora/agents/commandLines/runOptions.ts';
import { fieldsOf } from '@vantora/agents/parsers/parser.ts';
import { readFile } from 'node:fs/promises';

import { readSettings, withServerEntry } from './jsonSettings.ts';

interface AgyEntry {
  /** Antigravity's own list of tool servers. */
  file: string;
  /** The app's note of what it has added there before. */
  marker: string;
  /** Starts `vantora`, which finds the run's address and token in the variables that it is given. */
  command: string;
  /** The app can use the computer. */
  withComputer: boolean;
}

const computerServerName = 'vna_computer';

/** Antigravity knows only servers that its settings name. An entry that the person has taken out stays out. */
export function addAgyEntry({ file, marker, command, withComputer }: AgyEntry): Promise<void> {
  return withFileLock(file, async () => {
    const [before = '', marked = ''] = await Promise.all(
      [file, marker].map((path) => unlessMissing(readFile(path, 'utf8'))),
    );
    const settings = readSettings(before);
    if (!settings) throw new Error("agy's MCP config is not a JSON object agy could read either; it is left as it is.");
    const servers = fieldsOf(settings.mcpServers) ?? {};
    if (marked && !servers[toolServerName]) return;
    const hadComputer = marked.includes('"computer"');
    let after = withServerEntry(before, toolServerName, { command, args: ['mcp', '--run'] });
    if (withComputer && (servers[computerServerName] || !hadComputer))
      after = withServerEntry(after, computerServerName, { command, args: ['mcp', '--run', '--computer'] });
    if (after !== before) await writeWhole(file, after, { mode: 0o600 });
    if (!marked || (withComputer && !hadComputer))
      await writeWhole(marker, JSON.stringify({ added: true, ...(withComputer && { computer: true }) }));
  });
}
