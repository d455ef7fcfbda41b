import { askProgram, versionIn } from '../checks/askProgram.ts';
import { type EngineFacts, type EngineId, engineFacts } from '../engineFacts.data.ts';
import { fieldsOf, listOf, parseObject, textOf } from '../parsers/parser.ts';
import { installSource } from './updateCommand.ts';

export interface Installed {
  engine: EngineId;
  env: NodeJS.ProcessEnv;
  program: string;
  realPath: string;
  /** The channel of releases that the person follows. */
  channel: string;
}

const rememberedMs = 60 * 60_000;

/** Asked of whatever installed it, so that a company's own mirror answers. */
async function lookUp({ channel, engine, env, program, realPath }: Installed): Promise<string | undefined> {
  const ask = async (tool: string, ...args: string[]) => {
    const { code, stdout } = await askProgram(tool, args, env);
    return code === 0 ? stdout : '';
  };
  const source = installSource(engine, realPath);
  if (engine === 'grok')
    return textOf(parseObject(await ask(program, 'update', '--check', '--json'))?.latestVersion) || undefined;
  // Some renew themselves alone, and nobody else counts their versions.
  const { install, update }: EngineFacts = engineFacts[engine];
  if (!install && !update?.npm) return undefined;
  if (source.by === 'npm') return versionIn(await ask('npm', 'view', `${source.name}@${channel}`, 'version'));
  if (source.by === 'winget')
    return versionIn(/^Version:.*/m.exec(await ask('winget', 'show', '--id', source.id, '--exact'))?.[0] ?? '');
  if (source.by !== 'brew') return undefined;
  const { casks, formulae } = parseObject(await ask(source.brew, 'info', '--json=v2', source.name)) ?? {};
  return versionIn(textOf(listOf(casks)[0]?.version ?? fieldsOf(listOf(formulae)[0]?.versions)?.stable));
}

/** The newest published version of an installed agent; nothing where that cannot be told. Nothing asks by itself. */
export function createLatestVersions() {
  const known = new Map<string, { at: number; version: Promise<string | undefined> }>();
  return async (installed: Installed): Promise<string | undefined> => {
    const key = `${installed.program} ${installed.channel}`;
    const before = known.get(key);
    const entry =
      before && Date.now() - before.at < rememberedMs ? before : { at: Date.now(), version: lookUp(installed) };
    known.set(key, entry);
    const version = await entry.version;
    if (!version) known.delete(key);
    return version;
  };
}
