import { startChild } from '@vantora/system/process/startChild.ts';

import type { Off } from '../types.ts';

/** Keeps the computer from falling asleep while the answer is not called; the screen may go dark. */
export function keepAwake(appName: string, why: string): Off {
  const holder = startHolder(appName, why);
  return () => void holder.end(0);
}

function startHolder(appName: string, why: string) {
  switch (process.platform) {
    case 'darwin':
      return startChild('caffeinate', ['-i'], { stderr: 'ignore' });
    case 'win32': {
      const script = `$k = Add-Type -Name Power -Namespace Shell -PassThru -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'; while ($true) { [void]$k::SetThreadExecutionState(1); Start-Sleep 30 }`;
      return startChild('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', script], { stderr: 'ignore' });
    }
    default:
      return startChild(
        'systemd-inhibit',
        ['--what=idle:sleep', `--who=${appName}`, `--why=${why}`, 'sleep', 'infinity'],
        { stderr: 'ignore' },
      );
  }
}

const tickMs = 5000;
/** More than any pause of a busy computer. */
const sleptMs = 30_000;

/** The wall clock jumps over the time that the computer slept, on every system. */
export function onWake(hear: () => void): Off {
  let last = Date.now();
  const timer = setInterval(() => {
    const slept = Date.now() - last > tickMs + sleptMs;
    last = Date.now();
    if (slept) hear();
  }, tickMs).unref();
  return () => clearInterval(timer);
}
