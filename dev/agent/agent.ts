/*
 * Plays one run of a named agent from its arguments and its input. Side commands end the process
 * inside answerCommand; otherwise a session is picked, the tools are met, and the prompt goes
 * through takeTurn, which reports by way of the voice it is given. Words in the prompt choose what
 * happens: a crash, a refusal, retries, or a scene from play. Files in the memory folder carry
 * sessions and one-time failures from one process to the next. The account has to be opened before
 * the first turn, since takeTurn reads it.
 */
import { randomUUID } from 'node:crypto';
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { openAccount } from './account.ts';
import { answerCommand, leave } from './commands.ts';
import { play } from './scenes.ts';
import { meetTools } from './tools.ts';
import { createClaudeVoice } from './voices/claude.ts';
import { serveCodex } from './voices/codexServer.ts';
import { createScriptedVoice, forms } from './voices/scripted.ts';
import type { Voice } from './voices/voice.ts';

/**
 * The first argument is the agent's name and stays out of `args`, so `args[0]` is already the
 * verb, as in `app-server`.
 */
const [name = 'claude', ...args] = process.argv.slice(2);
/**
 * Holds a file for each session, named by its id, beside the markers `was-offline` and
 * `was-limited`. Runs that share this folder share those markers too.
 */
const memory = process.env.VNA_STANDIN_HOME ?? join(tmpdir(), 'vna-standin');

/**
 * Adds one JSON line for each call, and nothing when no log file is named. Of the environment it
 * keeps the names only, not the values. The given facts are spread last, so they win over a field
 * of the same name.
 */
function log(facts: object) {
  const file = process.env.VNA_STANDIN_LOG;
  const line = { name, pid: process.pid, cwd: process.cwd(), args, variables: Object.keys(process.env), ...facts };
  if (file) appendFileSync(file, `${JSON.stringify(line)}\n`);
}

/** The person's words and corrections, without what the app adds. */
function wordsOf(prompt: string): string {
  // Takes the numbered lines right below the heading. With `1. make it red` and `2. make it blue`
  // the result is `make it blue`: the last correction replaces the whole request.
  const listed = /^Corrections from the person since.*((?:\n\d+\. .*)+)/m.exec(prompt)?.[1] ?? '';
  const corrections = [...listed.matchAll(/^\d+\. (.+)$/gm)].map(([, text]) => text);
  // The `\1` makes a block end at its own closing tag, so one kind of block can hold the tag of
  // the other.
  const own = prompt.replace(/<(app_context|app_rules)>[\s\S]*?<\/\1>/g, '');
  // The scene goes in front of the words, so it can steer a turn whatever the prompt says. An
  // unset or empty one is dropped.
  return [process.env.VNA_STANDIN_SCENE, corrections.at(-1) ?? own].filter(Boolean).join(' ').trim();
}

/** A conversation goes on only where it was begun, as with real agents. */
const knows = (session: string) => existsSync(join(memory, session));

/** The app's own agent thinks through the maker's service, aloud. Answers why that did not work. */
async function callModel(prompt: string, { think }: Voice): Promise<string | undefined> {
  // Without the variable, or without `llm` in it, nothing is fetched and takeTurn goes on to
  // refusalOf.
  const { llm } = JSON.parse(process.env.VNA_AGENT_RUN ?? '{}') as { llm?: { url: string; token: string } };
  if (!llm) return undefined;
  const proof = { authorization: `Bearer ${llm.token}`, 'idempotency-key': randomUUID() };
  const headers = { ...proof, 'content-type': 'application/json' };
  const body = JSON.stringify({ model: 'claude-sonnet-5-5', messages: [{ role: 'user', content: prompt }] });
  const answer = await fetch(`${llm.url}/messages`, { method: 'POST', headers, body });
  if (!answer.ok) return `${answer.status} ${await answer.text()}`;
  const pieces: string[] = [];
  // The pieces are kept apart because their number is reported below, and joined before the search
  // because a word may be split between two of them.
  for await (const piece of answer.body!.pipeThrough(new TextDecoderStream())) pieces.push(piece);
  const words = [...pieces.join('').matchAll(/"text":"([^"]*)"/g)].map(([, word]) => word);
  think(`${words.join('')} That came in ${pieces.length > 3 ? 'many pieces' : 'one piece'}.`);
  return undefined;
}

