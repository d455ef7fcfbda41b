import { pageScript } from './pageScript.ts';

let text: Promise<string> | undefined;

/** The runtime as one script. Made once in a process. */
export function runtimeText(): Promise<string> {
  return (text ??= pageScript('core/src/runtime/entry.ts').catch((failure: unknown) => {
    text = undefined;
    throw failure;
  }));
}
