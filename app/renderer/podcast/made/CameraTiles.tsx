/*
 * Shows a tile for each camera with its still and the name picked for it, and marks the one on
 * air. The status supplies rows and seats, the stills come by camera, and the film's position
 * decides who is on air. Each tile is the trigger of a menu whose picks and nudges go to the
 * desktop bridge through `keepAnswer`. All these actions share one `useAct`, so a failure from any
 * tile appears in the single line below the grid.
 */
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { keepAnswer, type DoneStatus } from '../podcastStore.ts';
import { Problem } from '../Told.tsx';
import { useAct } from '../useAct.ts';
import { seatName } from '../lines/peopleLine.ts';
import { CameraLabelMenu } from '../who/CameraLabelMenu.tsx';
import { pickName } from '../who/CameraRowPick.tsx';
import { pickOf, rowName, seatsOf } from '../who/cameraPicks.ts';
import { useStills } from '../who/stills.ts';
import { useOnAir } from './onAir.ts';

/** Who is seen by which camera, and who is on air. Pressing a picture puts a name right. */
export function CameraTiles({ project, status }: { project: Folder; status: DoneStatus }) {
  const { pictures } = useStills(project);
  // The names passed in come from `rowName`, and each tile is later compared by that same
  // function; both have to stay alike or no tile would light up.
  const onAir = useOnAir(status.rows.map((row) => rowName(row, status.people)));
  const { act, problem } = useAct();
  // In the order of the seats. A seat without a person gets its microphone's number, so the second
  // one reads "Mic 2".
  const names = seatsOf(status).map((seat) => seatName(status.people, seat));
  return (
    <>
      <ul aria-label="Cameras" className="grid grid-cols-4 gap-x-1.5 gap-y-1">
        {status.rows.map((row) => {
          // `camera` is the list key, the key of the still and the address for labels and nudges,
          // so it has to be unique among the rows. A `nudgeMs` of 0 is falsy and leaves its line
          // out of the tooltip.
          const { camera, nudgeMs, problems } = row;
          const value = pickOf(row);
          // The match is by name, not by camera: two cameras on the same person are both marked.
          const isAir = onAir !== undefined && rowName(row, status.people) === onAir;
          return (
            <li key={camera} className="min-w-0">
              <CameraLabelMenu
                project={project}
                camera={camera}
                names={names}
                value={value}
                onPick={(pick) =>
                  void act(
                    camera,
                    async () => await keepAnswer(project, desktop.podcast.setLabel(project, camera, pick)),
                  )
                }
                onNudge={(by) =>
                  void act('nudge', () => keepAnswer(project, desktop.podcast.nudge(project, camera, by)))
                }
                trigger={
                  <button
                    type="button"
                    data-podcast-label={camera}
                    data-on-air={isAir || undefined}
                    title={[camera, nudgeMs && `Moved by ${nudgeMs} ms`, ...problems].filter(Boolean).join('\n')}
                    className="block w-full rounded-control text-left text-ink-2 transition-colors hover:text-ink data-on-air:font-strong data-on-air:text-ink"
                  >
                    <PictureTile src={pictures[camera]} className="mb-1 aspect-4/3 rounded-control!" />
                    <span className="flex items-center gap-1.5">
                      {isAir && (
                        <span className="ml-0.5 flex">
                          <LiveDiamond beats={false} />
                          <span className="sr-only">On air: </span>
                        </span>
                      )}
                      <span className="truncate">{pickName(value, names)}</span>
                    </span>
                  </button>
                }
              />
            </li>
          );
        })}
      </ul>
      <Problem>{problem}</Problem>
    </>
  );
}
