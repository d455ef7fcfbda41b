/*
 * Puts the shared controls of a track group below one another: when it is heard, its level, its
 * effects and the room it makes for voices. One owner from soundOfGroup feeds the level and the
 * effects, while Room gets a bed put together here from the group and its clips. No `onEvenOut` is
 * passed on, so the effects menu of a group has no entry for it.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import type { TrackGroup } from '../../studio/tracks/audioGroups.ts';
import { spansOf } from '../../studio/tracks/gaps.ts';
import { useChosen } from '../chosen.ts';
import { Effects } from './EffectsSection.tsx';
import { LevelRow } from './LevelRow.tsx';
import { Room } from './RoomSection.tsx';
import { soundOfGroup } from './soundOwner.ts';

/** What all sounds of a group pass through together. */
export function GroupRows({ group }: { group: TrackGroup }) {
  const owner = soundOfGroup(useFilm(), group);
  const { refused } = useChosen();
  // The end of the last clip: clips at 2 for 3 s and at 10 for 4 s give 14. The bed starts at 0
  // and so spans all of them. The group needs at least one clip, as Math.max of nothing is
  // -Infinity.
  const end = Math.max(...group.clips.map(({ start, duration }) => start + duration));
  return (
    <div className="flex flex-col gap-[7px]">
      <div>
        <PropertyRow name="Heard" own>
          <span className="figures text-ink-2">
            {spansOf(group.clips)
              .map(({ start, end }) => `${filmTime(start)} to ${filmTime(end)}`)
              .join(', ')}
          </span>
        </PropertyRow>
        <LevelRow
          owner={owner}
          disabled={refused !== null}
          onCommit={(gain) =>
            void owner.save({ [names.volume]: String(roundForSource(gain)) }, `Volume of ${group.label}`)
          }
        />
      </div>
      <Effects owner={owner} />
      <Room bed={{ ...group, audioGroup: group.id, members: group.clips, start: 0, duration: end }} />
    </div>
  );
}
