import { randomBytes } from 'node:crypto';
import { fileURLToPath } from 'node:url';
import manifest from '../../package.json' with { type: 'json' };
import type { Host } from './host.ts';

export const APP_VERSION: string = manifest.version;

let ownBrowser: string | undefined;

/** From now on the tool records in this copy of the browser. */
export function recordWith(program: string): void {
  ownBrowser = program;
}

/** Lets the programs that this launch starts ask it for a tool, and nothing else. */
export const runtimesKey = randomBytes(24).toString('base64url');

export type CliHost = Pick<Host, 'paths'> & { server: Pick<Host['server'], 'port'> };

/** What `vantora` shares with the app that started it: caches, shipped files, and the way to ask for tools. */
export function cliEnvironment({ paths, server }: CliHost): Record<string, string> {
  return {
    VANTORA_DESKTOP_DATA: paths.data,
    VANTORA_RESOURCES: paths.resources,
    VANTORA_APP_URL: `http://127.0.0.1:${server.port}/?key=${runtimesKey}`,
    ...(ownBrowser && { VANTORA_RECORDING_BROWSER: ownBrowser }),
  };
}

/** The command that runs `vantora` with these arguments; `env` is all that it needs. */
export function vantoraCli(host: CliHost, args: readonly string[]) {
  const env = { ...process.env, ...cliEnvironment(host), NO_COLOR: '1' };
  const given = host.paths.packaged ? undefined : process.env.VANTORA_CLI_BIN;
  return given
    ? { program: given, args: [...args], env }
    : { program: process.execPath, args: [fileURLToPath(new URL('vantora.mjs', import.meta.url)), ...args], env };
}
