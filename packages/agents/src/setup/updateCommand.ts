import { join } from 'node:path';

import { type EngineId, type EngineFacts, engineFacts } from '../engineFacts.data.ts';
import type { SetupCommand } from './setupCommand.ts';

/** How a program came onto the computer, which its real path tells. */
export type InstallSource =
  | { by: 'brew'; brew: string; name: string; isCask: boolean }
  | { by: 'winget'; id: string }
  | { by: 'npm'; prefix: string; name: string }
  | { by: 'itself' };

export function installSource(engine: EngineId, realPath: string): InstallSource {
  const { install, update }: EngineFacts = engineFacts[engine];
  const path = realPath.replaceAll('\\', '/');
  const [, root, kind, name] = /^(.*)\/(Caskroom|Cellar)\/([^/]+)\//.exec(path) ?? [];
  // Node's own folder there holds what npm has installed.
  if (root && name && !path.includes('/node_modules/')) {
    return { by: 'brew', brew: join(root, 'bin', 'brew'), name, isCask: kind === 'Caskroom' };
  }
  if (update?.winget && path.includes(`/WinGet/Packages/${update.winget}`)) return { by: 'winget', id: update.winget };
  const npm = update?.npm ?? install?.npm;
  const [, prefix] =
    new RegExp(`^(.*?)(?:/lib)?/node_modules/${npm}/`).exec(path) ?? /^(.*\/npm)\/[^/]+\.cmd$/.exec(path) ?? [];
  return npm && prefix ? { by: 'npm', prefix, name: npm } : { by: 'itself' };
}

/**
 * Updates an agent the way it was installed: another way would leave two copies of which the old one goes on being
 * found first. `target`: a version, or the channel that the person follows. Nothing: no way is known.
 */
export function updateCommand(
  engine: EngineId,
  program: string,
  realPath: string,
  target = 'latest',
): SetupCommand | undefined {
  const { update }: EngineFacts = engineFacts[engine];
  const source = installSource(engine, realPath);
  if (!update) return undefined;
  const byManager = update.knowsItsSource ? undefined : managerCommand(source, target, engine === 'openclaw');
  return (
    byManager ?? { program, args: engine === 'claude' && target !== 'latest' ? ['install', target] : [...update.own] }
  );
}

function managerCommand(source: InstallSource, target: string, runsScripts: boolean): SetupCommand | undefined {
  if (source.by === 'brew')
    return { program: source.brew, args: ['upgrade', ...(source.isCask ? ['--cask'] : []), source.name] };
  if (source.by === 'winget') {
    const silent = ['--accept-source-agreements', '--accept-package-agreements', '--disable-interactivity'];
    return { program: 'winget', args: ['upgrade', '--id', source.id, '--exact', ...silent] };
  }
  if (source.by !== 'npm') return undefined;
  const scripts = runsScripts ? [`--allow-scripts=${source.name}`] : [];
  return { program: 'npm', args: ['install', '-g', '--prefix', source.prefix, ...scripts, `${source.name}@${target}`] };
}

/** As a person would type it. */
export function typedLine({ args, program }: SetupCommand): string {
  const typed = (word: string) =>
    /^[\w@%+=:,./-]+$/.test(word) ? word : `'${word.replaceAll("'", String.raw`'\''`)}'`;
  return [program, ...args].map(typed).join(' ');
}
