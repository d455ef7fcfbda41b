import { type EngineId, type EngineFacts, engineFacts } from '../engineFacts.data.ts';
import type { SetupCommand } from './setupCommand.ts';

/**
 * Updates an agent the way it was installed, which its real path tells: another way would leave two copies of which
 * the old one goes on being found first. Nothing: the program has no way that is known.
 */
export function updateCommand(engine: EngineId, program: string, realPath: string): SetupCommand | undefined {
  const { install, update }: EngineFacts = engineFacts[engine];
  const path = realPath.replaceAll('\\', '/');
  const brew = /^(.*)\/(Caskroom|Cellar)\/([^/]+)\//.exec(path);
  if (brew) {
    const [, prefix, kind, name] = brew;
    return { program: `${prefix}/bin/brew`, args: ['upgrade', ...(kind === 'Caskroom' ? ['--cask'] : []), name!] };
  }
  if (update?.winget && path.includes(`/WinGet/Packages/${update.winget}`)) {
    const silent = ['--accept-source-agreements', '--accept-package-agreements', '--disable-interactivity'];
    return { program: 'winget', args: ['upgrade', '--id', update.winget, '--exact', ...silent] };
  }
  const [, prefix] = (install && new RegExp(`^(.*?)(?:/lib)?/node_modules/${install.npm}/`).exec(path)) ?? [];
  if (install && prefix) {
    return { program: 'npm', args: ['install', '-g', '--prefix', prefix, `${install.npm}@latest`] };
  }
  return update && { program, args: [...update.own] };
}

/** As a person would type it. */
export function typedLine({ args, program }: SetupCommand): string {
  return [program, ...args].map((word) => (/^[\w@%+=:,./-]+$/.test(word) ? word : `'${word}'`)).join(' ');
}

/** Whether a version is older than another; words behind the numbers do not count. */
export function isOlder(version: string, than: string): boolean {
  const [one, other] = [version, than].map((text) => text.split(/[-+]/)[0]!.split('.').map(Number));
  const place = other!.findIndex((number, index) => (one![index] ?? 0) !== number);
  return place >= 0 && (one![place] ?? 0) < other![place]!;
}
