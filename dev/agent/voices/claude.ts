/*
 * Speaks Claude Code's JSON lines on stdout while it reads the client's lines from stdin. `hear`
 * sorts what comes in: replies settle a pending question, control requests are answered at once,
 * and user messages join the `waiting` queue. That queue is drawn on from two sides, by `turns`
 * for the next turn and by `correction` within one, so a message goes to whichever takes it first.
 * `begin` sets the session id that later lines carry, so it belongs before the rest of a turn.
 */
import { randomUUID } from 'node:crypto';
import { createInterface } from 'node:readline';
import { type Voice, print } from './voice.ts';

interface Message {
  text: string;
  uuid: string;
}

/**
 * `hear` tells these apart by `type` alone; a line that is neither control kind is treated as a
 * user message.
 */
type Incoming =
  | { type: 'user'; uuid: string; message: { content: { text: string }[] } }
  | { type: 'control_request'; request_id: string; request: { subtype: string } }
  | { type: 'control_response'; response: { request_id: string; response: Record<string, unknown> } };

interface ClaudeParts {
  /**
   * When false, stdin is not read and the queue counts as closed from the start, so `turns` ends
   * without a message.
   */
  listens: boolean;
  model?: string;
  /** Its tool servers, and what became of them. */
  servers: { name: string; status: string }[];
}

