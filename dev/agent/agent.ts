import { randomUUID } from 'node:crypto';
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openAccount } from './account.ts';
import { play } from './scenes.ts';
import { createClaudeVoice } from './voices/claude.ts';
import { createScriptedVoice, forms } from './voices/scripted.ts';
import type { Voice } from './voices/voice.ts';

const [name = 'claude', ...args] = process.argv.slice(2);
const memory = process.env.VNA_STANDIN_HOME ?? join(tmpdir(), 'vna-standin');

function log(facts: object) {
  const file = process.env.VNA_STANDIN_LOG;
  const line = { name, pid: process.pid, cwd: process.cwd(), args, variables: Object.keys(process.env), ...facts };
  if (file) appendFileSync(file, `${JSON.stringify(line)}\n`);
}

function leave(code: number, words = ''): never {
  if (words) (code ? process.stderr : process.stdout).write(`${words}\n`);
  process.exit(code);
}

/** The person's words and corrections, without what the app adds. */
function wordsOf(prompt: string): string {
  const corrections = [...prompt.matchAll(/^\d+\. (.+)$/gm)].map(([, text]) => text);
  const own = prompt.replace(/<(app_context|app_rules)>[\s\S]*?<\/\1>/g, '');
  return [process.env.VNA_STANDIN_SCENE, corrections.at(-1) ?? own].filter(Boolean).join(' ').trim();
}

/** A conversation goes on only where it was begun, as with real agents. */
function recall(session: string, resumed: boolean): string[] {
  const file = join(memory, session);
  if (resumed && !existsSync(file)) leave(1, `No conversation found with session ID: ${session}`);
  return resumed ? readFileSync(file, 'utf8').split('\n') : [];
}

async function takeTurn(prompt: string, voice: Voice, session: string, correction?: () => string | undefined) {
  const words = wordsOf(prompt);
  log({ prompt, session });
  voice.begin(session);
  mkdirSync(memory, { recursive: true });
  appendFileSync(join(memory, session), `${words.replaceAll('\n', ' ')}\n`);
  if (/\bcrash\b/.test(words)) {
    process.stdout.write('{"type":"assis');
    process.kill(process.pid, 'SIGKILL');
  }
  const once = join(memory, 'was-offline');
  if (/\boffline once\b/.test(words) && !existsSync(once)) {
    writeFileSync(once, '');
    return voice.fail('API Error: Unable to connect (ECONNRESET)');
  }
  if (!account.signedIn || /\bsigned out\b/.test(words))
    return voice.fail('Something about a key', 'authentication_failed');
  if (/\blimit\b/.test(words)) return voice.fail('Claude usage limit reached|1893456000');
  if (/\bfail\b/.test(words)) return voice.fail('I could not do that.');
  const reply = await play(words, { voice, project: process.cwd(), args, correction });
  voice.say(reply);
  voice.end(reply);
}

function valueOf(...options: string[]): string | undefined {
  const place = args.findIndex((arg) => options.includes(arg));
  return place < 0 ? undefined : args[place + 1];
}

const account = openAccount(process.env.VNA_STANDIN_STATE);
if (args.includes('--version')) leave(0, `${account.version} (${name} stand-in)`);
if (['update', 'upgrade'].includes(args[0] ?? '')) {
  account.update();
  leave(0, 'Updated to 9.9.9');
}
if (args[0] === 'models') leave(0);
if (args.includes('login') && args[1] !== 'status') leave((await account.signIn(name)) ? 0 : 1);
if (args.includes('--help')) leave(0, '--output-format --include-partial-messages');
if (['status', 'list'].includes(args[1] ?? '')) {
  const signedOut = !account.signedIn || process.env.VNA_STANDIN_SCENE === 'signed out';
  log({ asked: 'status' });
  leave(signedOut ? 1 : 0, signedOut ? 'Not logged in' : 'Logged in');
}

const joined = args.find((arg) => arg.startsWith('--resume='))?.slice('--resume='.length);
const resumed =
  joined ??
  valueOf('--resume', '--conversation', '--session', '-r') ??
  (args.includes('resume') ? args.at(-2) : undefined);
const session = resumed ?? valueOf('--session-id') ?? randomUUID();
recall(session, resumed !== undefined);

const input = () => readFileSync(valueOf('--prompt-file') ?? 0, 'utf8');
if (name === 'claude') {
  const voice = createClaudeVoice({ listens: true });
  for await (const prompt of voice.turns) await takeTurn(prompt, voice, session, voice.correction);
} else {
  const prompt = name === 'agy' ? (JSON.parse(input()) as { message: { content: string } }).message.content : input();
  // Grok and Qoder write Claude's form.
  const voice = forms[name] ? createScriptedVoice(name) : createClaudeVoice({ listens: false });
  await takeTurn(prompt, voice, session);
}
process.exit(0);
