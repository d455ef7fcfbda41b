/*
 * Shows one camera of the recording as a list item: its still, its name, the current answer in
 * words and the faces to choose from. The answer lives in the parent, comes in as `value` and goes
 * back through `onPick`, so nothing is stored here.
 */
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import type { CameraPick, CameraRow } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pickOf } from './cameraPicks.ts';
import { FacePicks } from './FacePicks.tsx';
import { useStills } from './stills.ts';

interface CameraRowPickProps {
  project: Folder;
  row: CameraRow;
  names: readonly string[];
  value: CameraPick | undefined;
  onPick: (pick: CameraPick) => void;
}

/**
 * `undefined` means not answered yet, while `null` is the answer that nobody is shown, so the two
 * must stay apart. A seat without an entry in `names` falls back to its number: seat 2 becomes
 * "Mic 3".
 */
export const pickName = (pick: CameraPick | undefined, names: readonly string[]): string =>
  pick === undefined
    ? 'Who is it?'
    : pick === null
      ? 'No one'
      : pick === 'wide'
        ? 'Wide'
        : (names[pick] ?? `Mic ${pick + 1}`);

/** One camera with its picture, and the faces that it could show. */
export function CameraRowPick({ names, onPick, project, row, value }: CameraRowPickProps) {
  const { camera, confirmed } = row;
  // A confirmed row has no guess, which hides the badge. Otherwise the badge stays only while the
  // chosen value still equals the guess.
  const guess = confirmed ? undefined : pickOf(row);
  const { pictures } = useStills(project);
  return (
    <li data-podcast-camera={camera} className="mb-2.5 flex items-center gap-3">
      <PictureTile src={pictures[camera]} className="h-[54px] w-24 flex-none rounded-control!" />
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <b className="max-w-1/2 flex-none truncate font-code text-micro font-title">{camera}</b>
          <span className="truncate text-ink-2">{pickName(value, names)}</span>
          {guess !== undefined && guess !== null && guess === value && <Badge>guess</Badge>}
        </p>
        <FacePicks project={project} camera={camera} names={names} value={value} guess={guess} onPick={onPick} />
      </div>
    </li>
  );
}
