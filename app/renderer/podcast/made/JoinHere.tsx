import { Button } from '@vantora/kit/controls/Button.tsx';
import type { EpisodeJoin } from '@vantora/studio-contracts/bridge/areas/podcast/cut.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { Problem } from '../Told.tsx';
import { useAct } from '../useAct.ts';
import { usePlaceAt } from './onAir.ts';

/** Seconds around a blended cut in which the person means that one. */
const NEAR = 0.6;

/** Where the film stands at a cut that was blended, it can be a hard one again. `revision`: changes with the cuts. */
export function JoinHere({ project, revision }: { project: Folder; revision: string }) {
  const [joins, setJoins] = useState<readonly EpisodeJoin[]>([]);
  const { act, busy, problem } = useAct();
  useEffect(() => {
    let isGone = false;
    desktop.podcast.joins(project).then(
      (found) => isGone || setJoins(found ?? []),
      () => undefined,
    );
    return () => {
      isGone = true;
    };
  }, [project, revision]);
  const key = usePlaceAt(
    (time) => joins.find(({ at, duration }) => time > at - NEAR && time < at + duration + NEAR)?.key,
  );
  if (key === undefined) return <Problem>{problem}</Problem>;
  return (
    <p data-podcast-join={key} className="mb-2 flex items-center gap-2 text-ink-2">
      <span className="flex-1">{problem ?? 'The cut here is blended.'}</span>
      <Button
        size="tool"
        kind="line"
        busy={busy !== null}
        onClick={() =>
          void act('hard', () => desktop.podcast.unjoin(project, key), {
            after: () => setJoins((all) => all.filter((join) => join.key !== key)),
          })
        }
      >
        Make it hard
      </Button>
    </p>
  );
}
