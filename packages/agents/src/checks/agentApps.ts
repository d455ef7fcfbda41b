/*
 * Looks for the known install folders of two chat apps and answers with a flag for each. One
 * folder that exists is enough, and nothing is started or read. Platform and base folders are
 * parameters, with defaults from the running system.
 */
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** Whether the person has the chat apps of the agents' makers, and so most likely an account with them. */
export function agentAppsPresent({
  platform = process.platform as string,
  home = homedir(),
  localAppData = process.env.LOCALAPPDATA ?? join(home, 'AppData', 'Local'),
  applications = '/Applications',
} = {}) {
  const onMac = (name: string) => [applications, join(home, 'Applications')].map((folder) => join(folder, name));
  const packages = (...names: string[]) => names.map((name) => join(localAppData, 'Packages', name));
  // A platform other than darwin and win32 gets an empty list, so both flags are false there.
  const has = (darwin: string[], win32: string[]) =>
    (platform === 'darwin' ? darwin : platform === 'win32' ? win32 : []).some((path) => existsSync(path));
  return {
    has_claude_app: has(onMac('Claude.app'), [
      join(localAppData, 'AnthropicClaude'),
      ...packages('Claude_pzs8sxrjxfjjc'),
    ]),
    has_chatgpt_app: has(
      onMac('ChatGPT.app'),
      packages('OpenAI.Codex_2p2nqsd0c76g0', 'OpenAI.ChatGPT-Desktop_2p2nqsd0c76g0'),
    ),
  };
}
