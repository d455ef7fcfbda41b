/** The commands that this program does by itself. */
import { failureLine } from '@vantora/studio-contracts/exports/toolLines.ts';
import { appSteps } from '@vantora/studio-contracts/runs/stepFiles.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import { type Command, helpOf, readArguments, warn } from './commands/command.ts';
import { RenderFailure } from './render/renderFailure.ts';
import { noteCommand } from './toolEvents.ts';

/** Each is loaded when it is called. */
const commands = new Map<string, () => Promise<Command>>([
  ['init', async () => (await import('./commands/init.ts')).initCommand],
  ['check', async () => (await import('./commands/check.ts')).checkCommand],
  ['lint', async () => (await import('./commands/lint.ts')).lintCommand],
  ['gate', async () => (await import('./commands/gate.ts')).gateCommand],
  ['preview', async () => (await import('./commands/preview.ts')).previewCommand],
  ['snapshot', async () => (await import('./commands/snapshot.ts')).snapshotCommand],
  ['render', async () => (await import('./commands/render.ts')).renderCommand],
  ['cloud', async () => (await import('./commands/cloud.ts')).cloudCommand],
  ['catalog', async () => (await import('./commands/catalog.ts')).catalogCommand],
  ['add', async () => (await import('./commands/catalog.ts')).addCommand],
  ['media-treatment', async () => (await import('./commands/mediaTreatment.ts')).mediaTreatmentCommand],
  ['capture', async () => (await import('./commands/capture.ts')).captureCommand],
  ['tts', async () => (await import('./commands/tts.ts')).ttsCommand],
  ['history', async () => (await import('./commands/history.ts')).historyCommand],
  ['doctor', async () => (await import('./commands/doctor.ts')).doctorCommand],
  ['browser', async () => (await import('./commands/browser.ts')).browserCommand],
  ['mcp', async () => (await import('./commands/mcp.ts')).mcpCommand],
]);
/** Other words for the same. */
const alsoCalled = new Map([
  ['catalogue', 'catalog'],
  ['new', 'init'],
]);

/**
 * Needs the loaded commands, since usage and help stand in their modules. Just the first line of a
 * help text is shown, and the usage is filled up to 34 characters: "cloud render <folder>" has 21,
 * so 13 spaces follow.
 */
const overview = (
  all: Command[],
) => `Vantora makes films out of web pages: one HTML file, timed elements, a GSAP timeline.

${all.map(({ usage, help }) => `  vantora ${usage.padEnd(34)} ${help.split('\n')[0]}`).join('\n')}

A first film:
  vantora init my-film
  vantora render my-film -o my-film.mp4

"vantora render --help" tells all about one command.`;

/**
 * Resolves to the exit code and throws for what it refuses; the handler at the end of the file
 * turns that into words and a code. Called without arguments, it acts as for "--help".
 */
async function main([word = '--help', ...rest]: string[]): Promise<number> {
  // The other word is replaced first, so "new" loads "init". An unknown name gives undefined and
  // loads nothing.
  const find = (name = '') => commands.get(alsoCalled.get(name) ?? name)?.();
  if (['help', '--help', '-h'].includes(word)) {
    // "help render" tells about one command. With no second word, or an unknown one, the overview
    // is shown, and for that the module of each command is loaded.
    const asked = await find(rest[0]);
    const words = asked ? helpOf(asked) : overview(await Promise.all([...commands.values()].map((load) => load())));
    process.stdout.write(`${words}\n`);
    return 0;
  }
  const command = await find(word);
  // Looked at after the commands, so a step that has the name of a command would still run as that
  // command.
  if (!command && appSteps.some((step) => step === word))
    throw new Refusal(`"vantora ${word}" is done by the app, for an agent that it has started.`);
  if (!command) throw new Refusal(`There is no command "${word}". "vantora --help" lists them all.`);
  const help = { type: 'boolean', short: 'h' } as const;
  // The command's own options are spread last: one that it calls `help` would take the place of
  // this one.
  const { values, positionals } = readArguments(rest, { ...command, options: { help, ...command.options } });
  // Answered before the signal handlers are set and before `run`, so asking for help starts no
  // work.
  if (values.help) {
    process.stdout.write(`${helpOf(command)}\n`);
    return 0;
  }
  const ending = new AbortController();
  // With a listener, Node no longer ends the process for these signals. They only abort `ending`,
  // so a command has to watch its signal to stop early. The first reason stays, and a second
  // signal changes nothing.
  for (const sign of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(sign, () => ending.abort(new Stopped()));
  // Whoever read its words has gone, as behind "| head": it ends as it does for a signal, and leaves nothing.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => ending.abort(new Stopped()));
  // A command that returns nothing has succeeded with 0; "check" returns 1 when it finds errors.
  return (await command.run({ names: positionals, options: values, signal: ending.signal })) ?? 0;
}

/**
 * Marks an end that was asked for from outside. It is told apart by its class, so a command that
 * stops has to rethrow the signal's reason as it is.
 */
class Stopped extends Error {
  override name = 'Stopped';
}

/** What began meanwhile has been ended by then; nothing else keeps the program. */
function leave(code: number) {
  // Set first, because `process.exit()` below is called without a code and takes this one.
  process.exitCode = code;
  noteCommand(process.argv[2], code, performance.now());
  // The empty writes queue behind earlier output, and their callbacks run once that is written.
  // Exiting at once could cut off what still waits for a pipe.
  process.stdout.write('', () => process.stderr.write('', () => process.exit()));
}

main(process.argv.slice(2)).then(leave, (failure: unknown) => {
  // 130 is what shells give for SIGINT, 128 + 2. It serves here for the other signals and a closed
  // output too, and no message is written.
  if (failure instanceof Stopped) return leave(130);
  const isApp = process.env.VANTORA_DESKTOP_PROJECT !== undefined;
  // Read from the raw arguments, because the failure may have come before the options were parsed.
  const asksForJson = process.argv.includes('--json');
  if (asksForJson && failure instanceof Error) {
    const code = failure instanceof RenderFailure ? failure.code : 'runtime_error';
    process.stdout.write(`${JSON.stringify({ ok: false, error: { code, message: failure.message } })}\n`);
  }
  // The line with a code is for the app and for "--json". Any failure that is no `Refusal` and did
  // not get that line is shown with its stack.
  if (failure instanceof RenderFailure && (isApp || asksForJson)) warn(failureLine(failure.code, failure.message));
  else if (failure instanceof Refusal) warn(failure.message);
  else warn(failure instanceof Error ? (failure.stack ?? failure.message) : String(failure));
  leave(1);
});
