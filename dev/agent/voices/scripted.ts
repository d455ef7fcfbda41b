/*
 * Turns the steps of a scene into what seven command line agents print in a single turn.
 * createScriptedVoice picks a Form by name, sends each step through it and prints the objects that
 * come back; a step the form has no method for prints nothing. The forms map tool names and input
 * keys to each agent's own. Two of them keep state at module level, a step counter and a list of
 * calls, which all voices in the process share.
 */
import { randomUUID } from 'node:crypto';
import { type ToolUse, type Voice, print } from './voice.ts';

/**
 * The id is made once in `use`, so that a call and its result carry the same one.
 */
interface Call extends ToolUse {
  id: string;
}

/**
 * `output` holds the error's message when the work failed.
 */
interface Outcome {
  output: string;
  failed: boolean;
}

/** What an agent prints at each point; nothing where it prints nothing. */
interface Form {
  begin?(session: string): object;
  think?(text: string): object[];
  say(text: string): object[];
  call?(call: Call): object[];
  result?(call: Call, outcome: Outcome): object[];
  end(reply: string, session: string): object[];
  fail(message: string, session: string): object[];
}

/**
 * An empty string stands for no file, which the codex form below reads as false.
 */
const fileOf = ({ input }: ToolUse) => String(input.file_path ?? '');

/** Codex tells of files when they are changed, and of commands when they begin and end. */
const codex: Form = {
  begin: (session) => ({ type: 'thread.started', thread_id: session }),
  think: (text) => [{ type: 'item.completed', item: { id: randomUUID(), type: 'reasoning', text } }],
  say: (text) => [{ type: 'item.completed', item: { id: randomUUID(), type: 'agent_message', text } }],
  call: ({ id, name, input }) =>
    name === 'Bash'
      ? [
          {
            type: 'item.started',
            item: { id, type: 'command_execution', command: `bash -lc "${String(input.command)}"` },
          },
        ]
      : [],
  result(call, { failed, output }) {
    const { id, name } = call;
    const status = failed ? 'failed' : 'completed';
    const run = { type: 'command_execution', aggregated_output: output, exit_code: failed ? 2 : 0 };
    const change = {
      type: 'file_change',
      changes: [{ path: fileOf(call), kind: name === 'Write' ? 'add' : 'update' }],
    };
    const tool = { type: 'mcp_tool_call', server: 'vna_media', tool: name.split('__').at(-1) };
    // The order decides: Bash is a command whatever its input, then a file path makes it a file
    // change, and the rest are tool calls. A tool named `mcp__a__b` is told as `b`.
    const item = name === 'Bash' ? run : fileOf(call) ? change : tool;
    return [{ type: 'item.completed', item: { id, status, ...item } }];
  },
  end: () => [{ type: 'turn.completed', usage: {} }],
  fail: (message) => [{ type: 'turn.failed', error: { message } }],
};

/**
 * Each text or call takes the next number. A result reuses the current one, so it must follow its
 * call with no step between: text 1, call 2, result 2.
 */
let agyStep = 0;
const agy: Form = {
  say: (text) => {
    // Counted up once for both lines, so the text and its end belong to the same step.
    const step = { step_index: (agyStep += 1), step_type: 'agent_response' };
    return [
      { event: 'step_update', step_update: { ...step, text_delta: text, state: 'RUNNING' } },
      { event: 'step_update', step_update: { ...step, state: 'DONE' } },
    ];
  },
  call: ({ input, name }) => [
    {
      event: 'step_update',
      step_update: {
        step_index: (agyStep += 1),
        step_type: 'tool',
        state: 'RUNNING',
        tool_name: name,
        arguments: input,
      },
    },
  ],
  result: (_call, { failed, output }) => [
    {
      event: 'step_update',
      step_update: { step_index: agyStep, step_type: 'tool', state: failed ? 'ERROR' : 'DONE', output },
    },
  ],
  // Success and failure share one event; `status` tells them apart, and the text stands under
  // `response` or `error`.
  end: (response, session) => [{ event: 'result', conversation_id: session, result: { status: 'SUCCESS', response } }],
  fail: (error, session) => [{ event: 'result', conversation_id: session, result: { status: 'ERROR', error } }],
};

/**
 * Names that are not listed pass through unchanged, here and in the two tables like it below.
 */
const opencodeNames: Record<string, string> = { Bash: 'bash', Edit: 'edit', Write: 'write' };
const opencode: Form = {
  // The one line of this form that carries the session id.
  begin: (sessionID) => ({ type: 'step_start', sessionID, part: {} }),
  say: (text) => [{ type: 'text', part: { text } }],
  // There is no `call` in this form: a tool is told once, when its work is over, with input and
  // outcome together.
  result: ({ id, input, name }, { failed, output }) => {
    const { file_path: filePath, ...rest } = input;
    // `file_path` is renamed, and left out when there is none: `{file_path: 'a', content: 'b'}`
    // becomes `{content: 'b', filePath: 'a'}`.
    const state = {
      status: failed ? 'error' : 'completed',
      input: { ...rest, ...(filePath ? { filePath } : {}) },
      output,
    };
    // Another step opens after each tool, and `end` closes the last one.
    return [
      { type: 'tool_use', part: { callID: id, tool: opencodeNames[name] ?? name, state } },
      { type: 'step_start' },
    ];
  },
  end: () => [{ type: 'step_finish', part: { reason: 'stop' } }],
  fail: (message) => [{ type: 'error', error: { name: 'UnknownError', data: { message } } }],
};

