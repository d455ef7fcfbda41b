import type { Runtime } from '../runtime/runtime.ts';

/** Answers what the page asks of this frame. */
export function startFrame(_page: Window, _runtime: Runtime) {}
