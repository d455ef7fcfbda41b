import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { once } from 'node:events';
import { access, constants, realpath } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

import { askProgram, versionIn } from '../checks/askProgram.ts';
import type { EngineList } from '../checks/engineList.ts';
import { type EngineId, engineFacts } from '../engineFacts.data.ts';
import { factsOf, isEngine, programOf } from '../engines.ts';
import type { AgentEnvironment } from '../environment/agentEnvironment.ts';
import { claudeHome, homeOf } from '../environment/agentHomes.ts';
import { nativeClaude } from '../environment/claudeProgram.ts';
import { fieldsOf } from '../parsers/parser.ts';
import { type Installed, createLatestVersions } from './latestVersion.ts';
import { runCommand } from './runCommand.ts';
import type { SetupCommand } from './setupCommand.ts';
import { isOlder } from '@vantora/studio-contracts/updates/isOlder.ts';
import { typedLine, updateCommand } from './updateCommand.ts';
import { type UpdateAnswer, updateFailure, verifyUpdate } from './updateWords.ts';

interface UpdateParts {
  environment: Pick<AgentEnvironment, 'get'>;
  engines: Pick<EngineList, 'row' | 'recheck'>;
  /** Ends idle processes of the agent: they hold its files, and would go on as the old one. */
  beforeUpdate?: (engine: EngineId) => Promise<unknown>;
  /** The new program may have other models; until now the old one was asked. */
  onUpdated?: () => void;
  /** From now on the copy of Claude Code that its own installer keeps is the one that runs. */
  useNativeClaude?: () => Promise<void>;
}

type Notice = (words: string | undefined) => void;
type TooOld = Pick<RunFailure, 'message' | 'have' | 'need' | 'update' | 'updateFailed' | 'updateWhy'>;

const updateLimits = { totalMs: 10 * 60_000 };

