/*
 * Shows the picture of the wide camera with a menu for changing what that camera is, and a
 * numbered disc over each person found in it. Picture and discs come from the same store entry for
 * the project, so both appear once the stills have been read. The discs carry seat plus one, are
 * hidden from screen readers, and change nothing themselves: a choice leaves only through the menu
 * and `onPick`.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { CameraPick } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { CameraLabelMenu } from './CameraLabelMenu.tsx';
import { useStills } from './stills.ts';

/** Shares of the picture's height: where a number stands while nobody knows how high the heads are, and how far above them. */
const OVER_HEADS = 0.24;
const ABOVE_FACE = 0.22;
/**
 * A face at 0.5 gets its number at 0.28; one at 0.2 would land above the picture, so it stops at
 * 0.08. With no height known it is 0.24.
 */
const topOf = (y: number | undefined) => (y === undefined ? OVER_HEADS : Math.max(0.08, y - ABOVE_FACE));

interface WideStillProps {
  project: Folder;
  camera: string;
  names: readonly string[];
  onPick: (pick: CameraPick) => void;
}

/** The picture of everybody, each with the number of their name below. */
export function WideStill({ camera, names, onPick, project }: WideStillProps) {
  const { discs, pictures } = useStills(project);
  // Undefined until this camera has a picture; the box keeps its shape and the menu works without
  // one.
  const still = pictures[camera];
  return (
    <div data-podcast-wide className="relative mb-2 aspect-video overflow-hidden rounded-panel bg-sunk">
      {still && (
        <img src={still} alt={`${camera}, the wide shot`} draggable={false} className="size-full object-cover" />
      )}
      <CameraLabelMenu
        project={project}
        camera={camera}
        names={names}
        value="wide"
        onPick={onPick}
        trigger={
          <button
            type="button"
            className="absolute top-1.5 left-1.5 inline-flex h-5 items-center gap-1 rounded-[5px] bg-scrim-film px-1.5 text-micro font-strong text-film"
          >
            {camera} · wide
            <Icon name="chevronDown" size={11} />
          </button>
        }
      />
      {discs.map(({ seat, x, y }) => (
        <i
          key={seat}
          data-podcast-seat={seat}
          aria-hidden
          className="absolute grid size-5 -translate-1/2 place-items-center rounded-full bg-film text-micro font-title text-on-film not-italic ring-2 ring-scrim-film"
          style={{ left: `${Math.round(x * 100)}%`, top: `${Math.round(topOf(y) * 100)}%` }}
        >
          {seat + 1}
        </i>
      ))}
    </div>
  );
}
