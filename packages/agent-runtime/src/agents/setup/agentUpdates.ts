/*
 * Updates installed agents and puts a failed update into words for the person. `update` shares one
 * carryOut per engine through `running`; carryOut picks a command by the program's real path and
 * runs it, then updateFailure reads a bad end or verify compares the versions after a good one.
 * `raise` is the gate before a run: it updates an engine that is below its minimum and answers
 * undefined when nothing stands in the way. Updates that failed for lack of rights are kept in
 * `denied`, which `raise` asks first and a direct `update` does not.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { platformWords } from '@vantora/studio-contracts/platformWords.ts';
import { readBody, request } from '@vantora/system/http/request.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';
import { track } from '@vantora/system/reports/track.ts';
import { access, constants, realpath } from 'node:fs/promises';
import { dirname } from 'node:path';

import type { EngineList } from '../checks/engineList.ts';
import { type EngineFacts, type EngineId, deniedWords, engineFacts } from '../engineFacts.data.ts';
import { isEngine, programOf } from '../engines.ts';
import type { AgentEnvironment } from '../environment/agentEnvironment.ts';
import { runCommand } from './runCommand.ts';
import { ownershipFix, type SetupEnd } from './setupWords.ts';
import { isOlder, typedLine, updateCommand } from './updateCommand.ts';

/**
 * `already` marks a version that did not change and for which no newer one was found, which
 * includes a lookup that failed.
 */
export type UpdateAnswer =
  | { ok: true; version: string; already?: boolean }
  | { ok: false; kind: UpdateProblem; message: string; command?: string };

/**
 * `silent` means that no version could be read after the update, `stale` that it stayed the same
 * though a newer one is published. `stopped` also takes the failures that match no other kind.
 */
type UpdateProblem = 'offline' | 'no_space' | 'denied' | 'stopped' | 'silent' | 'stale';

interface UpdateParts {
  environment: Pick<AgentEnvironment, 'get'>;
  engines: Pick<EngineList, 'rows' | 'recheck'>;
}

const updateLimits = { totalMs: 10 * 60_000 };
const lookupMs = 8000;
const words = platformWords(process.platform);

