// Puts what is missing on a bare machine with Node: packages, browser, FFmpeg, dialog tools. Imports nothing of npm.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const root = join(import.meta.dirname, '..');

/** What Linux needs from its package manager: any one of `programs` will do. `forTests` is not asked of film makers. */
const tools = [
  {
    programs: ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge-stable'],
    debian: 'chromium',
    why: 'the browser that draws the windows',
    needed: true,
  },
  { programs: ['chromium-headless-shell'], debian: 'chromium-headless-shell', why: 'the browser that renders films' },
  { programs: ['ffmpeg'], debian: 'ffmpeg', why: 'sound and picture files' },
  { programs: ['zenity'], debian: 'zenity', why: 'the dialogs that choose files' },
  { programs: ['notify-send'], debian: 'libnotify-bin', why: 'notices' },
  { programs: ['xdg-open'], debian: 'xdg-utils', why: 'links' },
  { programs: ['Xvfb'], debian: 'xvfb', why: 'windows without a screen', forTests: true },
  { programs: ['openbox'], debian: 'openbox', why: 'windows without a screen', forTests: true },
  { programs: ['xdotool'], debian: 'xdotool', why: 'what windows say of themselves', forTests: true },
];

/**
 * `accessSync` throws when the file is absent or may not be executed, and the search then goes on
 * in the next folder of PATH.
 */
const onPath = (program) =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, program), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });

/**
 * Ends the process, so callers need no `return` after it: the lines below them run only when all
 * went well.
 */
function stopWith(sentence) {
  console.error(sentence);
  process.exit(1);
}

/**
 * Answers true only for exit code 0. A program that could not be started has the status null and
 * counts as failed.
 */
function run(program, args, environment = {}) {
  // Its words go to the error stream, so that what a command answers stays alone on standard output.
  return (
    spawnSync(program, args, {
      cwd: root,
      stdio: ['ignore', 2, 2],
      shell: process.platform === 'win32',
      env: { ...process.env, ...environment },
    }).status === 0
  );
}

function installPackages() {
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .update(process.version)
    .digest('hex');
  // The mark holds a hash of the lock file and the Node version, so a change of either installs
  // again.
  const mark = join(root, 'node_modules', '.installed-for');
  if (existsSync(mark) && readFileSync(mark, 'utf8') === wanted) return;
  console.error('Installing packages. The first time takes about a minute.');
  // `ci` would empty the folder below a copy of the app that is running.
  const how = existsSync(join(root, 'node_modules')) ? 'install' : 'ci';
  if (!run('npm', [how, '--no-audit', '--no-fund', '--loglevel=error'], { ONNXRUNTIME_NODE_INSTALL: 'skip' }))
    stopWith('The packages could not be installed. Check the network connection and start again.');
  // Written only after npm succeeded. Before that, a failed install would pass for a finished one
  // at the next start.
  writeFileSync(mark, wanted);
}

function installTools(forTests) {
  if (process.platform !== 'linux') return;
  // One program of a tool's list is enough: with google-chrome on PATH, chromium is not missing.
  const missing = tools.filter((tool) => (forTests || !tool.forTests) && !tool.programs.some(onPath));
  if (missing.length === 0) return;
  const names = missing.map((tool) => tool.debian);
  // Root needs no sudo. For others `-n` makes sudo fail instead of asking for a password, which
  // nobody could type as standard input is closed to it.
  const rights = process.getuid?.() === 0 ? [] : ['sudo', '-n'];
  const mayInstall =
    onPath('apt-get') && (rights.length === 0 || spawnSync('sudo', ['-n', 'true'], { stdio: 'ignore' }).status === 0);
  if (mayInstall) {
    console.error(`Installing ${names.join(', ')}.`);
    // The first item becomes the program and the rest its arguments: "apt-get update -qq" for
    // root, "sudo -n apt-get update -qq" for others.
    const apt = (...args) =>
      run([...rights, 'apt-get'][0], [...rights, 'apt-get', ...args].slice(1), { DEBIAN_FRONTEND: 'noninteractive' });
    apt('update', '-qq');
    apt('install', '-y', '-qq', '--no-install-recommends', ...names);
  }
  // The answers of apt are not looked at. Searching PATH again decides, and also covers the case
  // where nothing could be installed.
  const still = missing.filter((tool) => !tool.programs.some(onPath));
  if (still.length === 0) return;
  const sentence = `Missing: ${still.map((tool) => `${tool.debian} (${tool.why})`).join(', ')}. Install with: sudo apt-get install ${still.map((tool) => tool.debian).join(' ')}`;
  // Only a tool marked `needed` ends the start. Without zenity the sentence is printed and the
  // start goes on; without any browser of the first entry it stops.
  if (still.some((tool) => tool.needed)) stopWith(sentence);
  console.error(sentence);
}

export function installMissing({ forTests = false } = {}) {
  // 20.18 is refused, 20.19 and 22.0 pass: the minor number counts for major 20 alone.
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19))
    stopWith(`Vantora needs Node 20.19 or newer; this is ${process.version}. Get it from nodejs.org.`);
  installPackages();
  installTools(forTests);
}
