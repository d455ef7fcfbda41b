import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { copyFile, readFile } from 'node:fs/promises';

/** The name under which chat apps list this app. */
export const serverName = 'vantora';

/** How a chat app starts its way to this app. It holds no secret, so it stays right when key and port change. */
export interface Launcher {
  command: string;
  args: string[];
}

export type WrittenHost = 'claude-desktop' | 'codex';

/** The settings with this app's entry in them. Everything else stays as it is. */
const edits: Record<WrittenHost, (text: string, launcher: Launcher) => string> = {
  'claude-desktop': withJsonEntry,
  codex: withTomlTable,
};

export class UnreadableSettings extends Refusal {}

/** Answers where the settings lie as they were, when there were any. */
export async function connectChatApp(
  host: WrittenHost,
  file: string,
  launcher: Launcher,
): Promise<{ wrote: boolean; backupPath?: string }> {
  const before = await unlessMissing(readFile(file, 'utf8'));
  const after = edits[host](before ?? '', launcher);
  if (after === before) return { wrote: false };
  const backupPath = `${file}.before-vantora`;
  if (before !== undefined) await copyFile(file, backupPath);
  await writeWhole(file, after, { mode: 0o600 });
  return { wrote: true, ...(before !== undefined && { backupPath }) };
}

export async function isConnected(host: WrittenHost, file: string, launcher: Launcher): Promise<boolean> {
  const text = await unlessMissing(readFile(file, 'utf8')).catch(() => undefined);
  try {
    return text !== undefined && edits[host](text, launcher) === text;
  } catch {
    return false;
  }
}

export function withJsonEntry(text: string, launcher: Launcher): string {
  let config: { mcpServers?: Record<string, unknown> };
  try {
    config = text.trim() ? (JSON.parse(text) as typeof config) : {};
    if (typeof config !== 'object' || config === null || Array.isArray(config)) throw new Error('no object');
  } catch (cause) {
    throw new UnreadableSettings('The settings of this app cannot be read, so nothing was changed. Mend them first.', {
      cause,
    });
  }
  const entry = { command: launcher.command, args: launcher.args };
  if (JSON.stringify(config.mcpServers?.[serverName]) === JSON.stringify(entry)) return text;
  const servers = { ...config.mcpServers, [serverName]: entry };
  return `${JSON.stringify({ ...config, mcpServers: servers }, null, 2)}\n`;
}

const header = /^[ \t]*\[+[ \t]*([^\]]+?)[ \t]*\]+/;

/** Takes out the app's own table and those below it, comments of others stay, and puts the new one at the end. */
export function withTomlTable(text: string, { command, args }: Launcher): string {
  const table = [
    `[mcp_servers.${serverName}]`,
    `command = ${JSON.stringify(command)}`,
    `args = ${JSON.stringify(args)}`,
  ].join('\n');
  const newline = text.includes('\r\n') ? '\r\n' : '\n';
  const lines = text.split(newline);
  const isOwn = (line: string) => {
    const name = header.exec(line)?.[1]?.replaceAll(/["'\s]/g, '');
    return name === undefined ? undefined : `${name}.`.startsWith(`mcp_servers.${serverName}.`);
  };
  const first = lines.findIndex((line) => isOwn(line));
  if (first < 0) {
    const gap =
      text === '' || text.endsWith(newline + newline) ? '' : text.endsWith(newline) ? newline : newline + newline;
    return `${text}${gap}${table.replaceAll('\n', newline)}${newline}`;
  }
  let own = true;
  const kept: string[] = [];
  const replaced: string[] = [];
  for (const line of lines.slice(first)) {
    const was = own;
    own = isOwn(line) ?? own;
    // What stands right above another table is about that one.
    if (was && !own) while (/^\s*(?:#.*)?$/.test(replaced.at(-1) ?? 'x')) kept.unshift(replaced.pop()!);
    (own ? replaced : kept).push(line);
  }
  if (replaced.join('\n').trim() === table) return text;
  const rest = kept.length ? [...(kept[0]?.trim() === '' ? [] : ['']), ...kept] : [''];
  return [...lines.slice(0, first), ...table.split('\n'), ...rest].join(newline);
}