/** Renews the agents' programs: when the person asks, and before a run that the installed one is too old for. */
export function createAgentUpdates({ engines, environment }: UpdateParts) {
  const running = new Map<EngineId, Promise<UpdateAnswer>>();
  /** What would fail again in the same way: the version, and the folder that the person has to mend first. */
  const denied = new Map<EngineId, { version: string; folder: string; answer: UpdateAnswer }>();
  // Shared by all updates. An aborted controller stays aborted, so `cancel` puts a new one in its
  // place for later updates.
  let stop = new AbortController();

  // `anew` has the engines checked again, as is needed after an update. Undefined when the engine
  // has no row or its row no version.
  const versionOf = async (engine: EngineId, anew = false) =>
    (await (anew ? engines.recheck() : engines.rows())).find(({ id }) => id === engine)?.version;

  // The version is read before the command runs, because verify later needs the old one to compare
  // with.
  async function carryOut(engine: EngineId): Promise<UpdateAnswer> {
    const { label }: EngineFacts = engineFacts[engine];
    const env = await environment.get();
    const program = findProgram(programOf(engine, env), env);
    const before = await versionOf(engine);
    if (!program || !before) throw new Refusal(`${label} is not installed, so there is nothing to update.`);
    // Links are followed because the real path shows how the program was installed: a link to
    // `/opt/homebrew/Cellar/x/1.0/bin/x` leads to `/opt/homebrew/bin/brew upgrade x`.
    const path = await realpath(program);
    const command = updateCommand(engine, program, path);
    if (!command) throw new Refusal(`Vantora cannot update ${label}. Update it the way you installed it.`);
    const line = typedLine(command);
    const end = await runCommand(command, { env, limits: updateLimits, signal: stop.signal });
    const failure = updateFailure(end, { label, line });
    const version = failure ? undefined : await versionOf(engine, true);
    const answer = failure ?? (await verify({ engine, before, version, line }));
    // Remembers the folder of the real file, not of a link to it, since knownRefusal later tests
    // whether that folder can be written to.
    if (!answer.ok && answer.kind === 'denied') denied.set(engine, { version: before, folder: dirname(path), answer });
    track('desktop_agent_updated', {
      agent: engine,
      ok: answer.ok,
      from: before,
      ...(answer.ok ? { to: answer.version } : { reason: answer.kind }),
    });
    return answer;
  }

  interface Updated {
    engine: EngineId;
    before: string;
    version: string | undefined;
    line: string;
  }

  // With 1.2.0 before: no version now is `silent`, 1.3.0 is a success, and 1.2.0 again is
  // `already` if the registry has 1.2.0 but `stale` if it has 1.3.0.
  async function verify({ before, engine, line, version }: Updated): Promise<UpdateAnswer> {
    const { label } = engineFacts[engine];
    if (!version) {
      const message = `${label} stopped answering after its update. Run it in ${words.shell}: ${line}`;
      return { ok: false, kind: 'silent', message, command: line };
    }
    // Any difference counts as a change, whichever version is higher.
    if (version !== before) return { ok: true, version };
    const latest = await latestVersion(engine, stop.signal);
    // Without an answer from the registry, the unchanged version is taken for the newest.
    if (!latest || !isOlder(version, latest)) return { ok: true, version, already: true };
    const message = `${label} didn't change after its update. Another copy of it may be running first. Update that copy in ${words.shell}: ${line}`;
    return { ok: false, kind: 'stale', message, command: line };
  }

  /** One update of an agent at a time; whoever asks meanwhile gets its answer. */
  function update(engine: string): Promise<UpdateAnswer> {
    // Not an async function, so this is thrown at once and does not come as a rejected promise.
    if (!isEngine(engine)) throw new Refusal('You added this agent yourself, so only you can update it.');
    // The entry goes when the update settles, well or badly, so the next call starts a new one.
    // Until then every caller shares the promise, and its rejection too.
    const now = running.get(engine) ?? carryOut(engine).finally(() => running.delete(engine));
    running.set(engine, now);
    return now;
  }

  // Gives back the earlier answer while the version is the same and the folder still cannot be
  // written to. Another version is not held back by it, and a folder that has become writable
  // clears the entry.
  async function knownRefusal(engine: EngineId, version: string): Promise<UpdateAnswer | undefined> {
    const known = denied.get(engine);
    if (known?.version !== version) return undefined;
    const isMended = await access(known.folder, constants.W_OK).then(
      () => true,
      () => false,
    );
    if (!isMended) return known.answer;
    denied.delete(engine);
    return undefined;
  }

  return {
    update,
    // False for agents that the person added, and when no version is known.
    isBehind: async (engine: string): Promise<boolean> => {
      const version = isEngine(engine) && (await versionOf(engine));
      return Boolean(version) && isBelow(engine as EngineId, version as string);
    },
    /** Makes an agent new enough for a run. Answers why that did not work. */
    use: async (_engine: string, _options?: object) => () => {},
    // Answers undefined also when the agent is not Vantora's own, has no minimum or shows no
    // version: a run is held up just for a version known to be too low.
    async raise(
      engine: string,
      notice: (words: string | undefined) => void,
      _options?: object,
    ): Promise<TooOld | { version: string } | undefined> {
      // An agent that the person added gets empty facts, so `need` is undefined and its version is
      // not even looked up.
      const { minimum: need }: Partial<EngineFacts> = isEngine(engine) ? engineFacts[engine] : {};
      const have = need && isEngine(engine) ? await versionOf(engine) : undefined;
      if (!have || !isEngine(engine) || !isBelow(engine, have)) return undefined;
      const { label } = engineFacts[engine];
      notice(`Updating ${label}…`);
      // Without the remembered refusal, each run would repeat an update that fails for the same
      // reason.
      const answer = (await knownRefusal(engine, have)) ?? (await update(engine));
      // A successful update is not enough. With a minimum of 2.0.0, an answer of 1.9.0 marked
      // `already` is ok and still leads to `still_old` below.
      if (answer.ok && !isBelow(engine, answer.version)) {
        notice(`Updated ${label}.`);
        return undefined;
      }
      // No words: the notice of the running update ends, and the returned message explains the
      // rest.
      notice(undefined);
      const message = answer.ok ? 'The update ran, but it is still too old.' : answer.message;
      const command = answer.ok ? undefined : answer.command;
      return {
        have,
        need: need!,
        message: `This ${label} is too old for Vantora. ${message}`,
        updateWhy: answer.ok ? 'still_old' : answer.kind,
        ...(command && { update: command }),
      };
    },
    cancel() {
      stop.abort();
      stop = new AbortController();
    },
  };
}

