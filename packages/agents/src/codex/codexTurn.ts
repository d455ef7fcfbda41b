/*
 * Drives one Codex turn over a server process, from greeting to exit. `begin` opens or resumes a
 * thread, checks the access it was given and starts the turn; meanwhile `read` passes the server's
 * lines to the caller and watches for the end. Both work on the same thread id, turn id and token
 * count. Every ending goes through `finish`, which closes the server's input, and `steer` and
 * `ended` wait until `begin` has settled.
 */
import { join } from 'node:path';

import type { CodexStart } from '../commandLines/codex.ts';
import { codexHome } from '../environment/agentHomes.ts';
import { type Fields, fieldsOf, listOf, textOf } from '../parsers/parser.ts';
import { type AgentTurn, type Hear, stopOn, writeLine } from '../processes/agentTurn.ts';
import type { SpawnPlan } from '../processes/spawnPlan.ts';
import { skillFileName } from '../skills/skillFile.ts';
import { tokensOf, turnEnd } from './serverParser.ts';
import { openCodexSession } from './session.ts';
import {
  CODEX_ACCESS_REFUSED,
  CODEX_READ_ONLY,
  codexAccessCheck,
  codexLastTokens,
  codexSlowStart,
  noteCodexStart,
  startLimitMs,
  userSkillsOf,
} from './threadFacts.ts';

/** One turn of Codex as a server, which takes corrections and asks questions while it works. The process ends with it. */
export function startCodexTurn(plan: SpawnPlan, start: CodexStart, hear: Hear, signal: AbortSignal): AgentTurn {
  let [threadId, turnId, tokens] = ['', '', 0];
  // Handed to the session as a function, because `begin` may still withdraw it after the thread
  // has opened.
  let allowed = start.thread.sandbox === 'danger-full-access';
  let over = false;
  const tell = (line: object) => hear.line(JSON.stringify(line));
  const { child, greet, request, steps } = openCodexSession(plan, {
    stderr: hear.stderr,
    hear: read,
    allowed: () => allowed,
  });
  const interrupt = () => void request('turn/interrupt', { threadId, turnId }).catch(() => {});
  const stop = stopOn(signal, child, () => {
    if (turnId) interrupt();
    return threadId !== '';
  });

  /** A stop that came before the turn had a name reaches it now. */
  function noteTurn(turn: unknown) {
    // The id comes twice, by `turn/started` and by the answer to `turn/start`, in either order.
    // The first one counts.
    if (turnId) return;
    turnId = textOf(fieldsOf(turn)?.id);
    if (turnId && signal.aborted) interrupt();
  }

  function read(message: Fields, line: string): boolean {
    // Until the thread is open `threadId` is empty, so a message that names any thread is dropped.
    const params = fieldsOf(message.params) ?? {};
    // Helpers of the agent have threads of their own.
    if (over || (params.threadId !== undefined && params.threadId !== threadId)) return false;
    hear.line(line);
    if (message.method === 'turn/started') noteTurn(params.turn);
    tokens = tokensOf(message).tokens ?? tokens;
    const end = turnEnd(message, tokens);
    if (end) finish(end.failure, end.code);
    return message.method === 'item/tool/requestUserInput' && listOf(params.questions).some(({ id }) => textOf(id));
  }

  function finish(failure?: string, code?: string) {
    // The turn's end, a failed start and the time limit can all arrive here; only the first writes
    // a closing line.
    if (over) return;
    over = true;
    tell(failure ? { type: 'turn.failed', message: failure, code } : { type: 'turn.completed' });
    child.stdin.end();
    void stop.end();
  }

  async function begin() {
    const { effort, input, resume, skillPicked, skillRoots: extraUserRoots, thread } = start;
    const { cwd } = thread;
    await greet();
    const listed = await request('skills/list', { cwds: [cwd], perCwdExtraUserRoots: [{ cwd, extraUserRoots }] }).catch(
      () => ({}),
    );
    const own = userSkillsOf(listed).filter(({ folder }) => !extraUserRoots.some((root) => folder.startsWith(root)));
    // With own skills `a` and `b` and only `a` picked, `b` alone is switched off.
    const off = own
      .filter(({ name }) => !skillPicked.includes(name))
      .map(({ folder }) => ({ path: join(folder, skillFileName), enabled: false }));
    const asked = { ...thread, config: { ...thread.config, ...(off.length > 0 && { skills: { config: off } }) } };
    const opened = await (resume
      ? request('thread/resume', { ...asked, threadId: resume, excludeTurns: true })
      : request('thread/start', asked));
    // Must come before `turn/start`: throwing here ends in `turn.failed` without the agent having
    // begun any work.
    const { kind } = codexAccessCheck(thread, opened);
    if (kind === 'refused' || kind === 'read-only')
      throw new Error(kind === 'refused' ? CODEX_ACCESS_REFUSED : CODEX_READ_ONLY);
    if (kind === 'limited') {
      allowed = false;
      tell({ type: 'access.limited' });
    }
    threadId = textOf(fieldsOf(opened.thread)?.id);
    tell({ type: 'thread.started', thread_id: threadId });
    // A resumed thread goes on from its last known count; a new one starts at 0.
    if (resume) tokens = await codexLastTokens(fieldsOf(opened.thread)?.path);
    if (signal.aborted) return finish();
    const { turn } = await request('turn/start', { threadId, input, ...(effort && { effort }) });
    noteTurn(turn);
    noteCodexStart(steps, own.length, resume !== null, codexHome(plan.env));
  }

  const slow = setTimeout(() => finish(codexSlowStart(steps, performance.now())), startLimitMs).unref();
  // A failure of `begin` becomes the turn's failure, so waiting for `begun` does not throw it
  // again.
  const begun = begin()
    .catch((failure: Error) => finish(failure.message))
    .finally(() => clearTimeout(slow));

  return {
    pid: child.pid,
    write: (message) => !over && writeLine(child, message),
    async steer(text) {
      await begun;
      if (over) return false;
      const input = [{ type: 'text', text, text_elements: [] }];
      return request('turn/steer', { threadId, expectedTurnId: turnId, input }).then(
        () => true,
        () => false,
      );
    },
    ended: child.cleared.then(async (end) => {
      await begun;
      stop.forget();
      // Once the turn is over, the exit code of the server no longer matters: a failed turn has
      // already been told by its line.
      return over && !end.failure && !signal.aborted ? { code: 0, signal: null } : end;
    }),
  };
}
