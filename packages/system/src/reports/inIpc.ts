import { during } from './openSteps.ts';

/** Runs the handler of a call that a page made. */
export function inIpc<Result>(channel: string, handler: () => Result): Result {
  return during('ipc', channel, handler);
}
