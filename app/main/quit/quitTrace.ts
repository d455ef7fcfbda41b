import type { AppWindow } from '@vantora/shell/types.ts';
import { appendFileSync } from 'node:fs';
import type { QuitProgress } from './quit.ts';

const everyMs = 2000;

export interface QuitTraceParts {
  file: string;
  progress: () => QuitProgress;
  windows: () => AppWindow[];
}

/** Writes down every two seconds how far the quit is, so that one that hangs can be read afterwards. */
export function startQuitTrace({ file, progress, windows }: QuitTraceParts): void {
  const began = Date.now();
  const events: Record<string, string[]> = {};
  for (const window of windows()) {
    const heard = (events[window.id] = [] as string[]);
    for (const name of ['closed', 'hung', 'crashed'] as const) window.on(name, () => heard.push(name));
  }
  const write = (phase = progress().phase) => {
    const { open: steps, hiddenMs } = progress();
    const open = windows().map(({ id, visible, placed }) => ({ id, visible, ...placed }));
    const line = {
      afterMs: Date.now() - began,
      phase,
      pending: [...steps],
      hiddenMs,
      windowEvents: events,
      windows: open,
    };
    try {
      appendFileSync(file, `${JSON.stringify(line)}\n`);
    } catch {
      // A trace must not change what it traces.
    }
  };
  write();
  setInterval(() => write(), everyMs).unref();
  process.once('exit', (code) => write(`process exit ${code}`));
}
