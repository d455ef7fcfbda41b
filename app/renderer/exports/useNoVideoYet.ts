import { type ProjectAnswer, projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { useEffect, useState } from 'react';

const askEveryMs = 3000;

/** True while a project holds only its starting title; asked again until there is a film, and the agent that makes it is done. */
export function useNoVideoYet(projectId: string, agentWorks: boolean): boolean {
  const [isEmpty, setEmpty] = useState(false);
  const [wasShown, setShown] = useState(false);
  const shows = isEmpty || (wasShown && agentWorks);
  if (shows !== wasShown) setShown(shows);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const asking = new AbortController();
    const ask = async () => {
      const answer = await fetch(projectAddress(projectId, 'video-yet'), { signal: asking.signal });
      const { noVideoYet } = (await answer.json()) as ProjectAnswer<'video-yet'>;
      setEmpty(noVideoYet === true);
      if (noVideoYet) timer = setTimeout(look, askEveryMs);
    };
    const look = () => void ask().catch(() => asking.signal.aborted || setEmpty(false));
    look();
    return () => {
      asking.abort();
      clearTimeout(timer);
    };
  }, [projectId]);
  return shows;
}
