import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** Whether the person has the chat apps of the agents' makers, and so most likely an account with them. */
export async function agentAppsPresent({
  platform = process.platform as string,
  home = homedir(),
  localAppData = process.env.LOCALAPPDATA ?? join(home, 'AppData', 'Local'),
  applications = '/Applications',
} = {}) {
  const onMac = (name: string) =>
    platform === 'darwin' &&
    [applications, join(home, 'Applications')].some((folder) => existsSync(join(folder, name)));
  const packages = platform === 'win32' ? await readdir(join(localAppData, 'Packages')).catch(() => []) : undefined;
  const isPackage = (start: string) => packages?.some((name) => name.startsWith(start)) ?? false;
  const hasOwnFolder = packages !== undefined && existsSync(join(localAppData, 'AnthropicClaude'));
  return {
    has_claude_app: onMac('Claude.app') || hasOwnFolder || isPackage('Claude_'),
    has_chatgpt_app: onMac('ChatGPT.app') || isPackage('OpenAI.ChatGPT'),
  };
}