const copilotNames: Record<string, string> = { Bash: 'bash', Edit: 'edit', Write: 'create' };
const copilot: Form = {
  say: (content) => [
    { type: 'assistant.message_start', data: {} },
    { type: 'assistant.message_delta', data: { deltaContent: content } },
    { type: 'assistant.message', data: { content } },
  ],
  call: ({ id, input, name }) => {
    // Same renaming as for opencode, but the key becomes `path`.
    const { file_path: path, ...rest } = input;
    const call = {
      toolCallId: id,
      toolName: copilotNames[name] ?? name,
      arguments: { ...rest, ...(path ? { path } : {}) },
    };
    return [{ type: 'tool.execution_start', data: call }];
  },
  // Carries no tool name, so a reader must match it to its start by `toolCallId`.
  result: ({ id }, { failed, output }) => [
    { type: 'tool.execution_complete', data: { toolCallId: id, success: !failed, result: { content: output } } },
  ],
  // The reply is not repeated here; a reader finds it only in the messages. A failure prints the
  // same closing line with exit code 1, after the error.
  end: (_reply, sessionId) => [{ type: 'result', exitCode: 0, sessionId }],
  fail: (message, sessionId) => [
    { type: 'session.error', data: { message } },
    { type: 'result', exitCode: 1, sessionId },
  ],
};

const hermesNames: Record<string, string> = { Bash: 'terminal', Edit: 'patch', Write: 'write_file' };
const hermes: Form = {
  say: (text) => [{ type: 'text', text }],
  call: ({ input, name }) => {
    const { file_path: path, ...rest } = input;
    return [{ type: 'tool_use', name: hermesNames[name] ?? name, input: { ...rest, ...(path ? { path } : {}) } }];
  },
  // No id is printed, so a result can be tied to its call only by name and order.
  result: ({ name }, { failed, output }) => [
    { type: 'tool_result', name: hermesNames[name] ?? name, text: output, is_error: failed },
  ],
  end: (text, session) => [{ type: 'result', text, session_id: session }],
  fail: (error, session) => [{ type: 'result', error, session_id: session }],
};

/**
 * Gathers the names of the tools for the summary that `end` prints. It is never emptied, so it
 * counts all calls since the process began.
 */
let openclawCalls: string[] = [];
const openclaw: Form = {
  // What is said on the way is dropped; only the reply given to `end` appears.
  say: () => [],
  call: ({ name }) => {
    openclawCalls = [...openclawCalls, name];
    return [];
  },
  end: (final, sessionId) => [
    { status: 'ok', final, sessionId, toolSummary: { calls: openclawCalls.length, tools: openclawCalls } },
  ],
  fail: (message, sessionId) => [{ status: 'error', error: { message }, sessionId }],
};

const quor: Form = {
  begin: (sessionId) => ({ type: 'session', sessionId }),
  // Told twice, as a piece and then as the whole; here the single piece is already all of it.
  think: (text) => [
    { type: 'thinking_delta', text },
    { type: 'thinking', text },
  ],
  say: (text) => [{ type: 'text', text }],
  call: ({ id: callId, input: { file_path: path, ...rest }, name }) => {
    // Bash becomes `bash`, while names that begin with `mcp__` keep their case. Without a file,
    // `path` is undefined and JSON leaves it out.
    const call = { callId, name: name.startsWith('mcp__') ? name : name.toLowerCase(), input: { ...rest, path } };
    // The same call goes out under two types, first as begun and then as complete.
    return ['tool_call_start', 'tool_call'].map((type) => ({ type, ...call }));
  },
  result: ({ id: callId }, { failed, output }) => [{ type: 'tool_result', callId, output, isError: failed }],
  // The turn's end comes before the final text, so a reader that stops at the status misses the
  // reply.
  end: (text) => [
    { type: 'status', phase: 'turn_end', reason: { kind: 'completed' } },
    { type: 'final', text, usage: { input: 1200, output: 40 } },
  ],
  fail: (message) => [{ type: 'error', message }],
};

export const forms: Record<string, Form> = { codex, agy, opencode, copilot, hermes, openclaw, quor };

/** An agent that is started for one turn and prints it in the given form. */
export function createScriptedVoice(name: string): Voice {
  // The name must be a key of `forms`; an unknown one throws at the first step.
  const form = forms[name]!;
  let session = '';
  // The default covers optional methods: where the form has none, `lines` is undefined and becomes
  // an empty list.
  const tell = (lines: object[] = []) => {
    // OpenClaw prints one document for people to read.
    if (name === 'openclaw') console.log(lines.map((line) => JSON.stringify(line, null, 2)).join('\n'));
    else lines.forEach(print);
  };
  return {
    begin(id) {
      session = id;
      tell(form.begin && [form.begin(id)]);
    },
    think: (text) => tell(form.think?.(text)),
    say: (text) => tell(form.say(text)),
    async use(tool, work) {
      const call = { ...tool, id: randomUUID() };
      tell(form.call?.(call));
      // A rejection becomes an outcome, so `use` itself does not fail when the work does.
      const outcome = await work().then(
        (output) => ({ output, failed: false }),
        (failure: Error) => ({ output: failure.message, failed: true }),
      );
      tell(form.result?.(call, outcome));
    },
    end: (reply) => tell(form.end(reply, session)),
    fail: (message) => tell(form.fail(message, session)),
  };
}
