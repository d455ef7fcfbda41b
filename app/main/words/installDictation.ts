/*
 * Turns a spoken request into text through the person's account, with at most one current
 * recording per page. `running` holds the controller of each page's latest request; a new request,
 * a cancel from the page or the app's quitting aborts it. Every attempt that gets past the check
 * of its bytes ends in one `desktop_dictation` report, whatever its outcome.
 */
import type { dictationBridge } from '@vantora/studio-contracts/bridge/areas/dictation.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ReportFields } from '@vantora/system/reports/record.ts';
import { track } from '@vantora/system/reports/track.ts';
import { transcribeDictation } from '@vantora/words/dictation/transcribeDictation.ts';
import type { Host } from '../host.ts';

const surfaces = ['home', 'chat', 'comment'];
/**
 * A tab is known by its session and other senders by their window, so two tabs in one window do
 * not cancel each other.
 */
const pageOf = ({ sender }: CallEvent) => (sender.kind === 'tab' ? sender.sessionId : sender.windowId);

/** Speaking a request instead of typing it. */
export function installDictation(host: Host): void {
  const { handlers, joints, quit } = host;
  const running = new Map<string, AbortController>();
  quit.step('work', 'dictation', () => {
    for (const stop of running.values()) stop.abort();
  });

  handlers.add({
    'dictation:isThere': () => joints.ask('account') !== undefined,
    async 'dictation:transcribe'(event, { bytes, surface }) {
      if (!(bytes instanceof Uint8Array)) throw new Refusal("This recording couldn't be read. Record again.");
      const page = pageOf(event);
      const stop = new AbortController();
      // A second recording from the same page replaces the first, which then ends as cancelled.
      running.get(page)?.abort();
      running.set(page, stop);
      const began = performance.now();
      // The same object goes to `transcribeDictation` and into the report, so figures added to it
      // there are reported even after a failure. Unknown surfaces become `other`.
      const metrics: ReportFields = { surface: surfaces.includes(surface) ? surface : 'other' };
      let outcome = 'failed';
      try {
        const said = await transcribeDictation(
          {
            // The account is asked for at the moment of use, so signing in or out after the start
            // of the app takes effect.
            access: async () => joints.ask('account')?.access(),
            who: () => joints.ask('account')?.payer(),
            signal: AbortSignal.any([stop.signal, event.signal]),
            metrics,
          },
          bytes,
        );
        outcome = 'done';
        return said;
      } catch (failure) {
        // Looks at the page's own controller only. If just `event.signal` has ended the call, the
        // outcome stays `failed`.
        if (stop.signal.aborted) outcome = 'cancelled';
        throw failure;
      } finally {
        // A replaced request finishes after its successor has registered. Without this comparison
        // it would delete the newer controller, and cancel would no longer reach the running one.
        if (running.get(page) === stop) running.delete(page);
        // For other outcomes this is `false`, which adds no field when spread.
        const why = outcome === 'cancelled' && { cancel_reason: String(stop.signal.reason) };
        track('desktop_dictation', {
          outcome,
          ...why,
          ...metrics,
          total_ms: Math.round(performance.now() - began),
        });
      }
    },
    'dictation:cancel': (event, reason) =>
      running.get(pageOf(event))?.abort(reason === 'button' || reason === 'escape' ? reason : 'other'),
  } satisfies Handlers<typeof dictationBridge>);
}