interface TurnExtras {
  /** What the agent was told beside its arguments. */
  told?: object;
  /**
   * Ends the pauses between tries and is handed on to the scene. Without it a turn runs until it
   * is done.
   */
  signal?: AbortSignal;
}

/**
 * The order counts: the session is saved before anything can fail, so that a crashed or refused
 * turn can still be resumed. The checks for failure follow, and the scene is played last. What
 * play throws becomes a `voice.fail` and goes no further.
 */
async function takeTurn(prompt: string, voice: Voice, session: string, { signal, told }: TurnExtras = {}) {
  const words = wordsOf(prompt);
  log({ prompt, session, told });
  voice.begin(session);
  mkdirSync(memory, { recursive: true });
  // One line for each turn, so line breaks in the words become spaces. That the file exists is
  // what `knows` asks about.
  appendFileSync(join(memory, session), `${words.replaceAll('\n', ' ')}\n`);
  // Leaves half a JSON line without an end. SIGKILL cannot be caught, so no handler gets to finish
  // the output.
  if (/\bcrash\b/.test(words)) {
    process.stdout.write('{"type":"assis');
    process.kill(process.pid, 'SIGKILL');
  }
  const once = join(memory, 'was-offline');
  // The marker is written before the failure is told, so the next run with the same memory gets
  // past this point.
  if (/\boffline once\b/.test(words) && !existsSync(once)) {
    writeFileSync(once, '');
    return voice.fail('API Error: Unable to connect (ECONNRESET)');
  }
  if (!account.signedIn || /\bsigned out\b/.test(words))
    return voice.fail('Something about a key', 'authentication_failed');
  if (/\boffline always\b/.test(words)) return voice.fail('API Error: Unable to connect (ECONNRESET)');
  // Real agents try ten times, with longer and longer pauses.
  const status = Number(/\bstatus (\d{3})\b/.exec(words)?.[1]);
  // Without a status the number is NaN and the loop is skipped. The pauses grow from 200 ms to
  // 2000 ms, 11 seconds in all. An abort rejects the pause, which is swallowed here, and the
  // condition then ends the loop.
  for (let attempt = 1; status && attempt <= 10 && !signal?.aborted; attempt += 1) {
    voice.retry?.(attempt, status);
    await wait(attempt * 200, undefined, { signal }).catch(() => undefined);
  }
  // A status rules out the call to the model. An undefined answer from callModel means no
  // objection, and refusalOf still has its say.
  const refusal = status ? `API Error: ${status}` : ((await callModel(words, voice)) ?? refusalOf(words));
  if (refusal) return voice.fail(refusal);
  try {
    const reply = await play(words, { voice, project: process.cwd(), signal });
    voice.say(reply);
    voice.end(reply);
  } catch (failure) {
    // An abort reaches this place as an error from a wait, whose own message would say little.
    voice.fail(signal?.aborted ? 'Interrupted.' : (failure as Error).message);
  }
}

