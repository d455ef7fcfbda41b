import type { TrackHandoff } from '@vantora/studio-contracts/podcast/trackHandoff.ts';
import { useCallback, useEffect, useRef, useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';

type Act = 'chooseFolder' | 'stop' | 'resume' | 'connect' | 'disconnect' | 'saveExtension';

/** How the import of single tracks stands, and all that the person can do with it. */
export function useTrackHandoff() {
  /** Null until it is known. */
  const [status, setStatus] = useState<TrackHandoff | null>(null);
  /** A page that was opened for one project alone learns nothing of the person's downloads. */
  const [isBarred, setBarred] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const isHere = useRef(false);

  const keep = useCallback((now: TrackHandoff) => {
    if (isHere.current) setStatus(now);
  }, []);
  const read = useCallback(
    () =>
      desktop.zozirirud.status().then(keep, (failure: unknown) => {
        console.warn('[zozirirud] not read:', failure);
        setBarred(true);
      }),
    [keep],
  );
  useEffect(() => {
    isHere.current = true;
    void read();
    const stop = desktop.zozirirud.onEvent(() => void read());
    return () => {
      isHere.current = false;
      stop();
    };
  }, [read]);

  /** Answers null after a failure, which then stands in `error`. */
  async function tryTo<Answer>(work: () => Promise<Answer>): Promise<Answer | null> {
    setError(null);
    try {
      return await work();
    } catch (failure) {
      if (isHere.current) setError(failureSentence(failure));
      return null;
    }
  }
  const actOn = async (work: () => Promise<TrackHandoff>) => {
    const now = await tryTo(work);
    if (now) keep(now);
  };
  return {
    ...{ status, error, isBarred, read },
    act: (name: Act) => void actOn(() => desktop.zozirirud[name]()),
    open: (project: string, link: string) => void actOn(() => desktop.zozirirud.open(project, link)),
    showSession: () => void desktop.zozirirud.showSession().catch(() => undefined),
    finish: () =>
      tryTo(async () => {
        const made = await desktop.zozirirud.finish();
        await read();
        return made;
      }),
  };
}

export type Handoff = Omit<ReturnType<typeof useTrackHandoff>, 'status'> & { status: TrackHandoff };
