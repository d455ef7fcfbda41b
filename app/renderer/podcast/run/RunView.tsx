/*
 * Shows a running podcast job from the progress in its status, with a button that cancels it. If
 * the progress lists cameras, each gets a row with its picture and state; otherwise a single bar
 * stands for the step, and before any progress there is only the line of text. The view keeps no
 * progress of its own: each new status passed in redraws it. Stopping goes through `useAct`, which
 * holds the busy state and the sentence shown after a failure.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import type { PodcastProgress, PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { syncLine } from '../lines/toolLines.ts';
import { useReadStills, useStills } from '../who/stills.ts';
import { Problem } from '../Told.tsx';
import { useAct } from '../useAct.ts';
import { progressLine, stepWords } from './progressLine.ts';

interface RunViewProps {
  project: Folder;
  /**
   * Narrowed to the running state, so `run` and `progress` can be read without a check; the caller
   * has to narrow it first.
   */
  status: Extract<PodcastStatus, { state: 'running' }>;
}

/** What is being done to the recording just now. */
export function RunView({ project, status: { progress, run } }: RunViewProps) {
  const { act, busy, problem } = useAct();
  // Empty both before the first progress and for steps without cameras, and either way the line of
  // text below is shown.
  const cameras = Object.entries(progress?.cameras ?? {});
  return (
    <div data-podcast-run={run}>
      {progress && cameras.length > 0 ? (
        <Cameras project={project} progress={progress} cameras={cameras} />
      ) : (
        progress && <Part progress={progress} />
      )}
      <p role="status" className="my-3 text-ink-2">
        {cameras.length === 0 && <span className="mb-2 block text-ink">{progressLine(run, progress)}</span>}
        Finished steps are kept if you stop. You can keep working in the chat.
      </p>
      <Button
        size="tool"
        kind="line"
        busy={busy !== null}
        onClick={() => void act('stop', () => desktop.podcast.cancel(project))}
      >
        {busy ? 'Stopping' : 'Stop'}
      </Button>
      <Problem>{problem}</Problem>
    </div>
  );
}

function Cameras({
  cameras,
  progress,
  project,
}: {
  project: Folder;
  progress: PodcastProgress;
  /**
   * The share is a fraction: 1 or more means that the copy is complete.
   */
  cameras: [camera: string, share: number][];
}) {
  // With shares of 1, 0.4 and 0 this is 1.
  const ready = cameras.filter(([, share]) => share >= 1).length;
  // The text changes only when another camera is complete, not with each step of progress within a
  // copy.
  useReadStills(project, `cameras in place: ${ready}`);
  const { pictures } = useStills(project);
  return (
    <ul>
      {cameras.map(([camera, share]) => {
        // A camera may still be named as the working one when its share reaches 1; it then counts
        // as in place, and its bar goes.
        const isNow = progress.working === camera && share < 1;
        // The frame the copy has reached comes before the still, but only for the camera being
        // worked on. Without a frame the row falls back to the still.
        const picture = (isNow && progress.frame) || pictures[camera];
        return (
          <li key={camera} data-podcast-camera={camera} className="mb-2.5 flex items-center gap-3">
            <PictureTile
              src={picture}
              className={`h-[54px] w-24 flex-none rounded-control! transition-opacity ${share >= 1 || isNow ? '' : 'opacity-35'}`}
            />
            <div className="min-w-0 flex-1">
              <b className="block truncate font-code text-micro font-title">{camera}</b>
              <span className="flex items-center gap-2 truncate text-ink-3">
                {isNow && <LiveDiamond />}
                {share >= 1 ? 'In place' : isNow ? stepWords(progress.step) : 'Waiting'}
              </span>
              {isNow && <ProgressBar className="mt-1.5" label={`Copy of ${camera}`} fraction={share} />}
              {isNow && progress.about && <span className="text-micro text-ink-3">{syncLine(progress.about)}</span>}
            </div>
          </li>
        );
      })}
    </ul>
  );
}

/** One long step, by the share of it that is done. */
function Part({ progress }: { progress: PodcastProgress }) {
  const { about, done, frame, label = '', part, total } = progress;
  // A given `part` wins, even when it is 0. Otherwise 3 done of 4 gives 0.75, and a total of 0
  // gives 0 instead of a division by zero.
  const share = part ?? (total > 0 ? done / total : 0);
  return (
    <div data-podcast-copy>
      {frame && (
        <img
          src={frame}
          alt={`${label}, the frame its copy has reached`}
          draggable={false}
          className="mb-2 aspect-video w-full rounded-panel object-cover"
        />
      )}
      <ProgressBar label={stepWords(progress.step)} fraction={share} />
      {about && <p className="mt-1.5 text-ink-3">{syncLine(about)}</p>}
    </div>
  );
}
