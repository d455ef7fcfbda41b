import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';

declare global {
  /** The main process, as pages reach it. The shell puts it into app windows, `installBrowserBridge` into browser tabs. */
  var desktop: Desktop;
}

/** A plain browser page without a link's code has no way to the main process. */
export function hasBridge(): boolean {
  return 'desktop' in globalThis && Boolean(globalThis.desktop);
}
