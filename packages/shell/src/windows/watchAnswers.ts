/*
 * Asks the page for a trivial evaluation on a timer and reports when it hangs, answers again or
 * crashes.
 */
import type { Session } from '@vantora/browser/client.ts';
import { within } from '@vantora/browser/page.ts';

import type { WindowEvents } from '../types.ts';

const askEveryMs = 3000;
const patienceMs = 5000;

/** The browser does not tell of a page that hangs, so it is asked. */
export function watchAnswers(
  session: Session,
  tell: (name: 'crashed' | 'hung' | 'answering', value: WindowEvents['hung']) => void,
) {
  let hung = false;
  let asking = false;
  const timer = setInterval(() => {
    if (asking) return;
    asking = true;
    const answer = session.send('Runtime.evaluate', { expression: '0' });
    const say = (now: boolean) => {
      if (hung === now || session.gone.aborted) return;
      hung = now;
      tell(hung ? 'hung' : 'answering', undefined);
    };
    // Missing the deadline reports the hang, yet the same answer is still awaited, so a late one
    // reports recovery. Until it settles, `asking` keeps further questions from piling up.
    within(answer, patienceMs, '')
      .catch(() => say(true))
      .then(() => answer)
      .then(() => say(false))
      .catch(() => {})
      .finally(() => (asking = false));
  }, askEveryMs).unref();
  session.on('Inspector.targetCrashed', () => tell('crashed', undefined));
  return () => clearInterval(timer);
}
