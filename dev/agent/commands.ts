/*
 * Answers the commands that need no turn, and refuses arguments that the named agent does not
 * take. Nearly every answer goes through leave, which ends the process, so each check in
 * answerCommand can count on the earlier ones not having matched. The exceptions are `serve`,
 * which stays up, and an ordinary run, which returns to the caller once refuseUnknown has let it
 * pass.
 */
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { openAccount } from './account.ts';
import { runOptions } from './options.data.ts';

/**
 * Words go to the error output with a code other than 0, else to the normal output. The `never`
 * lets callers go on as if the condition had been ruled out.
 */
export function leave(code: number, words = ''): never {
  if (words) (code ? process.stderr : process.stdout).write(`${words}\n`);
  process.exit(code);
}

/** OpenCode's server, whose tools are connected at the second look. */
async function serve(): Promise<never> {
  let looks = 0;
  const server = createServer(({ headers }, response) => {
    if (headers.authorization !== `Basic ${btoa('opencode:sesame')}`) return void response.writeHead(401).end();
    // A request without the right header has returned above, so it does not count as a look.
    response.end(JSON.stringify({ data: [{ status: { status: (looks += 1) > 1 ? 'connected' : 'pending' } }] }));
  });
  server.listen(0, '127.0.0.1', () => {
    console.log(`listening on http://127.0.0.1:${(server.address() as AddressInfo).port}\npassword sesame`);
  });
  // Stays pending for good, so that answerCommand does not go on to the later checks while the
  // server is listening.
  return new Promise(() => {});
}

function refuseUnknown(name: string, args: string[]) {
  const known = runOptions[name];
  // The second form of OpenCode is still to come.
  if (!known || process.env.VNA_STANDIN_OPENCODE) return;
  // Only the part before `=` is compared, so `--model=x` passes as `--model`. Short options and
  // plain words are not looked at.
  const unknown = args.find((arg) => /^--[a-z]/i.test(arg) && !known.takes.split(' ').includes(arg.split('=')[0]!));
  if (unknown) leave(name === 'claude' ? 1 : 2, known.refuses(unknown));
}

/**
 * What agents do beside working on a request, and beside what `bin/claude` answers itself. Comes back only when the arguments
 * ask for none of it.
 */
export async function answerCommand(
  name: string,
  args: string[],
  account: ReturnType<typeof openAccount>,
): Promise<void> {
  const [verb = '', second = ''] = args;
  const signedIn = account.signedIn && process.env.VNA_STANDIN_SCENE !== 'signed out';
  // An unset variable gives a list with one empty string. That is why the search for `unknown`
  // skips empty arguments: an empty one would otherwise be refused.
  const lacks = (process.env.VNA_STANDIN_LACKS ?? '').split(',');
  if (args.includes('--help')) {
    leave(
      0,
      ['--output-format', '--include-partial-messages', 'app-server'].filter((word) => !lacks.includes(word)).join(' '),
    );
  }
  const unknown = args.find((arg) => arg && lacks.includes(arg));
  if (unknown) leave(1, `error: unknown option '${unknown}'`);
  if (args.includes('probe')) leave(1, "error: argument 'probe' is invalid");
  if (['update', 'upgrade'].includes(verb)) {
    account.update();
    leave(0, 'Updated to 9.9.9');
  }
  if (verb === 'models') leave(0, name === 'agy' ? 'stand-in\tStand-in' : name === 'opencode' ? 'stand/in' : '');
  if (verb === 'api')
    leave(0, JSON.stringify({ data: [{ providerID: 'stand', id: 'in', variants: [{ id: 'low' }, { id: 'high' }] }] }));
  if (second === '/usage') leave(0, JSON.stringify({ result: 'Current session: 12% used\nCurrent week: 40% used' }));
  if (verb === 'serve') await serve();
  if (args.includes('login')) leave((await account.signIn(name)) ? 0 : 1);
  // Two agents tell only by a request with a model that there is not.
  if (!args.some((arg) => arg.startsWith('vantora-'))) return refuseUnknown(name, args);
  // This agent ends with 0 although the request failed; the reason is in the JSON. The others end
  // with 1.
  if (name === 'hermes')
    leave(
      0,
      JSON.stringify({ type: 'result', session_id: 'check', error: signedIn ? 'No such model' : 'Not logged in' }),
    );
  if (!signedIn) leave(1, 'No authentication information found.');
  const model = { id: 'stand-in', model_picker_enabled: true, capabilities: { type: 'chat' } };
  // The list of models is JSON inside a JSON string, so a reader has to parse twice.
  const log = `Got models ${JSON.stringify({ models: JSON.stringify([model]) })}\nUsing default model: stand-in\n`;
  // Has to be written before leave, which ends the process at once.
  writeFileSync(join(args[args.indexOf('--log-dir') + 1]!, 'process.log'), log);
  leave(1, 'No such model');
}
