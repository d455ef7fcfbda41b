/*
 * Asks the desktop who speaks in a recording and holds the answer, or the failure as a sentence,
 * with a way to ask again.
 */
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';

type Heard = Awaited<ReturnType<typeof desktop.voices.speakers>> | { failure: string };

/** Who speaks in a recording; undefined while it is listened to. */
export function useSpeakers(project: Folder, recording: ProjectPath): { heard: Heard | undefined; again: () => void } {
  const [heard, setHeard] = useState<Heard>();
  const [turn, setTurn] = useState(0);
  useEffect(() => {
    // Each run of the effect has its own flag, so an answer to an earlier question cannot
    // overwrite a newer one.
    let late = false;
    desktop.voices.speakers(project, recording).then(
      (answer) => late || setHeard(answer),
      (failure: unknown) => late || setHeard({ failure: failureSentence(failure) }),
    );
    return () => {
      late = true;
    };
  }, [project, recording, turn]);
  return {
    heard,
    again() {
      setHeard(undefined);
      // A changed turn is what makes the effect run again.
      setTurn(turn + 1);
    },
  };
}
