/*
 * Finds out what an engine's installed program can do, and remembers it under a stamp made of
 * engine, real path and modification time, so a replaced program is asked anew. Codex and OpenCode
 * are probed when `of` first needs them; other engines have an empty answer until `noteRefused`
 * records what they turned down. Both share one map of promises, so callers that arrive while a
 * probe is running wait for the same one.
 */
import { findProgram } from '@vantora/system/process/findProgram.ts';
import { realpath, stat } from 'node:fs/promises';

import { askProgram, versionIn } from '../checks/askProgram.ts';
import type { ProgramFeatures } from '../commandLines/runOptions.ts';
import { isEngine, programOf } from '../engines.ts';
import { LaunchRefusal } from './launch.ts';

/** `stamp` changes with the program's file. */
export type KnownProgram = ProgramFeatures & { stamp?: string };

/** Versions of Codex that ask questions outside their planning mode only when told to. */
export function inAskRange(version: string): boolean {
  // "0.160.2" gives major "0" and minor 160, which is in range; 0.180.0 is just outside. Text
  // without a three-part number leaves both undefined and answers false.
  const [, major, minor] = /(\d+)\.(\d+)\.\d+/.exec(version) ?? [];
  return major === '0' && Number(minor) >= 159 && Number(minor) < 180;
}

/** `onCutOff`: it was ended before it had answered, so what it seems to lack it may have. */
async function probe(
  engine: string,
  program: string,
  env: NodeJS.ProcessEnv,
  onCutOff: () => void,
): Promise<ProgramFeatures> {
  if (engine !== 'codex' && engine !== 'opencode') return {};
  async function ask(option: string) {
    const { code, stdout, text } = await askProgram(program, [option], env);
    // The text is still used for this call, but the entry is forgotten, so the next call asks
    // again.
    if (code === null && !stdout) onCutOff();
    return text;
  }
  if (engine === 'codex') {
    const [help, version] = await Promise.all([ask('--help'), ask('--version')]);
    return { appServer: help.includes('app-server'), askTool: inAskRange(version) };
  }
  const version = versionIn(await ask('--version'));
  // Throwing rejects the remembered promise, which `of` then forgets, so a later request probes
  // again.
  if (!version) {
    const message = 'OpenCode did not say which version it is, so nothing ran. Update it, then send the request again.';
    throw new LaunchRefusal(message, { kind: 'opencode-version-unknown', update: 'opencode upgrade' });
  }
  if (version.startsWith('0.')) {
    throw new LaunchRefusal(`Vantora cannot work with OpenCode ${version}. Install its current version.`, {
      kind: 'opencode-unsupported',
    });
  }
  return { olderForm: version.startsWith('1.') };
}

/** Nothing: it does not answer as Claude Code would. */
async function probeClaudeFlags(program: string, env: NodeJS.ProcessEnv): Promise<ProgramFeatures | undefined> {
  // The second call hands the option a made-up value. Only the words "unknown option" count as a
  // lack; another complaint means that the program knows the option.
  const [{ text: help }, { text: tried }] = await Promise.all([
    askProgram(program, ['-p', '--help'], env),
    askProgram(program, ['-p', '--thinking-display', 'probe'], env),
  ]);
  if (!help.includes('--output-format') || !tried.trim()) return undefined;
  return {
    withoutPartial: !help.includes('--include-partial-messages'),
    withoutThinking: tried.includes("unknown option '--thinking-display'"),
  };
}

/** Asks each program once for as long as its file stays the same; most are asked only after they refused an option. */
export function createProgramFeatures() {
  const known = new Map<string, Promise<ProgramFeatures>>();

  async function find(engine: string, env: NodeJS.ProcessEnv) {
    const program = isEngine(engine) ? findProgram(programOf(engine, env), env) : undefined;
    // Links are followed, so pointing a link at another file changes the stamp too. A path that
    // cannot be resolved counts as no program.
    const file = program && (await realpath(program).catch(() => undefined));
    return program && file ? { program, stamp: `${engine} ${file} ${(await stat(file)).mtimeMs}` } : undefined;
  }

  return {
    async of(engine: string, env: NodeJS.ProcessEnv): Promise<KnownProgram> {
      const found = await find(engine, env);
      if (!found) return {};
      const { program, stamp } = found;
      const forget = () => known.delete(stamp);
      const asking = known.get(stamp) ?? probe(engine, program, env, forget);
      known.set(stamp, asking);
      // A failed probe must not stay remembered. The caller still gets the failure from the await
      // below.
      asking.catch(forget);
      return { ...(await asking), stamp };
    },
    async noteRefused(engine: string, env: NodeJS.ProcessEnv, lacks: ProgramFeatures): Promise<void> {
      const found = await find(engine, env);
      if (!found) return;
      const more = engine === 'claude' ? await probeClaudeFlags(found.program, env) : undefined;
      // Later spreads win: what was just refused outweighs the fresh probe, and that outweighs
      // what was known. The stamp is the one `of` looks up, so its next answer includes this.
      known.set(found.stamp, Promise.resolve({ ...(await known.get(found.stamp)), ...more, ...lacks }));
    },
  };
}
