/*
 * Connects chat apps on this computer with the app's endpoint. Two of them get their settings file
 * written, and for the others the person copies a line. Pages see that line with the key masked;
 * the full text goes to the clipboard after a yes in a dialog. At launch, settings that still hold
 * a replaced key are rewritten with the current address.
 */
import { agentAppsPresent } from '@vantora/agents/checks/agentApps.ts';
import {
  type ChatApp,
  connectChatApp,
  isConnected,
  type Launcher,
  reconnectSettings,
} from '@vantora/tools/connect/connectChatApp.ts';
import type { mcpBridge } from '@vantora/studio-contracts/bridge/areas/mcp.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { EndpointKey } from '@vantora/tools/outside/endpointKey.ts';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import type { Host } from '../../host.ts';
import { launcherPath } from '../launcher.ts';
import type { OutsideState } from './outsideRoute.ts';
import type { OutsideTools } from './outsideTools.ts';

/**
 * Shown in place of the key. Its length is fixed, so it tells nothing of the key's own.
 */
const mask = '••••••';

/**
 * Finds each app's settings file, letting that app's own variable go before the usual place under
 * the home folder.
 */
function settingsFiles(env: NodeJS.ProcessEnv, home = env.HOME ?? homedir()): Record<ChatApp, string> {
  const folders: Partial<Record<NodeJS.Platform, string>> = {
    darwin: join(home, 'Library', 'Application Support'),
    win32: env.APPDATA ?? join(home, 'AppData', 'Roaming'),
  };
  // Platforms outside the table fall through to the XDG folder or .config. On Linux with the home
  // /h and no XDG variable, Claude's file lies in /h/.config/Claude.
  const settings = folders[process.platform] ?? env.XDG_CONFIG_HOME ?? join(home, '.config');
  return {
    'claude-desktop': join(settings, 'Claude', 'claude_desktop_config.json'),
    codex: join(env.CODEX_HOME ?? join(home, '.codex'), 'config.toml'),
    'claude-code': join(env.CLAUDE_CONFIG_DIR ?? home, '.claude.json'),
  };
}

/** By how the programs call themselves. */
function lastSeen(clients: OutsideState['seen']): Record<string, Epoch> {
  const times: Record<string, Epoch> = {};
  for (const [name, at] of clients) {
    // The order matters: "claude-code" also matches the plain /claude/ test, so the narrower test
    // has to come first. Names that match none are counted together as 'any'.
    const app = /codex/i.test(name)
      ? 'codex'
      : /claude.?code/i.test(name)
        ? 'claude-code'
        : /claude/i.test(name)
          ? 'claude-desktop'
          : 'any';
    // Several names can fall to one app, and the latest time wins: "Claude" at 100 and "claude-ai"
    // at 250 give 'claude-desktop' 250.
    times[app] = Math.max(times[app] ?? 0, at);
  }
  return times;
}

export interface ConnectParts {
  host: Pick<Host, 'log' | 'paths' | 'server' | 'shell'>;
  key: Pick<EndpointKey, 'current' | 'replaced'>;
  state: OutsideState;
  tools: OutsideTools['tools'];
}

/** Connecting the person's chat apps with this one. The key reaches no page. */
export function createConnections(
  { host: { log, paths, server, shell }, key, state, tools }: ConnectParts,
  env = process.env,
) {
  const files = settingsFiles(env);
  const command = launcherPath(paths);
  const launcher: Launcher = { command, args: ['mcp'] };
  // Built anew at each call, so it carries the base URL and key that hold at that moment.
  const address = async () => `${server.baseUrl}mcp?token=${await key.current()}`;
  const named = { server: CHANNEL.mcpName, app: CHANNEL.name };
  /** A copy that is tried out as a new person's must not take the place of the real one in their other apps. */
  const isTrial = env.VANTORA_REAL_FOLDERS !== undefined;

  /** What the person puts into an app by themselves. */
  async function lineFor(app: string): Promise<string | undefined> {
    // This line starts the launcher and holds no key. A command with a space in it is quoted, or
    // the shell would split the path.
    if (app === 'claude-code')
      return `claude mcp add ${named.server} -- ${command.includes(' ') ? `"${command}"` : command} mcp`;
    // Undefined stands for an app without a line, and both callers turn it into a `Refusal`.
    return app === 'any' ? address() : undefined;
  }

  const handlers: Handlers<typeof mcpBridge> = {
    async 'mcp:status'() {
      // The checks of all files start here and are gathered further down, so they run side by
      // side.
      const states = Object.entries(files).map(async ([app, file]) => {
        const is = await isConnected(app as ChatApp, file, launcher, await address());
        return [app, is ? 'connected' : 'off'] as const;
      });
      return {
        url: `${server.baseUrl}mcp`,
        tokenMasked: mask,
        toolCount: (await tools()).length,
        app: named.app,
        files,
        lastUsedAt: state.lastUsedAt,
        seen: lastSeen(state.seen),
        states: Object.fromEntries(await Promise.all(states)),
      };
    },
    async 'mcp:connect'(_event, app) {
      // Only these two have their settings written from here. Others get a line to use themselves,
      // with `wrote` false.
      if (app !== 'claude-desktop' && app !== 'codex') {
        const line = await lineFor(app);
        if (line === undefined) throw new Refusal(`Unknown host: ${app}`);
        // The page gets the address with its key replaced: mcp?token=KEY turns into
        // mcp?token=••••••. The line for Claude Code has no key and passes unchanged.
        return { ...named, wrote: false, line: line.replaceAll(await key.current(), mask) };
      }
      // Stands below the branch for lines, so a trial copy can still show those and is refused
      // only the writing.
      if (isTrial) throw new Refusal('Not available while testing as a new user.');
      return { ...named, ...(await connectChatApp(app, files[app], launcher)) };
    },
    // Hands the unmasked line to the clipboard from this side; the page learns just whether it was
    // copied.
    async 'mcp:copyLine'({ sender }, app) {
      const line = await lineFor(app);
      if (line === undefined) throw new Refusal(`No line to copy for ${app}.`);
      // The sender has to be a window that is still among the open ones, since the question is
      // tied to it.
      const window = sender.kind === 'window' && shell.windows.all().find(({ id }) => id === sender.windowId);
      if (!window) throw new Refusal(`Copy it from Connect in ${named.app}.`);
      const { button } = await inDialog(() =>
        shell.dialogs.message({
          kind: 'question',
          message: app === 'any' ? 'Copy the way to your films?' : 'Copy the command for Claude Code?',
          detail:
            'An app that has this line can read and change your films while Vantora is open. Paste it only into one that you trust.',
          buttons: ['Cancel', 'Copy'],
          cancel: 0,
          window,
        }),
      );
      // The number is the place in `buttons`: 0 is Cancel, 1 is Copy.
      if (button === 1) await shell.desktop.clipboard.writeText(line);
      return button === 1;
    },
  };

  return {
    handlers,
    /** Makes the key of the endpoint where there is none yet; `vantora mcp` reads it from its file. */
    async atLaunch(): Promise<void> {
      track('desktop_chat_apps', agentAppsPresent());
      const old = await key.replaced();
      // Without an old key there is nothing to look for in the settings, and a trial copy leaves
      // them alone.
      if (old === undefined || isTrial) return;
      const rewritten = await reconnectSettings(old, await address(), Object.values(files), log);
      // Logs the names of the files alone, without their folders or either key.
      log(`[mcp] key rotated; reconnected: ${rewritten.map((file) => basename(file)).join(', ') || 'no client'}`);
    },
  };
}
