/*
 * Polls the connection status for as long as the component using it is mounted. Each answer, good
 * or bad, schedules the next question, so two never overlap within one turn. A refresh begins a
 * new turn: the old timer is dropped, a late answer is ignored, and the status is asked for at
 * once.
 */
import { useEffect, useState } from 'react';
import { relativeTime } from '../../frame/relativeTime.ts';
import { failureSentence } from '../../frame/reports.ts';
import { withoutKey } from './withoutKey.ts';

export type ConnectionStatus = Awaited<ReturnType<typeof desktop.mcp.status>>;
export type ConnectResult = Awaited<ReturnType<typeof desktop.mcp.connect>>;

/**
 * Counted from the answer, not from the question: an answer that takes 2 seconds makes the next
 * question come 7 seconds after the last.
 */
const pauseMs = 5_000;

/** How the chat apps stand with this one, asked again and again while somebody looks at it. */
export function useConnectionStatus() {
  const [status, setStatus] = useState<ConnectionStatus>();
  const [error, setError] = useState<string>();
  const [turn, setTurn] = useState(0);

  useEffect(() => {
    let isLatest = true;
    let next: ReturnType<typeof setTimeout> | undefined;
    const take = (told: () => void) => {
      // Returning before the timer is set also ends the old chain, which clearTimeout alone could
      // not do while a question is still open.
      if (!isLatest) return;
      told();
      next = setTimeout(ask, pauseMs);
    };
    function ask() {
      desktop.mcp.status().then(
        (answer) =>
          take(() => {
            setStatus(answer);
            // A good answer removes the error, while a failed one leaves the last known status in
            // place.
            setError(undefined);
          }),
        (failure: unknown) => take(() => setError(withoutKey(failureSentence(failure)))),
      );
    }
    ask();
    return () => {
      isLatest = false;
      clearTimeout(next);
    };
  }, [turn]);

  const activity = status?.lastUsedAt ? `An agent used ${status.app} ${relativeTime(status.lastUsedAt)}` : null;
  return { status, activity, error, refresh: () => setTurn((before) => before + 1) };
}
