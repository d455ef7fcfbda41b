import {
  connectChatApp,
  isConnected,
  type Launcher,
  serverName,
  UnreadableSettings,
  type WrittenHost,
} from '@vantora/agent-runtime/tools/connectChatApp.ts';
import type { mcpBridge } from '@vantora/studio-contracts/bridge/areas/mcp.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Host } from '../../start/host.ts';
import type { EndpointKey } from './endpointKey.ts';
import type { OutsideState } from './outsideRoute.ts';

const appName = 'Vantora';

function settingsFiles(env: NodeJS.ProcessEnv, home = env.HOME ?? homedir()): Record<WrittenHost, string> {
  const folders: Partial<Record<NodeJS.Platform, string>> = {
    darwin: join(home, 'Library', 'Application Support'),
    win32: env.APPDATA ?? join(home, 'AppData', 'Roaming'),
  };
  const settings = folders[process.platform] ?? env.XDG_CONFIG_HOME ?? join(home, '.config');
  return {
    'claude-desktop': join(settings, 'Claude', 'claude_desktop_config.json'),
    codex: join(env.CODEX_HOME ?? join(home, '.codex'), 'config.toml'),
  };
}

const isWritten = (host: string): host is WrittenHost => host === 'claude-desktop' || host === 'codex';

export interface ConnectParts {
  host: Pick<Host, 'paths' | 'server' | 'shell'>;
  key: Pick<EndpointKey, 'current'>;
  state: OutsideState;
  toolCount: number;
}

/** Connecting the person's chat apps with this one. */
export function buildConnectHandlers(
  { host: { paths, server, shell }, key, state, toolCount }: ConnectParts,
  env = process.env,
): Handlers<typeof mcpBridge> {
  const files = settingsFiles(env);
  const command = join(paths.data, 'bin', process.platform === 'win32' ? 'vantora.cmd' : 'vantora');
  const launcher: Launcher = { command, args: ['mcp'] };
  const quoted = command.includes(' ') ? `"${command}"` : command;

  /** What the person puts into an app by themselves. */
  async function lineFor(host: string): Promise<string> {
    if (host === 'claude-code') return `claude mcp add ${serverName} -- ${quoted} mcp`;
    if (host === 'any') return `${server.baseUrl}mcp?token=${await key.current()}`;
    throw new Refusal(`Unknown host: ${host}`);
  }
  const masked = async (text: string) => text.replaceAll(await key.current(), '••••••');

  return {
    async 'mcp:status'() {
      const connected = await Promise.all(
        Object.entries(files).map(async ([host, file]) => {
          const is = await isConnected(host as WrittenHost, file, launcher);
          return [host, is ? 'connected' : 'off'] as const;
        }),
      );
      return {
        url: `${server.baseUrl}mcp`,
        tokenMasked: '••••••',
        toolCount,
        lastUsedAt: state.lastUsedAt,
        seen: [...state.seen.keys()],
        app: appName,
        states: Object.fromEntries(connected),
        files,
      };
    },
    async 'mcp:connect'(_event, host) {
      const named = { server: serverName, app: appName };
      if (!isWritten(host)) return { ...named, wrote: false, line: await masked(await lineFor(host)) };
      try {
        return { ...named, ...(await connectChatApp(host, files[host], launcher)) };
      } catch (failure) {
        if (!(failure instanceof UnreadableSettings)) throw failure;
        return { ...named, wrote: false, parseError: failure.message };
      }
    },
    async 'mcp:copyLine'(_event, host) {
      const line = await lineFor(host);
      const { button } = await inDialog(() =>
        shell.dialogs.message({
          kind: 'question',
          message: 'Copy the way to your films?',
          detail:
            'Whoever has this line can read and change your films while Vantora is open. Paste it only into an app that you trust.',
          buttons: ['Cancel', 'Copy'],
          cancel: 0,
        }),
      );
      if (button !== 1) return false;
      await shell.desktop.clipboard.writeText(line);
      return true;
    },
  };
}
