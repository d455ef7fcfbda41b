import type { AppWindow } from '@vantora/shell/types.ts';
import { appendFileSync } from 'node:fs';
import type { Quit } from './quit.ts';

const everyMs = 2000;

export interface QuitTraceParts {
  file: string;
  quit: Pick<Quit, 'progress' | 'onMark'>;
  windows: () => AppWindow[];
}

/** Writes down every two seconds how far the quit is, so that one that hangs can be read afterwards. */
export function startQuitTrace({ file, quit, windows }: QuitTraceParts): void {
  const began = Date.now();
  const events: Record<string, string[]> = {};
  for (const window of windows()) {
    const heard = (events[window.id] = [] as string[]);
    for (const name of ['closed', 'hung', 'crashed'] as const) window.on(name, () => heard.push(name));
  }
  const write = (phase = quit.progress.phase) => {
    try {
      const { open: steps, hiddenMs } = quit.progress;
      const open = windows().map(({ id, visible, placed }) => ({ id, visible, ...placed }));
      const line = {
        afterMs: Date.now() - began,
        phase,
        pending: [...steps],
        hiddenMs,
        windowEvents: events,
        windows: open,
      };
      appendFileSync(file, `${JSON.stringify(line)}\n`);
    } catch {
      // A trace must not change what it traces.
    }
  };
  write();
  setInterval(() => write(), everyMs).unref();
  quit.onMark((mark) => mark === 'exiting' && write('will-quit'));
  process.once('exit', (code) => write(`process exit ${code}`));
}
