/*
 * Plays Codex as a server that trades one JSON message a line with its client. The loop in
 * serveCodex answers requests in the order they come, while a turn runs beside it and reports
 * through notifications from the one shared voice. Loop and turn share the thread id, the
 * corrections and the `working` flag, which is how a client can steer, interrupt or answer a
 * question in the middle of a turn. A request that cannot be met is answered with an error, and
 * the loop goes on.
 */
import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { type Voice, print } from './voice.ts';

interface Params {
  threadId?: string;
  input?: { text: string }[];
  sandbox?: string;
  approvalPolicy?: string;
  approvalsReviewer?: string;
}

interface Message {
  id?: number | string;
  method?: string;
  params?: Params;
  result?: { answers?: Record<string, { answers: string[] }> };
}

interface Server {
  /**
   * Decides whether a thread that the client names can be taken up again.
   */
  knows: (session: string) => boolean;
  /** `told`: all that the client has asked for so far, by method. */
  takeTurn: (prompt: string, voice: Voice, session: string, told: object) => Promise<void>;
}

/**
 * From the spelling in a request to the one in the reply. A name that is not listed gives
 * undefined, and JSON leaves the type out.
 */
const sandboxes: Record<string, string> = {
  'workspace-write': 'workspaceWrite',
  'danger-full-access': 'dangerFullAccess',
};

/**
 * Each entry of the folder counts as a skill by its name alone; no skill file is opened. Without
 * the folder the list is empty.
 */
function userSkills() {
  const folder = join(process.env.CODEX_HOME ?? join(homedir(), '.codex'), 'skills');
  const names = existsSync(folder) ? readdirSync(folder) : [];
  return names.map((name) => ({ name, description: '', scope: 'user', path: join(folder, name, 'SKILL.md') }));
}

