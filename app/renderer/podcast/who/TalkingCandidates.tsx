/*
 * Shows one tile for each person who may own a voice, and a click on a tile picks that seat. Tiles
 * begin with the camera's still, or a blank panel if there is none, and turn into looping video
 * when the clips for the voice arrive. `heard` holds at most one seat, and that tile alone is
 * unmuted.
 */
import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { useMotionPreference } from '../../frame/motionPreference.ts';
import { useStills } from './stills.ts';

interface TalkingCandidatesProps {
  project: Folder;
  voice: number;
  /**
   * Each `camera` is the key for both the still and the clip, so it has to match the names used by
   * `useStills` and `voiceClips`.
   */
  people: readonly { seat: Seat; name: string; camera: string }[];
  onPick: (seat: Seat) => void;
}

/** The same moment on each camera: whoever moves the lips has the voice. The one under the pointer, or in the keys, is heard. */
export function TalkingCandidates({ onPick, people, project, voice }: TalkingCandidatesProps) {
  const { pictures } = useStills(project);
  const isCalm = useMotionPreference() === 'still';
  // Clip sources by camera. `VoiceQuestion` mounts this with the voice as key, so clips of the
  // voice before are not carried over.
  const [clips, setClips] = useState<Record<string, string>>({});
  const [heard, setHeard] = useState<Seat>();
  // `isGone` keeps an answer for an earlier voice or project from replacing the present clips. A
  // failure is only logged: the stills remain and a person can still be picked.
  useEffect(() => {
    let isGone = false;
    desktop.podcast.voiceClips(project, voice).then(
      (found) => isGone || setClips(Object.fromEntries(found.map(({ camera, src }) => [camera, src]))),
      (failure: unknown) => console.warn('[podcast] no clips of this voice:', failure),
    );
    return () => {
      isGone = true;
    };
  }, [project, voice]);

  return (
    <div className="mb-1.5 grid grid-cols-2 gap-2">
      {people.map(({ camera, name, seat }) => {
        const isHeard = heard === seat;
        // Focus does the same as the pointer, so the clips can be compared by keyboard as well.
        // With calm motion, `autoPlay` is set just for the tile being heard.
        const hearing = { onPointerEnter: () => setHeard(seat), onFocus: () => setHeard(seat) };
        const quiet = { onPointerLeave: () => setHeard(undefined), onBlur: () => setHeard(undefined) };
        const look = 'mb-1 aspect-16/10 w-full rounded-panel bg-sunk object-cover';
        return (
          <button
            key={seat}
            type="button"
            aria-label={`${name} is talking`}
            onClick={() => onPick(seat)}
            {...hearing}
            {...quiet}
            className="group/cand min-w-0 rounded-panel text-left [&>:first-child]:outline-offset-[1.5px] [&>:first-child]:hover:outline-2 [&>:first-child]:hover:outline-ink"
          >
            {clips[camera] ? (
              <video
                src={clips[camera]}
                poster={pictures[camera]}
                muted={!isHeard}
                autoPlay={!isCalm || isHeard}
                loop
                playsInline
                className={look}
              />
            ) : pictures[camera] ? (
              <img src={pictures[camera]} alt="" draggable={false} className={look} />
            ) : (
              <span className={`block ${look}`} />
            )}
            <span className="block truncate">{name}</span>
          </button>
        );
      })}
    </div>
  );
}