export type AgentUpdates = ReturnType<typeof createAgentUpdates>;

export interface TooOld {
  have: string;
  need: string;
  message: string;
  /** To run by hand. */
  update?: string;
  updateWhy: string;
}

/**
 * Without a minimum no version is below. Parts are compared as numbers, so 1.9.0 is below a
 * minimum of 1.10.0, while an equal version is not.
 */
function isBelow(engine: EngineId, version: string): boolean {
  const { minimum }: EngineFacts = engineFacts[engine];
  return minimum !== undefined && isOlder(version, minimum);
}

/** Asked only after an update that the person wanted; nothing looks for news behind their back. */
async function latestVersion(engine: EngineId, signal: AbortSignal): Promise<string | undefined> {
  const { install }: EngineFacts = engineFacts[engine];
  if (!install) return undefined;
  // A failed request, unreadable JSON or a version that is no string all come out as undefined, so
  // a lookup cannot make an update fail. The body's limit of `1 << 20` is 1,048,576 bytes.
  try {
    const answer = await request(`https://registry.npmjs.org/${install.npm}/latest`, { signal, timeoutMs: lookupMs });
    const { version } = JSON.parse((await readBody(answer, 1 << 20)).toString()) as { version?: unknown };
    return typeof version === 'string' ? version : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Undefined means success: exit code 0 and not stopped. Otherwise the output is matched against
 * known causes and the first match wins, so output with both ENOTFOUND and ENOSPC is reported as
 * `offline`.
 */
export function updateFailure(
  { code, lines, stopped }: SetupEnd,
  { label, line }: { label: string; line: string },
): Extract<UpdateAnswer, { ok: false }> | undefined {
  if (code === 0 && !stopped) return undefined;
  // Tests each line by itself, so a pattern cannot match across a line break. Patterns must not
  // carry the `g` flag, with which `test` would remember its position from one line to the next.
  const says = (pattern: RegExp) => lines.some((text) => pattern.test(text));
  const byHand = `Run it in ${words.shell}: `;
  // A command wins over `fix`: it ends the message and is also returned as a field. Without one
  // the fix follows the reason, and an empty fix is filtered out so that no space trails.
  const tell = (kind: UpdateProblem, reason: string, command: string | undefined, fix = '') => ({
    ok: false as const,
    kind,
    message: [reason, command ? byHand + command : fix].filter(Boolean).join(' '),
    ...(command && { command }),
  });
  if (says(/ENOTFOUND|EAI_AGAIN|ENETUNREACH|ECONNREFUSED|could ?n[o']t resolve|network is unreachable/i)) {
    const fix = 'Check your connection, then try again.';
    return tell('offline', `${label} could not reach the internet to update.`, undefined, fix);
  }
  if (says(/ENOSPC|no space left/i)) {
    return tell(
      'no_space',
      `Not enough disk space to update ${label}. Free up at least 1 GB and try again.`,
      undefined,
    );
  }
  if (says(deniedWords)) {
    // When ownershipFix finds something in the output, its reason and command replace the general
    // ones; otherwise the update's own line is offered.
    const owned = ownershipFix(lines);
    const reason = `${label} is installed where your ${words.computer} account can't change it.`;
    return tell('denied', owned?.reason ?? reason, owned?.command ?? line);
  }
  if (says(/could not detect the installation method/i)) {
    const fix = 'Update it the way you installed it, then try again.';
    return tell('stopped', `${label} can't tell how it was installed, so it can't update itself.`, undefined, fix);
  }
  if (says(/git bash is required/i)) {
    const fix = 'Install Git for Windows (https://git-scm.com), then try again.';
    const reason = `${label} updates with an installer that needs Git for Windows, which isn't installed.`;
    return tell('stopped', reason, undefined, fix);
  }
  // Also reached by an update that was cut off without a telling line in its output.
  return tell('stopped', `The ${label} update stopped before it finished.`, line);
}
