import type { Folder } from '@vantora/studio-contracts/units.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';
import { existsSync, readFileSync } from 'node:fs';
import { mkdir, readFile, readdir, rm } from 'node:fs/promises';
import { delimiter, dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { mergePaths } from './loginShell.ts';

interface ToolsParts {
  folder: Folder;
  /** The module behind `vantora`, and what it has to find in its variables. */
  entry: string;
  entryEnv: Record<string, string>;
  version?: string;
  /** Programs of the app by their names, for a computer that has none of that name. */
  programs?: Record<string, string>;
  /** The person's own variables: what is on their Path is not brought along. */
  env: NodeJS.ProcessEnv;
  platform?: string;
}

const personZdotdir = 'VNA_PERSON_ZDOTDIR';
const quoted = (text: string) => `'${text.replaceAll("'", String.raw`'\''`)}'`;

const commandWord = (text: string) => `"${text.replaceAll('%', '%%')}"`;

const noSkills =
  "skills: nothing installed. Agents in the Vantora app do not install skills into the person's folders; the person can run this command in a Terminal.";

/** Habit makes agents write "npx vantora", which would fetch whatever goes by that name. */
const npxScript = (bin: Folder, real: string | undefined) => `place=0
for word in "$@"; do
  place=$((place + 1))
  case $word in
    -*) ;;
    vantora | vantora@* | skills | skills@*) shift $place; exec ${quoted(bin)}/"\${word%%@*}" "$@" ;;
    *) break ;;
  esac
done
${real ? `exec ${quoted(real)} "$@"` : 'echo "npx: not found" >&2; exit 127'}`;

/** The same for the shells of Windows: the module runs what is meant, or says with this code that it is another's. */
const notOwn = 222;
const npxModule = `const words = process.argv.slice(2);
const at = words.findIndex((word) => !word.startsWith('-'));
const [, name] = /^(vantora|skills)(?:@|$)/.exec(words[at] ?? '') ?? [];
if (!name) process.exit(${notOwn});
process.argv = [process.argv[0], require.resolve('../node_modules/' + name + '/cli.js'), ...words.slice(at + 1)];
require(process.argv[1]);
`;
const npxCommand = (node: string, module: string, real: string | undefined) =>
  [
    '@echo off',
    'setlocal DisableDelayedExpansion',
    `${commandWord(node)} ${commandWord(module)} %*`,
    `if not %errorlevel%==${notOwn} exit /b %errorlevel%`,
    real ? `${commandWord(real)} %*` : 'echo npx: not found>&2& exit /b 127',
    '',
  ].join('\r\n');

/** Asked by a signal, a command that has come to a halt says what it waits for. Node's whole report would name its tokens. */
const hangReportScript = (folder: Folder) => `process.on('SIGUSR2', () => {
  const { javascriptStack, libuv } = process.report.getReport();
  const file = ${JSON.stringify(folder)} + '/hang-' + process.pid + '.json';
  require('node:fs').writeFileSync(file, JSON.stringify({ javascriptStack, libuv }));
});
`;

/** macOS has none, and agents use it all the time. */
const timeoutScript = `exec perl -e '
while ($ARGV[0] =~ /^-/) { shift if shift =~ /^-[ks]$/ }
my ($count, $unit) = shift =~ /^([\\d.]+)([smh]?)/;
my $pid = fork; exec @ARGV or exit 127 unless $pid;
$SIG{ALRM} = sub { kill TERM => $pid; exit 124 };
alarm int($count * ({m => 60, h => 3600}->{$unit} || 1) + 0.999);
waitpid $pid, 0; exit($? & 127 ? 128 + ($? & 127) : $? >> 8)' -- "$@"`;

/** Each runs the person's own file of that name, which may set the Path anew, and then puts the tools first again. */
const zshScript = (file: string, bin: Folder) => `_vna_app=$ZDOTDIR
ZDOTDIR=\${${personZdotdir}:-$HOME}
[ -r "$ZDOTDIR/${file}" ] && . "$ZDOTDIR/${file}"
export ${personZdotdir}=$ZDOTDIR
ZDOTDIR=$_vna_app
unset _vna_app
path=(${quoted(bin)} \${path:#${quoted(bin)}})
`;

function isAppZdotdir(folder: Folder): boolean {
  const file = join(folder, '.zshenv');
  return existsSync(file) && readFileSync(file, 'utf8').includes(personZdotdir);
}

/**
 * The commands that agents find on their Path whatever the computer has. The folder is their npm prefix too, so that
 * nothing which they install lands among the person's own. Answers how to add all this to an agent's variables.
 */
export async function prepareAgentCli(parts: ToolsParts) {
  const { entry, entryEnv, env, folder, platform = process.platform, programs = {}, version = '0.0.0' } = parts;
  const isWindows = platform === 'win32';
  const [bin, modules] = isWindows
    ? [folder, join(folder, 'node_modules')]
    : [join(folder, 'bin'), join(folder, 'lib', 'node_modules')];
  const npmShell = join(folder, 'npm-shell');
  const [runtime, zsh, reports] = [join(folder, 'runtime'), join(folder, 'zsh'), join(folder, 'hang-reports')];
  const files = new Map<string, string>();
  const script = (path: string, text: string) => files.set(path, `#!/bin/sh\n${text}\n`);

  function launcher(path: string, ...command: string[]) {
    script(path, `exec ${command.map((word) => quoted(isWindows ? word.replaceAll('\\', '/') : word)).join(' ')} "$@"`);
    const line = command.map(commandWord).join(' ');
    if (isWindows) files.set(`${path}.cmd`, `@echo off\r\nsetlocal DisableDelayedExpansion\r\n${line} %*\r\n`);
  }

  function tool(name: string, code: string, own = '0.0.0') {
    files.set(join(modules, name, 'package.json'), jsonText({ name, version: own, bin: { [name]: 'cli.js' } }));
    files.set(join(modules, name, 'cli.js'), `#!/usr/bin/env node\n${code}\n`);
    launcher(join(bin, name), process.execPath, join(modules, name, 'cli.js'));
  }

  const start = `Object.assign(process.env, ${JSON.stringify(entryEnv)});\nimport(${JSON.stringify(pathToFileURL(entry).href)});`;
  tool('vantora', `${isWindows ? '' : hangReportScript(reports)}${start}`, version);
  tool('skills', `console.error(${JSON.stringify(noSkills)});\nprocess.exitCode = 2;`);

  // Started from an agent's shell, the app has an earlier one's tools on its Path.
  const own = {
    ...env,
    PATH: (env.PATH ?? '')
      .split(delimiter)
      .filter((path) => !path.startsWith(folder))
      .join(delimiter),
  };
  const npm = ['../lib/node_modules', 'node_modules']
    .map((path) => join(dirname(process.execPath), path, 'npm', 'bin'))
    .find(existsSync);
  const hasNode = findProgram('node', own) !== undefined;
  if (!hasNode) launcher(join(runtime, 'node'), process.execPath);
  for (const name of ['npm', 'npx']) {
    if (npm && !(hasNode && findProgram(name, own)))
      launcher(join(runtime, name), process.execPath, join(npm, `${name}-cli.js`));
  }
  // PowerShell would take the script that lies beside the person's npm, and Windows lets many run no scripts.
  const theirNpm = isWindows && hasNode ? findProgram('npm.cmd', own) : undefined;
  if (theirNpm) files.set(join(runtime, 'npm.cmd'), `@echo off\r\n${commandWord(theirNpm)} %*\r\n`);
  for (const [name, program] of Object.entries(programs)) {
    if (!findProgram(name, own)) launcher(join(runtime, name), program);
  }
  const hasRuntime = [...files.keys()].some((path) => dirname(path) === runtime);
  script(
    join(bin, 'npx'),
    npxScript(bin, files.has(join(runtime, 'npx')) ? join(runtime, 'npx') : findProgram('npx', own)),
  );
  if (isWindows) {
    const module = join(folder, 'npx-words', 'npx.js');
    const brought = join(runtime, 'npx.cmd');
    const real = files.has(brought) ? brought : findProgram('npx.cmd', own);
    files.set(module, npxModule).set(join(bin, 'npx.cmd'), npxCommand(process.execPath, module, real));
  } else {
    if (!findProgram('timeout', own)) script(join(bin, 'timeout'), timeoutScript);
    // npm puts the programs of the folder that it works in before all others.
    script(npmShell, `PATH=${quoted(bin)}:$PATH exec /bin/sh "$@"`);
    for (const name of ['.zshenv', '.zprofile', '.zshrc', '.zlogin']) files.set(join(zsh, name), zshScript(name, bin));
  }

  const stale = [
    join(bin, 'timeout'),
    ...(await unlessMissing(readdir(runtime), [])).map((name) => join(runtime, name)),
  ];
  await Promise.all([
    mkdir(reports, { recursive: true, mode: 0o700 }),
    ...stale.filter((path) => !files.has(path)).map((path) => rm(path, { force: true })),
    ...[...files].map(async ([path, text]) => {
      if ((await readFile(path, 'utf8').catch(() => '')) !== text) await writeWhole(path, text, { mode: 0o755 });
    }),
  ]);

  return (given: NodeJS.ProcessEnv): NodeJS.ProcessEnv => {
    const { npm_config_prefix: _prefix, npm_config_script_shell: _shell, ZDOTDIR: theirs = '', ...others } = given;
    const forZsh = {
      ZDOTDIR: zsh,
      [personZdotdir]: given[personZdotdir] ?? (theirs && isAppZdotdir(theirs) ? '' : theirs),
    };
    return {
      ...others,
      ...(!isWindows && { ...forZsh, NPM_CONFIG_SCRIPT_SHELL: npmShell }),
      PATH: mergePaths(bin, hasRuntime ? runtime : '', given.PATH),
      NPM_CONFIG_PREFIX: folder,
      ...(npm && files.has(join(runtime, 'npm')) && { npm_execpath: join(npm, 'npm-cli.js') }),
      PYTHONPYCACHEPREFIX: join(folder, 'pycache'),
    };
  };
}