/** Claude Code with its input open: one turn for each message, corrections in between, answers to its questions. */
export function createClaudeVoice({ listens, model = 'stand-in', servers }: ClaudeParts) {
  const interrupts = new EventTarget();
  const waiting: Message[] = [];
  // The resolvers of questions that were asked, by request id.
  const answers = new Map<string, (answer: Record<string, unknown>) => void>();
  // Ends the sleep of `turns`. It does nothing until someone sleeps, which loses no message,
  // because the queue is looked at before each sleep.
  let wake = () => {};
  let open = true;
  let session = '';

  const close = () => {
    open = false;
    wake();
  };
  if (listens) createInterface({ input: process.stdin }).on('line', hear).on('close', close);
  else close();

  // May name `voice`, which is defined further down, because lines arrive only after this setup
  // has run through.
  function hear(line: string) {
    const event = JSON.parse(line) as Incoming;
    if (event.type === 'control_response') {
      answers.get(event.response.request_id)?.(event.response.response);
    } else if (event.type === 'control_request') {
      const { subtype } = event.request;
      const models = ['Default', 'Opus', 'Sonnet', 'Haiku'].map((displayName) => ({
        ...{ value: displayName.toLowerCase(), displayName, supportsFastMode: displayName === 'Opus' },
        supportedEffortLevels: displayName === 'Haiku' ? [] : ['low', 'medium', 'high', 'xhigh', 'max'],
      }));
      // Each subtype other than initialize gets the applied model and effort, an interrupt
      // included.
      const response = subtype === 'initialize' ? { models } : { applied: { model, effort: 'high' } };
      print({ type: 'control_response', response: { subtype: 'success', request_id: event.request_id, response } });
      // The request is acknowledged before the turn hears of it. A deaf voice acknowledges it too,
      // but passes nothing on.
      if (subtype === 'interrupt' && !voice.deaf) interrupts.dispatchEvent(new Event('interrupt'));
    } else {
      // The parts are joined without a separator: `ab` and `cd` become `abcd`.
      const message = { text: event.message.content.map(({ text }) => text).join(''), uuid: event.uuid };
      waiting.push(message);
      tellQueue(message, 'queued');
      wake();
    }
  }

  const tell = (line: object) => print({ ...line, session_id: session, uuid: randomUUID() });
  const tellQueue = ({ uuid }: Message, state: string) =>
    tell({ type: 'system', subtype: 'command_lifecycle', command_uuid: uuid, state });
  // Removes the oldest message and reports it as started; gives undefined when none waits.
  const take = () => {
    const next = waiting.shift();
    if (next) tellQueue(next, 'started');
    return next?.text;
  };
  const stream = (event: object, id: string) =>
    tell({ type: 'stream_event', event, api_message_id: id, parent_tool_use_id: null });

  /** In pieces and then whole, as with partial messages. */
  function speak(kind: 'text' | 'thinking', text: string) {
    const id = `msg_${randomUUID().slice(0, 8)}`;
    stream({ type: 'message_start', message: { id, model: 'stand-in', usage: { cache_read_input_tokens: 10 } } }, id);
    stream({ type: 'content_block_start', index: 0, content_block: { type: kind, [kind]: '' } }, id);
    // Each piece is a word with the space after it: `one two` goes out as `one ` and `two`. Empty
    // text matches nothing and sends no piece.
    for (const piece of text.match(/\S+\s*/g) ?? []) {
      stream({ type: 'content_block_delta', index: 0, delta: { type: `${kind}_delta`, [kind]: piece } }, id);
    }
    stream({ type: 'content_block_stop', index: 0 }, id);
    // The whole carries the same message id as its pieces, so a client can tell that they are one
    // message.
    tellWhole(id, { type: kind, [kind]: text });
    stream({ type: 'message_stop' }, id);
  }

  function tellWhole(id: string, block: object) {
    const usage = { input_tokens: 1200, cache_read_input_tokens: 300, cache_creation_input_tokens: 0 };
    tell({ type: 'assistant', message: { id, role: 'assistant', content: [block], usage }, parent_tool_use_id: null });
  }

  // The result of a tool goes out as a user message, tied to its call by `tool_use_id`. The error
  // flag is left out on success.
  function tellResult(id: string, content: string, isError: boolean) {
    const block = { type: 'tool_result', tool_use_id: id, content, ...(isError && { is_error: true }) };
    tell({ type: 'user', message: { role: 'user', content: [block] }, parent_tool_use_id: null });
  }

  const finish = (result: string, isError: boolean) =>
    tell({
      type: 'result',
      subtype: isError ? 'error_during_execution' : 'success',
      is_error: isError,
      result,
      modelUsage: { 'stand-in': { contextWindow: 200_000 } },
    });

  const voice: Voice & { turns: AsyncIterable<string>; interrupts: EventTarget } = {
    interrupts,
    turns: {
      async *[Symbol.asyncIterator]() {
        // Messages that still wait are served after the input has closed. If the loop sleeps when
        // that happens, `close` wakes it and it ends.
        while (open || waiting.length) {
          const text = take();
          // Compared with undefined, because an empty message is a turn as well.
          if (text !== undefined) yield text;
          else if (open) await new Promise<void>((go) => (wake = go));
        }
      },
    },
    correction: take,
    begin(id) {
      session = id;
      tell({
        type: 'system',
        subtype: 'init',
        model,
        permissionMode: 'auto',
        tools: ['Bash', 'Edit', 'Write'],
        mcp_servers: servers,
      });
    },
    think: (text) => speak('thinking', text),
    say: (text) => speak('text', text),
    async use({ name, input }, work) {
      const id = `toolu_${randomUUID().slice(0, 8)}`;
      // Built from the tool's id, so `toolu_1a` belongs to `msg_toolu_1a`.
      const message = `msg_${id}`;
      stream({ type: 'message_start', message: { id: message, model: 'stand-in', usage: {} } }, message);
      stream(
        { type: 'content_block_start', index: 0, content_block: { type: 'tool_use', id, name, input: {} } },
        message,
      );
      const json = JSON.stringify(input);
      // Long input goes out in slices of 4000 characters: 9000 make slices of 4000, 4000 and 1000.
      for (let at = 0; at < json.length; at += 4000) {
        const delta = { type: 'input_json_delta', partial_json: json.slice(at, at + 4000) };
        stream({ type: 'content_block_delta', index: 0, delta }, message);
      }
      tellWhole(message, { type: 'tool_use', id, name, input });
      stream({ type: 'message_stop' }, message);
      // Failed work is told as a failed result and not thrown on, so the scene continues after it.
      await work().then(
        (output) => tellResult(id, output, false),
        (failure: Error) => tellResult(id, name === 'Bash' ? `Exit code 2\n${failure.message}` : failure.message, true),
      );
    },
    async ask(asked) {
      const requestId = randomUUID();
      const questions = asked.map(({ header, multiple = false, options, question }) => ({
        ...{ question, header, multiSelect: multiple },
        options: options.map((label) => ({ label, description: `${label} it is` })),
      }));
      const input = { questions };
      // The resolver is stored before the request is printed, so that `hear` can find it when the
      // answer comes. Nothing here limits the wait.
      const answered = new Promise<Record<string, unknown>>((settle) => answers.set(requestId, settle));
      const request = {
        subtype: 'can_use_tool',
        tool_name: 'AskUserQuestion',
        tool_use_id: `toolu_${requestId}`,
        input,
      };
      tell({ type: 'control_request', request_id: requestId, request });
      const { updatedInput } = (await answered) as { updatedInput?: { answers: Record<string, string> } };
      // Answers are keyed by the question's text, so the texts should differ within one call. An
      // answer without `updatedInput` gives an empty string for each question.
      return asked.map(({ question }) => updatedInput?.answers[question] ?? '');
    },
    retry(attempt, status) {
      // Any status but 401 is told as a rate limit.
      const error = status === 401 ? 'authentication_failed' : 'rate_limit';
      tell({ type: 'system', subtype: 'api_retry', attempt, max_retries: 10, error_status: status, error });
    },
    end: (reply) => finish(reply, false),
    fail(message, error) {
      const block = { type: 'text', text: message };
      // The cause, where there is one, has a line of its own before the failed result.
      if (error) tell({ type: 'assistant', error, message: { content: [block] }, parent_tool_use_id: null });
      finish(message, true);
    },
  };
  return voice;
}
