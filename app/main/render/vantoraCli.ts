import { randomBytes } from 'node:crypto';
import { fileURLToPath } from 'node:url';
import type { Host } from '../start/host.ts';

/** Lets the programs that this launch starts ask it for a tool, and nothing else. */
export const runtimesKey = randomBytes(24).toString('base64url');

type CliHost = Pick<Host, 'paths'> & { server: Pick<Host['server'], 'port'> };

/** What `vantora` shares with the app that started it: caches, shipped files, and the way to ask for tools. */
export function cliEnvironment({ paths, server }: CliHost): Record<string, string> {
  return {
    VANTORA_DESKTOP_DATA: paths.data,
    VANTORA_RESOURCES: paths.resources,
    VANTORA_APP_URL: `http://127.0.0.1:${server.port}/?key=${runtimesKey}`,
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
