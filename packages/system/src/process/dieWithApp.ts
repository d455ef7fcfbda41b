import { type ChildProcess, spawn } from 'node:child_process';

/**
 * Children must not outlive the app, however it ends: a crash or a hard kill runs no code of ours. A small shell
 * holds the list of process groups and ends them when its input closes, which the system does for a dead app.
 * On Windows the runtime's own job object does the same.
 */
const guardScript = `
trap '' HUP INT TERM
groups=' '
while read -r sign group; do
  case $sign in
    +) groups="$groups$group " ;;
    -) groups="\${groups%% $group *} \${groups#* $group }" ;;
  esac
done
case $groups in *[0-9]*) ;; *) exit 0 ;; esac
for group in $groups; do kill -s TERM -- "-$group"; done 2>/dev/null
sleep 2
for group in $groups; do kill -s KILL -- "-$group"; done 2>/dev/null
`;

const groups = new Set<number>();
/** Groups whose leader has ended, but not all that it started. */
const leaderless = new Set<number>();
let guard: ChildProcess | undefined;
let sweeping: NodeJS.Timeout | undefined;

/** `leader` heads a process group of its own. Call the answer as soon as it has ended. */
export function dieWithApp(leader: number): () => void {
  if (process.platform === 'win32') return () => {};
  groups.add(leader);
  if (guard) tell(`+ ${leader}`);
  else startGuard();
  return () => {
    leaderless.add(leader);
    sweep();
  };
}

/** An id may be given out again once its group is empty, so that must be noticed soon. */
function sweep() {
  for (const group of leaderless) {
    if (groupLives(group)) continue;
    leaderless.delete(group);
    groups.delete(group);
    tell(`- ${group}`);
  }
  clearTimeout(sweeping);
  if (leaderless.size) sweeping = setTimeout(sweep, 2000).unref();
}

function groupLives(group: number) {
  try {
    return process.kill(-group, 0);
  } catch {
    return false;
  }
}

function tell(line: string) {
  guard?.stdin?.write(`${line}\n`);
}

function startGuard() {
  const started = spawn('/bin/sh', ['-c', guardScript], {
    detached: true,
    cwd: '/',
    env: { PATH: '/usr/bin:/bin' },
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  const forget = () => {
    if (guard === started) guard = undefined;
  };
  started.on('error', forget).on('exit', forget);
  started.stdin.on('error', forget);
  started.unref();
  (started.stdin as unknown as { unref(): void }).unref();
  guard = started;
  for (const group of groups) tell(`+ ${group}`);
}
