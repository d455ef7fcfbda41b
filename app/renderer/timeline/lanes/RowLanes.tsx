import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { clipLook } from '@vantora/kit/pieces/clipLook.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { kindOf } from '../../studio/tracks/clipKind.ts';
import type { RowLane } from '../../studio/tracks/clipLanes.ts';
import { EnvelopeLane } from './EnvelopeLane.tsx';
import { KeyframeLane } from './KeyframeLane.tsx';

/** What changes over time in a row's open clips. It hangs on them without a gap. */
export function RowLanes({ lanes }: { lanes: readonly RowLane[] }) {
  return lanes.map((lane) => (
    <div key={lane.id} role="row" data-timeline-lane={lane.id} className="flex" style={{ height: lane.height }}>
      <LaneHead lane={lane} />
      <div className="relative flex-1 bg-sunk">
        {lane.entries.map(({ clip, lane: own }) =>
          own.kind === 'envelope' ? (
            <EnvelopeLane key={keyOf(clip)} clip={clip} lane={own} />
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
}

/** The arrows beside a lane's name take the playhead from keyframe to keyframe. */
function LaneHead({ lane: { name, entries } }: { lane: RowLane }) {
  const { player } = useFilm();
  const times = entries.flatMap(({ clip, lane }) =>
    lane.kind === 'keyframes'
      ? lane.markers.map(({ percentage }) => clip.start + (percentage / 100) * clip.duration)
      : lane.points.map(({ t }) => clip.start + t),
  );
  const go = (to: number | undefined) => to !== undefined && player.seek(to);
  const steps = [
    {
      sign: 'chevronLeft',
      label: `Previous ${name} keyframe`,
      at: () => Math.max(...times.filter((time) => time < player.playhead.time() - 0.001)),
    },
    {
      sign: 'chevronRight',
      label: `Next ${name} keyframe`,
      at: () => Math.min(...times.filter((time) => time > player.playhead.time() + 0.001)),
    },
  ] as const;
  return (
    <div
      role="rowheader"
      className="group/lane sticky left-0 z-5 flex w-(--headers) flex-none items-center bg-ground pr-1.5 pl-[29px] text-micro text-ink-2 narrow:pl-5"
    >
      <span className="flex-1 truncate">{name}</span>
      {times.length > 0 && (
        <span className="absolute right-1.5 flex bg-ground opacity-0 group-focus-within/lane:opacity-100 group-hover/lane:opacity-100">
          {steps.map(({ sign, label, at }) => (
            <IconButton
              key={sign}
              size="mini"
              hint={false}
              label={label}
              onClick={() => {
                const time = at();
                go(Number.isFinite(time) ? time : undefined);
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
