/*
 * Looks for two desktop apps by their usual install paths, so an app kept elsewhere counts as
 * absent. Platform and folders are parameters whose defaults are taken from the running machine at
 * each call.
 */
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** Which of the chat apps that can be connected this computer has. */
export function detectChatApps({
  platform = process.platform,
  home = homedir(),
  localAppData = process.env.LOCALAPPDATA,
  applications = '/Applications',
} = {}) {
  const local = localAppData ?? join(home, 'AppData', 'Local');
  const onMac = (name: string) =>
    [applications, join(home, 'Applications')].map((folder) => join(folder, `${name}.app`));
  const packages = (...names: string[]) => names.map((name) => join(local, 'Packages', name));
  // One existing path is enough. On platforms other than darwin and win32 the list is empty, so
  // the answer is false.
  const has = (darwin: string[], win32: string[]) =>
    (platform === 'darwin' ? darwin : platform === 'win32' ? win32 : []).some((path) => existsSync(path));
  return {
    has_claude_app: has(onMac('Claude'), [join(local, 'AnthropicClaude'), ...packages('Claude_pzs8sxrjxfjjc')]),
    has_chatgpt_app: has(
      onMac('ChatGPT'),
      packages('OpenAI.Codex_2p2nqsd0c76g0', 'OpenAI.ChatGPT-Desktop_2p2nqsd0c76g0'),
    ),
  };
}