/** Renews the agents' programs: when the person asks, and before a run that the installed one is too old for. */
export function createAgentUpdates({ beforeUpdate, engines, environment, onUpdated, useNativeClaude }: UpdateParts) {
  const running = new Map<string, Promise<UpdateAnswer>>();
  /** How many runs each program works for; it is not replaced under them. */
  const users = new Map<string, number>();
  const changes = new EventTarget();
  /** What would fail again in the same way: the version, and the folder whose mending would help. */
  const denied = new Map<EngineId, { version: string; folder?: string; answer: UpdateAnswer }>();
  const latestOf = createLatestVersions();
  const stop = new AbortController();

  const versionOf = async (engine: string) => (await engines.row(engine))?.version;

  async function find(engine: EngineId): Promise<Installed | undefined> {
    const env = await environment.get();
    const program = findProgram(programOf(engine, env), env);
    const settings =
      engine === 'claude'
        ? fieldsOf(await readJsonOr(join(claudeHome(env), 'settings.json'), {}).catch(() => ({})))
        : undefined;
    const channel = settings?.autoUpdatesChannel === 'stable' ? 'stable' : 'latest';
    return program ? { engine, env, program, realPath: await realpath(program), channel } : undefined;
  }

  async function runUpdate(command: SetupCommand, installed: Installed, before?: string): Promise<UpdateAnswer> {
    const { engine, env, program } = installed;
    const told = { label: engineFacts[engine].label, line: typedLine(command) };
    const end = await runCommand(command, { env, limits: updateLimits, signal: stop.signal });
    const failure = updateFailure(end, told);
    if (failure?.kind === 'stopped' && !stop.signal.aborted) {
      noteError(new Error('Agent update stopped'), 'agentUpdate', {
        agent: engine,
        lines: end.lines.slice(-10).join('\n'),
      });
    }
    if (failure) return failure;
    const { code, stdout } = await askProgram(program, ['--version'], env, { timeoutMs: 30_000 });
    const version = code === 0 ? versionIn(stdout) : undefined;
    return verifyUpdate({ before, version, latest: version === before ? await latestOf(installed) : undefined }, told);
  }

  /** Where npm or winget may not replace Claude Code, its own installer can put a copy into the person's home. */
  async function goNative(installed: Installed, version: string): Promise<UpdateAnswer | undefined> {
    const { env, program } = installed;
    const native = { ...installed, program: nativeClaude(homeOf(env)) };
    const answer = await runUpdate({ program, args: ['install', await targetOf(installed, version)] }, native);
    if (answer.ok) await useNativeClaude?.();
    return answer.ok || answer.kind === 'offline' || answer.timedOut ? answer : undefined;
  }

  /** The channel that the person follows may be behind what they have; an update never takes a version away. */
  async function targetOf(installed: Installed, version: string): Promise<string> {
    const latest = installed.channel === 'latest' ? undefined : await latestOf(installed);
    return latest && isOlder(latest, version) ? version : installed.channel;
  }

  /** As it was installed, so that no second copy comes about. Nothing: no way is known. */
  async function commandFor(installed: Installed, version: string): Promise<SetupCommand | undefined> {
    return updateCommand(installed.engine, installed.program, installed.realPath, await targetOf(installed, version));
  }

  async function lineByHand(engine: EngineId, version: string): Promise<string | undefined> {
    const installed = await find(engine);
    const command = installed && (await commandFor(installed, version));
    return command && typedLine(command);
  }

  async function carryOut(engine: EngineId, notice?: Notice): Promise<UpdateAnswer> {
    const { label } = engineFacts[engine];
    const [installed, before] = await Promise.all([find(engine), versionOf(engine)]);
    if (!installed || !before) throw new Refusal(`${label} is not installed, so there is nothing to update.`);
    const command = await commandFor(installed, before);
    if (!command) throw new Refusal(`Vantora cannot update ${label}. Update it the way you installed it.`);
    if (users.get(engine)) notice?.(`Updating ${label} after your other video finishes…`);
    while (users.get(engine)) await once(changes, 'change', { signal: stop.signal });
    notice?.(`Updating ${label}…`);
    await beforeUpdate?.(engine);
    let answer = await runUpdate(command, installed, before);
    let via = command.program === installed.program ? 'self' : basename(command.program);
    const isLockedOut =
      !answer.ok && (via === 'npm' ? answer.kind === 'denied' : via === 'winget' && answer.kind !== 'stale');
    const native =
      engine === 'claude' &&
      isLockedOut &&
      useNativeClaude &&
      !stop.signal.aborted &&
      (await goNative(installed, before));
    if (native) [answer, via] = [native, 'native'];
    // OpenCode's first version can only reach the start of its second.
    if (engine === 'opencode' && answer.ok && before.startsWith('1.') && !answer.version.startsWith('1.')) {
      answer = await runUpdate(command, installed);
    }
    if (answer.ok) onUpdated?.();
    if (!answer.ok && answer.kind === 'denied')
      denied.set(engine, { version: before, folder: dirname(installed.realPath), answer });
    else if (!answer.ok && native && answer.timedOut) denied.set(engine, { version: before, answer });
    else void engines.recheck(native ? undefined : engine);
    const outcome = answer.ok ? { to: answer.version } : { reason: answer.kind };
    const channel = engine === 'claude' && via !== 'brew' && { dist_tag: installed.channel };
    track('desktop_agent_updated', { agent: engine, ok: answer.ok, from: before, via, ...outcome, ...channel });
    return answer;
  }

  /** One update of an agent at a time; whoever asks meanwhile gets its answer. */
  function update(engine: string, notice?: Notice): Promise<UpdateAnswer> {
    if (!isEngine(engine)) throw new Refusal('You added this agent yourself, so only you can update it.');
    const now = running.get(engine) ?? carryOut(engine, notice).finally(() => running.delete(engine));
    running.set(engine, now);
    return now;
  }

  async function knownRefusal(engine: EngineId, version: string): Promise<UpdateAnswer | undefined> {
    const known = denied.get(engine);
    if (known?.version !== version) return undefined;
    if (!known.folder) return known.answer;
    const isMended = await access(known.folder, constants.W_OK).then(
      () => true,
      () => false,
    );
    return isMended ? undefined : known.answer;
  }

  return {
    update,
    /** Whether there is a newer one, or has to be. */
    async offer(engine: string): Promise<{ state: string; version?: { behind: boolean; latest?: string } }> {
      if (running.has(engine)) return { state: 'updating' };
      const [installed, version] = await Promise.all([isEngine(engine) ? find(engine) : undefined, versionOf(engine)]);
      if (!installed || !version) return { state: 'unknown' };
      const latest = await latestOf(installed);
      const behind = [latest, factsOf(engine)?.minimum].some((newer) => newer && isOlder(version, newer));
      return { state: behind ? 'behind' : 'current', version: { behind, ...(latest && { latest }) } };
    },
    /** Waits while the program is being replaced, and keeps it as it is until the answer is called. */
    async use(engine: string, { notice, signal }: { notice?: Notice; signal?: AbortSignal } = {}): Promise<() => void> {
      for (let now = running.get(engine); now; now = running.get(engine)) {
        notice?.(`Updating ${factsOf(engine)?.label}…`);
        signal?.throwIfAborted();
        await Promise.race([now.catch(() => {}), ...(signal ? [once(signal, 'abort')] : [])]);
        notice?.(undefined);
      }
      users.set(engine, (users.get(engine) ?? 0) + 1);
      return () => {
        users.set(engine, users.get(engine)! - 1);
        changes.dispatchEvent(new Event('change'));
      };
    },
    /**
     * Makes an agent new enough for a run, or, where it has `blamed` its own age, newer. Answers its new version, or
     * why there is none; nothing where nothing was to be done.
     */
    async raise(
      engine: string,
      notice: Notice,
      { blamed = false } = {},
    ): Promise<{ version: string } | TooOld | undefined> {
      const { label, minimum: need, update: canUpdate } = factsOf(engine) ?? {};
      const have = canUpdate && (need || blamed) ? await versionOf(engine) : undefined;
      const isTooOld = (version: string) => (blamed ? version === have : isOlder(version, need!));
      if (!have || !isEngine(engine) || !isTooOld(have)) return undefined;
      const answer = (await knownRefusal(engine, have)) ?? (await update(engine, notice));
      const isRaised = answer.ok && !isTooOld(answer.version);
      notice(isRaised ? `Updated ${label}.` : undefined);
      if (isRaised) return { version: answer.version };
      if (answer.ok && blamed) return undefined;
      const updateFailed = answer.ok ? 'The update ran, but it is still too old.' : answer.message;
      const message = `This ${label} is too old for Vantora. ${updateFailed}`;
      const updateWhy = answer.ok ? 'still_old' : answer.kind;
      const mends = answer.ok ? undefined : answer.command;
      const byHand = updateWhy === 'no_space' ? undefined : (mends ?? (await lineByHand(engine, have)));
      return { have, need: blamed ? undefined : need, updateFailed, message, updateWhy, update: byHand };
    },
    /** The person says that they have mended something. */
    forgetFailures: () => denied.clear(),
    /** At the quit. */
    cancel: () => stop.abort(),
  };
}

export type AgentUpdates = ReturnType<typeof createAgentUpdates>;
