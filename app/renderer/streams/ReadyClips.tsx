/*
 * Shows what a finished stream has brought: the count, a message, a grid of clips, the caller's
 * children and a button that watches for the next stream. A clip brings its path, title and
 * reason, while its picture and length are looked up by that path among the recent projects. The
 * store's busy flag disables the watch button, and the press itself runs through act.
 */
import { PopoverTitle } from '@vantora/kit/popups/PopoverTitle.tsx';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import type { StreamClip, StreamState } from '@vantora/studio-contracts/streams/streamStatus.ts';
import type { ReactNode } from 'react';
import { useRecentProjects } from '../frame/project/recentProjects.ts';
import { ClipPicture } from './ClipPicture.tsx';
import { countOf } from './countOf.ts';
import { act, openClip, useStreams } from './streamStore.ts';

/**
 * Built from the ready state's own fields, so the panel can spread that status straight into the
 * props, and a field added to the state arrives here too.
 */
interface ReadyClipsProps extends Extract<StreamState, { state: 'ready' }> {
  /** What becomes of them. */
  children: ReactNode;
}

/** The clips as they will be seen. A press opens the project. */
export function ReadyClips({ children, clips, message, vision }: ReadyClipsProps) {
  const busy = useStreams((streams) => streams.busy);
  return (
    <>
      <PopoverTitle large>
        {clips.length ? `${countOf(clips.length, 'clip')} from your stream` : 'No clips this time'}
      </PopoverTitle>
      <p className="mb-3 text-read text-ink-2">{message}</p>
      {clips.length > 0 && (
        <ul className="grid grid-cols-5 items-start gap-1.5">
          {clips.map((clip) => (
            <Clip key={clip.path} clip={clip} />
          ))}
        </ul>
      )}
      {vision === 'unavailable' && (
        <p className="mt-3 text-ink-3">The video couldn’t be looked at, so chat and sound chose alone.</p>
      )}
      {children}
      <div className="-mx-3.5 mt-3.5 border-t border-line px-2.5 pt-2">
        <Button
          icon={<Icon name="eye" size={14} />}
          disabled={busy}
          onClick={() => void act(() => desktop.streamClips.watchNext())}
        >
          Watch the next stream
        </Button>
      </div>
    </>
  );
}

function Clip({ clip: { path, title, why } }: { clip: StreamClip }) {
  // Undefined when the project is not among the recent ones. The tile then still shows its title,
  // and a press opens the clip by its path alone.
  const project = useRecentProjects().projects.find((one) => one.path === path);
  // compositionSeconds steps in only when durationSeconds is null or undefined; a duration of 0 is
  // kept. An empty result leaves out the badge on the picture.
  const length = clockDuration(project?.durationSeconds ?? project?.compositionSeconds);
  return (
    <li className="min-w-0">
      <button
        type="button"
        title={why}
        onClick={() => void openClip(project ?? { path })}
        className="block w-full rounded-clip text-left text-micro text-ink-2 hover:text-ink"
      >
        <span className="relative mb-1 block">
          <ClipPicture path={path} className="aspect-[9/16] rounded-[7px]" />
          {length && (
            <span className="figures absolute right-[3px] bottom-[3px] rounded-[4px] bg-scrim-film px-[3px] text-micro leading-[13px] font-medium text-film">
              {length}
            </span>
          )}
        </span>
        <span className="line-clamp-2">{title}</span>
      </button>
    </li>
  );
}
