/*
 * Offers every seat's face, the wide and nobody as one radio group. Picks are numbers, 'wide' or
 * `null`, while the radios carry string keys, so `pickKey` makes the keys on the way in and
 * `readPick` turns the chosen key back into a pick for `onPick`. The choice itself is held by the
 * parent.
 */
import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { CameraPick, Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { Face } from './Face.tsx';
import { pickKey, readPick } from './cameraPicks.ts';

interface FacePicksProps {
  project: Folder;
  camera: string;
  /** By seat. */
  names: readonly string[];
  /**
   * `undefined` while nobody has answered for this camera; `null` is the answer "No one".
   */
  value: CameraPick | undefined;
  /** What was found out by itself, and nobody has confirmed. */
  guess: CameraPick | undefined;
  onPick: (pick: CameraPick) => void;
}

/** Whom a camera shows: a face, everybody, or no one. The arrows choose. */
export function FacePicks({ camera, guess, names, onPick, project, value }: FacePicksProps) {
  // The position in `names` becomes the seat, so the list has to be complete and in seat order; a
  // filtered list would hand the wrong seat to `onPick`. Three names give seats 0, 1 and 2, then
  // the two fixed options.
  const options: { pick: CameraPick; name: string }[] = [
    ...names.map((name, seat: Seat) => ({ pick: seat, name })),
    { pick: 'wide', name: 'Wide' },
    { pick: null, name: 'No one' },
  ];
  // The two key functions have to undo each other: a pick whose key `readPick` turned into
  // something else would be shown as one choice and reported as another.
  return (
    <RadioGroup
      aria-label={`Who ${camera} shows`}
      value={pickKey(value)}
      onValueChange={(key) => onPick(readPick(key as string))}
      className="mt-1 -ml-[3px] flex flex-wrap gap-1 narrow:gap-0.5"
    >
      {options.map(({ name, pick }) => {
        // "No one" is left out on purpose of the comparison, so a guess of `null` marks no option.
        // An undefined guess matches none either.
        const isGuess = pick !== null && pick === guess;
        return (
          <Tooltip key={pickKey(pick)} label={name}>
            <Radio.Root
              value={pickKey(pick)}
              aria-label={isGuess ? `${name}, Zibbo's match` : name}
              data-guess={isGuess || undefined}
              className="group/face grid size-8 flex-none narrow:size-7 place-items-center rounded-full text-ink-2 transition-colors hover:bg-hover hover:text-ink data-checked:text-ink data-checked:inset-ring-2 data-checked:inset-ring-ink"
            >
              {typeof pick === 'number' ? (
                <Face
                  project={project}
                  seat={pick}
                  name={name}
                  size={24}
                  className="opacity-80 saturate-50 transition-[opacity,filter] group-hover/face:opacity-100 group-data-checked/face:opacity-100 group-data-checked/face:saturate-100"
                />
              ) : (
                <Icon name={pick === 'wide' ? 'users' : 'personOff'} size={16} />
              )}
            </Radio.Root>
          </Tooltip>
        );
      })}
    </RadioGroup>
  );
}
