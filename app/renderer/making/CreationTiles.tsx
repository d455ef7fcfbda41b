/*
 * Shows a project's creations that are under way and those that failed, as tiles. useCreations
 * gives the jobs and groupCreations sorts them into the two lists, with those being made drawn
 * first. A tile under way is only a picture of its job; a failed one opens a popover, where
 * DidNotComeBack gets the job, its ids and the ways to go on.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { CutName } from '@vantora/kit/marks/CutName.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { lengthOf } from './asks.ts';
import { useCreations } from './creationHistory.ts';
import { DidNotComeBack } from './DidNotComeBack.tsx';
import { groupCreations } from './groupCreations.ts';
import { useMakeMedia } from './MakeMedia.tsx';

/**
 * The caller sets the layout of the tiles through className, and onAsk is passed down as far as
 * the popover of a failed tile.
 */
interface CreationTilesProps {
  project: Folder;
  /** Puts words for the agent into the chat. */
  onAsk: (words: string) => void;
  className: string;
}

/** What is being made for the project, and what did not come back. What did is among its files. */
export function CreationTiles({ className, onAsk, project }: CreationTilesProps) {
  const { error, jobs } = useCreations(project);
  const { failed, making } = groupCreations(jobs);
  // Nothing is drawn without tiles, so no empty box leaves its margin behind. An error alone is
  // enough to go on, as it has to be read even when there are no jobs.
  if (making.length + failed.length === 0 && !error) return null;
  return (
    <>
      {error && (
        <p role="alert" className="py-1 text-tool text-failed">
          {error}
        </p>
      )}
      <div data-creation-tiles className={`${className} mb-2.5`}>
        {making.map(({ job, key }) => (
          <MakingTile key={key} job={job} />
        ))}
        {failed.map(({ ids, job }) => (
          <FailedTile key={job.id} job={job} ids={ids} project={project} onAsk={onAsk} />
        ))}
      </div>
    </>
  );
}

/**
 * Shared by both kinds of tile, so that they have the same frame and line up beside each other.
 */
const picture = 'relative mb-[3px] block aspect-16/10 w-full overflow-hidden rounded-[8px]';

/**
 * A message changes the whole tile: without one the diamond beats and the prompt is the title,
 * with one the diamond stops, and the message becomes the title and is written below the name.
 */
function MakingTile({ job: { input, message } }: { job: CreationRow }) {
  // If this comes out empty, the badge is left out.
  const length = clockDuration(lengthOf(input));
  return (
    <div data-creation="making" title={message ?? input.prompt} className="text-micro text-ink-2">
      <span
        className={`${picture} bg-[repeating-linear-gradient(115deg,var(--clip-picture)_0_9px,color-mix(in_oklab,var(--clip-picture)_88%,var(--clip-picture-edge))_9px_18px)]`}
      >
        <span className="absolute top-2 left-2 flex">
          <LiveDiamond beats={message === null} />
        </span>
        {length && (
          <span className="absolute right-1.5 bottom-1.5 flex">
            <Badge tone="picture" className="-m-0.5 h-[15px]! rounded-[4px]! px-1! text-[10px]!">
              {length}
            </Badge>
          </span>
        )}
      </span>
      <CutName name={input.prompt} className="leading-[15px]" />
      {message && <span className="line-clamp-2 leading-[15px] text-waiting">{message}</span>}
    </div>
  );
}

interface FailedTileProps {
  job: CreationRow;
  ids: readonly string[];
  project: Folder;
  onAsk: (words: string) => void;
}

/**
 * Job is taken out because the tile itself needs its message. The ids, project and onAsk go on to
 * DidNotComeBack as they are, and rest.project also tells useMakeMedia which project to open for
 * when the words are to be changed.
 */
function FailedTile({ job, ...rest }: FailedTileProps) {
  // Held here and not left to the popover, because DidNotComeBack has to be able to close it
  // through onClose.
  const [open, setOpen] = useState(false);
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      aria-label="Didn't come back"
      className="w-[300px]"
      trigger={
        <button
          type="button"
          data-creation="failed"
          title={job.message ?? undefined}
          className="block w-full text-left"
        >
          <span className={`${picture} grid! place-items-center bg-failed-soft text-micro font-strong text-failed`}>
            <span className="flex items-center gap-1">
              <Icon name="warn" size={13} />
              Make again
            </span>
          </span>
          <span className="block truncate text-micro leading-[15px] text-failed">Didn&apos;t come back</span>
        </button>
      }
    >
      <DidNotComeBack
        job={job}
        {...rest}
        onClose={() => setOpen(false)}
        onReword={() => useMakeMedia.setState({ open: rest.project })}
      />
    </Popover>
  );
}
