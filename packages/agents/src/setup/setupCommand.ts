import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { windowsPowerShell } from '@vantora/system/process/windowsTools.ts';

import { type EngineId, type InstallFacts, engineFacts } from '../engineFacts.data.ts';
import { factsOf, programOf } from '../engines.ts';

export interface SetupCommand {
  program: string;
  args: string[];
  /** On top of the agent's own variables. */
  env?: Record<string, string>;
}

/** The line that a person types to install it; nothing where its maker has no such line for this system. */
export function installLine(engine: string, platform: string = process.platform): string | undefined {
  const install: InstallFacts | undefined = factsOf(engine)?.install;
  if (!install) return undefined;
  if (platform === 'win32') return install.windows ?? npmLine(install);
  return `curl -fsSL ${install.script.url} | ${install.script.shell}`;
}

export const npmLine = ({ npm }: Pick<InstallFacts, 'npm'>): string => `npm install -g ${npm}`;

/**
 * What the app starts to install an agent. `given` is a program that takes the place of the maker's installer, for
 * companies that bring their own.
 */
export function installCommand(
  engine: string,
  { given, platform = process.platform }: { given?: string | undefined; platform?: string } = {},
): SetupCommand {
  if (given) return { program: given, args: [] };
  const install: InstallFacts | undefined = factsOf(engine)?.install;
  const line = installLine(engine, platform);
  if (!install || !line) throw new Refusal('Vantora cannot install this agent. Its manual says how.');
  if (platform !== 'win32') return { program: '/bin/bash', args: ['-c', unixScript(install)] };
  if (!install.windows) return { program: 'npm', args: ['install', '-g', install.npm] };
  return {
    program: windowsPowerShell(),
    args: ['-NoProfile', '-ExecutionPolicy', 'Bypass', '-Command', line],
  };
}

/**
 * The installer is downloaded whole before any of it runs: half a script can do harm, and so can the page that a
 * network shows in its place.
 */
function unixScript({ script }: InstallFacts): string {
  return `
f=$(mktemp) || exit 1
trap 'rm -f "$f"' EXIT
curl -q --proto =https --proto-redir =https -fsSL -o "$f" '${script.url}' || exit $?
case "$(head -c 64 "$f" | tr -d '[:space:]')" in
  '<'*)
    printf 'page title: %s\\n' "$(tr '\\n' ' ' < "$f" | sed -n 's:.*<title[^>]*>\\([^<]\\{0,80\\}\\).*:\\1:p')" >&2
    exit 65 ;;
esac
${script.shell} "$f" </dev/null`;
}

export function signInCommand(engine: EngineId, env: NodeJS.ProcessEnv): SetupCommand {
  const [, ...args] = engineFacts[engine].signInCommand.split(' ');
  return { program: programOf(engine, env), args };
}
