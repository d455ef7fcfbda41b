import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { fieldsOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';

import { readSettings, withServerEntry, withSetting } from './jsonSettings.ts';

/** How a chat app starts its way to this app. It holds no secret, so it stays right when key and port change. */
export interface Launcher {
  command: string;
  args: string[];
}

/** Under which name chat apps list this app, and did in earlier versions. */
type Names = Pick<typeof CHANNEL, 'mcpName' | 'legacyMcpName'>;

export type ChatApp = 'claude-desktop' | 'codex' | 'claude-code';

/** The settings with this app's entry in them. Everything else stays as it is. */
const edits = { 'claude-desktop': withJsonEntry, codex: withTomlTable };

/** Whether this app's entry is in the settings. */
const entryIn: Record<ChatApp, (text: string, launcher: Launcher) => boolean> = {
  'claude-desktop': hasJsonEntry,
  'claude-code': hasJsonEntry,
  codex: (text, launcher) => withTomlTable(text, launcher) === text,
};

const textIn = (file: string) => unlessMissing(readFile(file, 'utf8'));

/** Answers where the settings lie as they were, when there were any. */
async function replaceSettings(
  file: string,
  before: string | undefined,
  after: string,
  backupPath = `${file}.before-vantora`,
) {
  if (before !== undefined) await writeWhole(backupPath, before, { mode: 0o600 });
  await writeWhole(file, after, { mode: 0o600 });
  return before === undefined ? {} : { backupPath };
}

export async function connectChatApp(
  app: keyof typeof edits,
  file: string,
  launcher: Launcher,
): Promise<{ wrote: boolean; backupPath?: string; parseError?: true }> {
  const before = await textIn(file);
  if (app === 'codex' && keepsServersInline(before)) {
    throw new Refusal(
      `Codex keeps its servers in one line of ${basename(file)}, and would no longer start with another beside it. Add ${CHANNEL.name} to that line yourself.`,
    );
  }
  if (app === 'claude-desktop' && readSettings(before ?? '') === undefined) {
    // It begins anew, as the chat app does with such a file. No later backup takes the place of this one.
    const aside = `${file}.unreadable-${new Date().toISOString().replaceAll(/[:.]/g, '-')}`;
    return { wrote: true, parseError: true, ...(await replaceSettings(file, before, edits[app]('', launcher), aside)) };
  }
  const after = edits[app](before ?? '', launcher);
  return after === before ? { wrote: false } : { wrote: true, ...(await replaceSettings(file, before, after)) };
}

const addressesIn = (text: string): string[] => text.match(/http:\/\/127\.0\.0\.1(?::\d+)?\/mcp\?[^\s"'\\]*/g) ?? [];

/** The key in an address of this app's endpoint; nothing for any other. */
function keyIn(address: unknown): string | undefined {
  if (!URL.canParse(textOf(address))) return undefined;
  const { protocol, hostname, pathname, searchParams } = new URL(textOf(address));
  return (
    (protocol === 'http:' && hostname === '127.0.0.1' && pathname === '/mcp' && searchParams.get('token')) || undefined
  );
}

/** By the app's own entry, or by the address that the person has put there. */
export async function isConnected(app: ChatApp, file: string, launcher: Launcher, address: string): Promise<boolean> {
  const text = (await textIn(file).catch(() => undefined)) ?? '';
  if (addressesIn(text).includes(address)) return true;
  return entryIn[app](text, launcher);
}

function hasJsonEntry(text: string, launcher: Launcher): boolean {
  const settings = readSettings(text);
  // Claude Code also keeps servers for each folder.
  return [settings, ...Object.values(fieldsOf(settings?.projects) ?? {})].some(
    (scope) => fieldsOf(fieldsOf(fieldsOf(scope)?.mcpServers)?.[CHANNEL.mcpName])?.command === launcher.command,
  );
}

/** After the key was replaced: settings that hold an address with the old one get the new one. Answers those files. */
export async function reconnectSettings(
  oldKey: string,
  address: string,
  files: readonly string[],
  log: (line: string) => void,
) {
  const rewritten: string[] = [];
  for (const file of files) {
    try {
      const before = (await textIn(file)) ?? '';
      const stale = addressesIn(before).filter((one) => keyIn(one) === oldKey);
      if (!stale.length) continue;
      await replaceSettings(
        file,
        before,
        stale.reduce((text, one) => text.replaceAll(one, address), before),
      );
      rewritten.push(file);
    } catch (failure) {
      log(`[mcp] could not reconnect ${basename(file)} (${codeOf(failure) ?? 'unwritable'})`);
    }
  }
  return rewritten;
}

export function withJsonEntry(text: string, launcher: Launcher, { mcpName, legacyMcpName }: Names = CHANNEL): string {
  const servers = fieldsOf(readSettings(text)?.mcpServers);
  const { url, command, args } = fieldsOf(servers?.[legacyMcpName ?? '']) ?? {};
  const words = command === 'npx' && Array.isArray(args) ? args.map(textOf) : [];
  const isLegacy = keyIn(url) ?? (words.some((word) => /^mcp-remote(?:@|$)/.test(word)) && words.some(keyIn));
  const rest = isLegacy && legacyMcpName ? withSetting(text, ['mcpServers', legacyMcpName], undefined) : text;
  return withServerEntry(rest, mcpName, { ...launcher });
}

const header = /^[ \t]*\[+[ \t]*([^\]]+?)[ \t]*\]+/;

/** A table of its own beside "mcp_servers = { … }" makes the whole file unreadable. */
const keepsServersInline = (text = '') => /^[ \t]*mcp_servers[ \t]*=/m.test(text.split(/^[ \t]*\[/m, 1)[0]!);

/** A server's table with those below it, and the lines around it. What stands right above another table is that one's. */
function splitAtServer(lines: readonly string[], name: string) {
  const isOwn = (line: string) => {
    const table = header.exec(line)?.[1]?.replaceAll(/["'\s]/g, '');
    return table === undefined ? undefined : `${table}.`.startsWith(`mcp_servers.${name}.`);
  };
  const first = lines.findIndex((line) => isOwn(line));
  const [own, after]: [string[], string[]] = [[], []];
  let isInside = true;
  for (const line of first < 0 ? [] : lines.slice(first)) {
    const was: boolean = isInside;
    isInside = isOwn(line) ?? isInside;
    const place = after.length;
    if (was && !isInside) while (/^\s*(?:#.*)?$/.test(own.at(-1) ?? 'x')) after.splice(place, 0, own.pop()!);
    (isInside ? own : after).push(line);
  }
  return { before: lines.slice(0, first < 0 ? undefined : first), own, after };
}

/** Tables below it go too: left behind, they would be a server without a command. */
function withoutLegacyTable(lines: string[], name: string): string[] {
  const { before, own, after } = splitAtServer(lines, name);
  const isLegacy = own.some((line) => keyIn(/^\s*url\s*=\s*(["'])(.*?)\1\s*(?:#.*)?$/.exec(line)?.[2]));
  return isLegacy ? [...before, ...after] : lines;
}

export function withTomlTable(
  text: string,
  { command, args }: Launcher,
  { mcpName, legacyMcpName }: Names = CHANNEL,
): string {
  const table = [`[mcp_servers.${mcpName}]`, `command = ${JSON.stringify(command)}`, `args = ${JSON.stringify(args)}`];
  const newline = text.includes('\r\n') ? '\r\n' : '\n';
  const lines = legacyMcpName ? withoutLegacyTable(text.split(newline), legacyMcpName) : text.split(newline);
  const { before, own, after } = splitAtServer(lines, mcpName);
  if (!own.length) {
    const rest = lines.join(newline);
    const gap =
      rest === '' || rest.endsWith(newline + newline) ? '' : rest.endsWith(newline) ? newline : newline + newline;
    return `${rest}${gap}${table.join(newline)}${newline}`;
  }
  if (own.join('\n').trim() === table.join('\n')) return lines.join(newline);
  return [...before, ...table, ...(after[0]?.trim() === '' ? [] : ['']), ...after].join(newline);
}
