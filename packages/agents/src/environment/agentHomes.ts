import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

// Where agents keep their own settings, and what the app has to know of them.

type Env = NodeJS.ProcessEnv;

export const homeOf = (env: Env) => env.HOME || homedir();
export const claudeHome = (env: Env) => env.CLAUDE_CONFIG_DIR || join(homeOf(env), '.claude');
export const claudeConfigPath = (env: Env) => join(env.CLAUDE_CONFIG_DIR || homeOf(env), '.claude.json');
export const codexHome = (env: Env) => env.CODEX_HOME || join(homeOf(env), '.codex');

/** The few plain values of Codex's settings that matter here; whatever cannot be read counts as not set. */
export async function codexSettings(env: Env) {
  const text = await readFile(join(codexHome(env), 'config.toml'), 'utf8').catch(() => '');
  const [top = '', ...tables] = text.split(/^\s*(?=\[)/m);
  const valueIn = (table: string, name: string) =>
    new RegExp(String.raw`^\s*${name}\s*=\s*["']([^"'\n]*)["']`, 'm').exec(table)?.[1];
  const general = top.startsWith('[') ? '' : top;
  const provider = valueIn(general, 'model_provider');
  const own = [top, ...tables].find((table) => table.replaceAll('"', '').startsWith(`[model_providers.${provider}]`));
  return {
    effort: valueIn(general, 'model_reasoning_effort'),
    model: valueIn(general, 'model'),
    /** Another service than the maker's. */
    provider: provider === 'openai' ? undefined : provider,
    forcesChatgpt: valueIn(general, 'forced_login_method') === 'chatgpt',
    /** The variable with the key of the provider that the person has chosen. */
    providerKey: own && valueIn(own, 'env_key'),
  };
}

/** Codex keeps who pays: a plan of ChatGPT, or an account that is billed for what is used. */
export async function codexPaysBy(env: Env): Promise<'plan' | 'account'> {
  const text = await readFile(join(codexHome(env), 'auth.json'), 'utf8').catch(() => '');
  return /"auth_mode"\s*:\s*"api_?key"|"OPENAI_API_KEY"\s*:\s*"/i.test(text) ? 'account' : 'plan';
}

/** Under which name the keychain holds Claude Code's sign-in, and the folder that holds it where there is none. */
export function claudeCredentialItem(env: Env): { service: string; dir: string } {
  const { CLAUDE_CODE_CUSTOM_OAUTH_URL: custom, CLAUDE_CONFIG_DIR, CLAUDE_SECURESTORAGE_CONFIG_DIR } = env;
  const named = (CLAUDE_SECURESTORAGE_CONFIG_DIR ?? CLAUDE_CONFIG_DIR)?.normalize('NFC');
  const mark = named ? `-${contentHash(named).slice(0, 8)}` : '';
  return {
    service: `Claude Code${custom ? '-custom-oauth' : ''}-credentials${mark}`,
    dir: named || join(homeOf(env), '.claude'),
  };
}