function refusalOf(words: string): string | undefined {
  // `limit for 30s` refuses once, with a time 30 seconds ahead in whole seconds. When the marker
  // is there, the function returns at once and the later checks are passed over. A bare `limit`
  // refuses at each turn, with a fixed time.
  const soon = /\blimit for (\d+)s\b/.exec(words)?.[1];
  const reached = join(memory, 'was-limited');
  if (soon && existsSync(reached)) return undefined;
  if (soon) writeFileSync(reached, '');
  if (/\blimit\b/.test(words))
    return `Usage limit reached|${soon ? Math.ceil(Date.now() / 1000) + Number(soon) : 1_893_456_000}`;
  if (/\bno credit\b/.test(words)) return 'Credit balance is too low';
  const command = /\bneed `([^`]+)`/.exec(words)?.[1];
  // For "need `npm test`" some argument has to contain `command(npm test)`; it may be part of a
  // longer list.
  if (command && !args.some((arg) => arg.includes(`command(${command})`))) {
    return `A tool requires the "command" permission. Allow command(${command}) in the settings.`;
  }
  // The second half is needed because two missing values are equal as well, and would refuse a run
  // that names no model.
  if (valueOf('--model') === process.env.VNA_STANDIN_NO_MODEL && valueOf('--model')) {
    return 'There is an issue with the selected model: your account has no access to it.';
  }
  return /\bfail\b/.test(words) ? 'I could not do that.' : undefined;
}

/**
 * Gives the argument after the first one that equals any of the options. It reads `--model x` but
 * not `--model=x`, which is why `--resume=` is handled apart.
 */
function valueOf(...options: string[]): string | undefined {
  const place = args.findIndex((arg) => options.includes(arg));
  return place < 0 ? undefined : args[place + 1];
}

const account = openAccount(process.env.VNA_STANDIN_STATE);
await answerCommand(name, args, account);

const joined = args.find((arg) => arg.startsWith('--resume='))?.slice('--resume='.length);
/**
 * For `quor` a `--session-id` counts as resuming, so an unknown one ends the run; for the others
 * it names a new conversation. After a bare `resume` the id is the last argument but one: `resume
 * abc -` gives `abc`.
 */
const resumed =
  joined ??
  valueOf('--resume', '--conversation', '--session', '-r', ...(name === 'quor' ? ['--session-id'] : [])) ??
  (args.includes('resume') ? args.at(-2) : undefined);
const session = resumed ?? valueOf('--session-id') ?? randomUUID();
if (resumed && !knows(resumed)) leave(1, `No conversation found with session ID: ${resumed}`);

const servers = await meetTools();
/**
 * A function, since reading descriptor 0 waits for the end of the input. The two branches that
 * talk over several turns must not use it up.
 */
const input = () => readFileSync(valueOf('--prompt-file') ?? 0, 'utf8');
if (args[0] === 'app-server') {
  await serveCodex({ knows, takeTurn: (prompt, voice, thread, told) => takeTurn(prompt, voice, thread, { told }) });
} else if (name === 'claude' && args.includes('--input-format')) {
  const asked = valueOf('--model') ?? 'default';
  const voice = createClaudeVoice({
    listens: true,
    servers,
    model: `stand-in-${asked === 'default' ? 'sonnet' : asked}`,
  });
  // Each turn has its own controller, so an interrupt stops the turn that is running and the next
  // one starts fresh.
  for await (const prompt of voice.turns) {
    const turn = new AbortController();
    voice.interrupts.addEventListener('interrupt', () => turn.abort(), { signal: turn.signal });
    await takeTurn(prompt, voice, session, { signal: turn.signal });
    // The listener is tied to this signal, so the abort takes it off. Otherwise one would be left
    // behind for each turn.
    turn.abort();
  }
} else {
  const prompt = name === 'agy' ? (JSON.parse(input()) as { message: { content: string } }).message.content : input();
  // Grok and Qoder write Claude's form.
  const voice = forms[name]
    ? createScriptedVoice(name)
    : { ...createClaudeVoice({ listens: false, servers }), ask: undefined };
  // The permission variable goes first; else the text from `"permissions":` to the end of its
  // line. If neither is there, the field is missing from the log.
  const told = {
    folders: process.env.OPENCODE_PERMISSION ?? /"permissions":.*/.exec(process.env.OPENCODE_CONFIG_CONTENT ?? '')?.[0],
  };
  await takeTurn(prompt, voice, session, { told });
}
// Once all that it has printed is out: a pipe takes only so much at a time.
process.stdout.write('', () => process.exit(0));
