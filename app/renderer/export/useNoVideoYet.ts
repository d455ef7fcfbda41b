/*
 * Asks whether a project still has no video, and asks again three seconds after each yes. Any
 * other answer ends the asking, and so does a failed request, which leaves the last value
 * standing.
 */
import { useEffect, useState } from 'react';

const askEveryMs = 3000;

/** True while a project holds only its starting title; asked again until there is a film. */
export function useNoVideoYet(projectId: string): boolean {
  const [isEmpty, setEmpty] = useState(false);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const asking = new AbortController();
    const ask = async () => {
      const answer = await fetch(`/api/projects/${encodeURIComponent(projectId)}/video-yet`, { signal: asking.signal });
      const { noVideoYet } = (await answer.json()) as { noVideoYet?: boolean };
      setEmpty(noVideoYet === true);
      if (noVideoYet) timer = setTimeout(() => void ask().catch(() => {}), askEveryMs);
    };
    ask().catch(() => {});
    return () => {
      // Either a request or a timer may be pending here, so both are ended.
      asking.abort();
      clearTimeout(timer);
    };
  }, [projectId]);
  return isEmpty;
}
