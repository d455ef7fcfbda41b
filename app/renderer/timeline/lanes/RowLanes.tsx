/*
 * Renders the lanes that hang below a row of clips or below a group of sounds, each as a head with
 * its name beside a track of envelopes or keyframes. Times inside a clip are turned into film time
 * here, for the head's arrows, which seek the player. A group's envelope is on the film's clock
 * already, so its times go to the head as they are. The data-timeline-lane attribute on each lane
 * is what keyboard travel between keyframes looks for.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { clipLook } from '@vantora/kit/pieces/clipLook.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { kindOf } from '../../studio/tracks/clipKind.ts';
import type { TrackGroup } from '../../studio/tracks/audioGroups.ts';
import { groupKey, LANE_HEIGHTS, type RowLane } from '../../studio/tracks/clipLanes.ts';
import { EnvelopeLane } from './EnvelopeLane.tsx';
import { KeyframeLane } from './KeyframeLane.tsx';
import { ownerOfClip, ownerOfGroup } from './laneOwner.ts';
import { useOpenLanes } from './openLanes.ts';

export const lanesId = (row: number) => `timeline-lanes-${row}`;

/** What changes over time in a row's open clips. It hangs on them without a gap. */
export function RowLanes({ row, lanes }: { row: number; lanes: readonly RowLane[] }) {
  const film = useFilm();
  // One lane can hold entries of several clips, each drawn at its own clip's place. Behind
  // keyframes a faint body shows how far the clip reaches; an envelope lane gets its owner
  // instead.
  const all = lanes.map((lane) => (
    <div key={lane.id} role="row" data-timeline-lane={lane.id} className="flex" style={{ height: lane.height }}>
      <LaneHead name={lane.name} times={timesOf(lane)} />
      <div className="relative flex-1 bg-sunk">
        {lane.entries.map(({ clip, lane: own }) =>
          own.kind === 'envelope' ? (
            <EnvelopeLane key={keyOf(clip)} owner={ownerOfClip(film, clip)} lane={own} />
          ) : (
            <div key={keyOf(clip)} className={`contents ${clipLook[kindOf(clip)].edge}`}>
              <i
                className={`absolute inset-y-0 opacity-45 ${clipLook[kindOf(clip)].body}`}
                style={{
                  left: `calc(var(--pps) * ${clip.start} * 1px)`,
                  width: `calc(var(--pps) * ${clip.duration} * 1px)`,
                }}
              />
              <KeyframeLane clip={clip} lane={own} />
            </div>
          ),
        )}
      </div>
    </div>
  ));
  // A row without lanes leaves no empty rowgroup behind.
  return (
    all.length > 0 && (
      <div role="rowgroup" id={lanesId(row)}>
        {all}
      </div>
    )
  );
}

/** What changes over the film's time for a whole group of sounds; it hangs on the group's head. */
export function GroupLanes({ group }: { group: TrackGroup }) {
  const film = useFilm();
  // Undefined while the group has no open lanes, and then nothing is drawn.
  const lanes = useOpenLanes((open) => open.lanes.get(groupKey(group.id)));
  return lanes?.map((lane) => {
    if (lane.kind !== 'envelope') return null;
    const times = lane.points.map(({ t }) => t);
    return (
      <div
        key={lane.id}
        role="row"
        data-timeline-lane={`${group.id} ${lane.id}`}
        className="flex"
        style={{ height: LANE_HEIGHTS.envelope }}
      >
        <LaneHead name={lane.name} times={times} />
        <div className="relative flex-1 bg-sunk">
          <EnvelopeLane owner={ownerOfGroup(film, group)} lane={lane} />
        </div>
      </div>
    );
  });
}

/**
 * For a clip that starts at 10 and lasts 4, a marker at 25 percent gives 11 and an envelope point
 * at 1.5 gives 11.5. The times are not sorted across clips, which the arrows do not need, as they
 * take a maximum and a minimum.
 */
function timesOf({ entries }: RowLane): Seconds[] {
  return entries.flatMap(({ clip, lane }) =>
    lane.kind === 'keyframes'
      ? lane.markers.map(({ percentage }) => clip.start + (percentage / 100) * clip.duration)
      : lane.points.map(({ t }) => clip.start + t),
  );
}

/** The arrows beside a lane's name take the playhead from keyframe to keyframe. */
function LaneHead({ name, times }: { name: string; times: readonly Seconds[] }) {
  const { player } = useFilm();
  // The playhead never passes through React: where it is counts when somebody comes to the arrows.
  const [now, setNow] = useState(0);
  // Runs when the pointer enters or focus arrives, so the arrows are worked out from a fresh time
  // before they are pressed.
  const look = () => setNow(player.playhead.time());
  // With keyframes at 1, 2 and 4 and the playhead at 2, the arrows lead to 1 and 4; the
  // millisecond of slack keeps the one at 2 from being its own neighbour. With none on a side, the
  // result is infinite and disables that arrow.
  const steps = [
    {
      sign: 'chevronLeft',
      label: `Previous ${name} keyframe`,
      to: Math.max(...times.filter((time) => time < now - 0.001)),
    },
    {
      sign: 'chevronRight',
      label: `Next ${name} keyframe`,
      to: Math.min(...times.filter((time) => time > now + 0.001)),
    },
  ] as const;
  return (
    <div
      role="rowheader"
      onPointerEnter={look}
      onFocus={look}
      className="group/lane sticky left-0 z-5 flex w-(--headers) flex-none items-center bg-ground pr-1.5 pl-[29px] text-micro text-ink-2 narrow:pl-5"
    >
      <span className="flex-1 truncate">{name}</span>
      {times.length > 0 && (
        <span className="absolute right-1.5 flex bg-ground opacity-0 group-focus-within/lane:opacity-100 group-hover/lane:opacity-100">
          {steps.map(({ sign, label, to }) => (
            <IconButton
              key={sign}
              size="mini"
              hint={false}
              label={label}
              disabled={!Number.isFinite(to)}
              onClick={() => {
                player.seek(to);
                // Without this a second press would lead to the same keyframe, since the pointer
                // has not entered anew.
                setNow(to);
              }}
            >
              <Icon name={sign} size={12} />
            </IconButton>
          ))}
        </span>
      )}
    </div>
  );
}