/** Codex as a server: answers its client until that closes the input. */
export async function serveCodex({ knows, takeTurn }: Server): Promise<void> {
  const answers = new Map<unknown, (result: Message['result']) => void>();
  const corrections: string[] = [];
  // Keeps the latest params for each method. The turn gets this very object, so it also sees
  // requests that arrive while it runs.
  const told: Record<string, unknown> = {};
  let threadId = '';
  // True from turn/start until `finish`; a correction is refused outside that time.
  let working = false;
  const notify = (method: string, params: object) => print({ method, params: { threadId, ...params } });
  const finish = (status: string, message?: string) => {
    working = false;
    notify('turn/completed', { turn: { id: 'turn', status, ...(message && { error: { message } }) } });
  };
  const speak = (type: string, method: string, text: string) => {
    const id = randomUUID();
    for (const delta of text.match(/\S+\s*/g) ?? []) notify(method, { itemId: id, delta });
    notify('item/completed', { item: { id, type, text } });
  };

  const voice: Voice = {
    begin: () => notify('turn/started', { turn: { id: 'turn' } }),
    think: (text) => speak('reasoning', 'item/reasoning/summaryTextDelta', text),
    say: (text) => speak('agentMessage', 'item/agentMessage/delta', text),
    async use({ input, name }, work) {
      const change = { path: input.file_path, kind: { type: name === 'Write' ? 'add' : 'update' } };
      // The kind follows from the input: with a file path it is a file change, otherwise a tool
      // call whose name is the part after the last double underscore, so `mcp__a__b` becomes `b`.
      // Bash replaces both below.
      const other = input.file_path
        ? { type: 'fileChange', changes: [change] }
        : { type: 'mcpToolCall', server: 'vna_media', tool: name.split('__').at(-1) };
      const isCommand = name === 'Bash';
      const item = { id: randomUUID(), ...(isCommand ? { type: 'commandExecution', command: input.command } : other) };
      notify('item/started', { item });
      // Both outcomes become a completed item, so failed work does not break off the turn.
      const end = await work().then(
        (aggregatedOutput) => ({ status: 'completed', aggregatedOutput }),
        ({ message }: Error) => ({ status: 'failed', aggregatedOutput: message, ...(isCommand && { exitCode: 2 }) }),
      );
      notify('item/completed', { item: { ...item, ...end } });
    },
    async ask(asked) {
      // The first question gets 1000, the next 1001. Entries are never removed from `answers`, so
      // an id does not come back.
      const id = answers.size + 1000;
      const questions = asked.map(({ header, options, question, secret }, index) => ({
        ...{ id: `q${index}`, header, question, isOther: true, isSecret: secret },
        options: options.map((label) => ({ label, description: `${label} it is` })),
      }));
      print({ id, method: 'item/tool/requestUserInput', params: { threadId, questions } });
      // Stored after the request is printed, yet in time: no line of input can be handled until
      // this function waits.
      const result = await new Promise<Message['result']>((settle) => answers.set(id, settle));
      // Several answers to one question become one text, `a, b`; a missing answer becomes an empty
      // string.
      return questions.map((question) => result?.answers?.[question.id]?.answers.join(', ') ?? '');
    },
    correction: () => corrections.shift(),
    end() {
      notify('thread/tokenUsage/updated', { tokenUsage: { last: { totalTokens: 1500 }, modelContextWindow: 200_000 } });
      finish('completed');
    },
    fail: (message) => finish('failed', message),
  };

  // Gives the result of a request or throws; the loop below makes an error reply of what is
  // thrown.
  function answer(method: string, params: Params): object {
    const { approvalPolicy, approvalsReviewer, input, sandbox = '' } = params;
    if (method === 'skills/list') return { data: [{ skills: userSkills() }] };
    if (method === 'model/list') {
      const supportedReasoningEfforts = ['low', 'high'].map((reasoningEffort) => ({ reasoningEffort }));
      return { data: [{ model: 'stand-in', displayName: 'Stand-in', isDefault: true, supportedReasoningEfforts }] };
    }
    if (method.startsWith('thread/')) {
      if (params.threadId && !knows(params.threadId))
        throw new Error(`no rollout found for thread id ${params.threadId}`);
      // A known id is taken up again, and without one a new thread begins. Notifications carry
      // this id from here on.
      threadId = params.threadId ?? randomUUID();
      // The environment variable goes before what the client asked for.
      const type = process.env.VNA_STANDIN_SANDBOX ?? sandboxes[sandbox];
      return { thread: { id: threadId }, sandbox: { type }, approvalPolicy, approvalsReviewer };
    }
    if (method === 'turn/start') {
      working = true;
      // Put off so that the reply to turn/start is printed before the first notification of the
      // turn.
      setImmediate(() => void takeTurn(input![0]!.text, voice, threadId, told));
    }
    if (method === 'turn/steer') {
      // A running turn is not enough: the scene must be looking for corrections just now.
      if (!working || !voice.listens) throw new Error('no active turn to steer');
      corrections.push(input![0]!.text);
    }
    // A deaf voice replies like any other, but does not report the turn as over.
    if (method === 'turn/interrupt' && !voice.deaf) finish('interrupted');
    return { turn: { id: 'turn' } };
  }

  for await (const line of createInterface({ input: process.stdin })) {
    const { id, method, params = {}, result } = JSON.parse(line) as Message;
    // A line without a method is the client's answer to a question, matched by its id.
    if (method === undefined) answers.get(id)?.(result);
    // A notification has no id and gets no reply; it is not recorded in `told` either.
    if (method === undefined || id === undefined) continue;
    // The params of account methods are kept out of `told`, since that object is handed to the
    // turn.
    told[method] = method.startsWith('account/') ? 'hidden' : params;
    try {
      print({ id, result: answer(method, params) });
    } catch (failure) {
      print({ id, error: { message: (failure as Error).message } });
    }
  }
  // Outlives the closed input. The interval is what holds the process, as a pending promise alone
  // would let Node exit.
  if (voice.deaf) await new Promise(() => setInterval(() => {}, 1000));
}
