/*
 * Keeps named values for a composition and answers the host after each change. `set` and `clear`
 * alter the shared `values` first and then dispatch the event, so a listener already sees the new
 * state.
 */
import type { PreviewCommands } from '@vantora/studio-contracts/preview/messages.ts';
import type { Post } from './bridge.ts';

/** Data that a host hands to the composition by name. Scripts read `__vna.data` and hear the event "vna-runtime-data". */
export function createRuntimeData(page: Window, post: Post) {
  const values: Record<string, unknown> = {};
  const tell = (channel: string, requestId: number) => {
    let error: string | undefined;
    try {
      page.dispatchEvent(new CustomEvent('vna-runtime-data', { detail: { channel, value: values[channel] } }));
    } catch (failure) {
      error = String(failure);
    }
    // `error` is left out altogether unless something was caught.
    post('runtime-data-applied', { channel, requestId, ...(error && { error }) });
  };
  return {
    values,
    set({ channel, requestId, value }: PreviewCommands['set-runtime-data']) {
      values[channel] = value;
      tell(channel, requestId);
    },
    clear({ channel, requestId }: PreviewCommands['clear-runtime-data']) {
      // The event that follows carries `undefined` as its value.
      delete values[channel];
      tell(channel, requestId);
    },
  };
}
