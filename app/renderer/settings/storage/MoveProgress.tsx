/*
 * Draws a MoveStatus that its parent hands down and keeps no state of its own. While the move is
 * checking or moving it shows a bar and a pause button; for any other phase it explains where the
 * projects now lie and offers to go on. Button presses go back to the parent through callbacks,
 * and the next status brings the new picture. The list of skipped projects is exported because the
 * parent shows it after a finished move as well.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { MoveStatus } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { countWords, fromHome } from './storageWords.ts';

interface MoveProgressProps {
  status: MoveStatus;
  home: string;
  onPause: () => void;
  onAgain: () => void;
  /** Missing where no folder can be chosen. */
  onChoose?: (() => void) | undefined;
}

export function MoveProgress({ status, home, onPause, onAgain, onChoose }: MoveProgressProps) {
  const { bytes, destination, moved, movedBytes, phase, problem, sources, total } = status;
  // Counts every project that has not moved, so skipped ones are included unless the status counts
  // them as moved.
  const left = total - moved;
  // Called once for each of the two numbers, as they can differ: 1 moved of 3 gives "1 project is"
  // and "2 are".
  const be = (count: number) => (count === 1 ? 'is' : 'are');
  // Both phases share one layout, so the panel does not jump between them. The figures are left
  // blank during the check, and a total of 0 bytes gives a fraction of 0 instead of a division by
  // zero.
  if (phase === 'checking' || phase === 'moving')
    return (
      <div className="grid gap-3 border-t border-line py-4">
        <div className="flex items-center gap-4">
          <div role="status" className="flex-1">
            <div className="font-strong">
              {phase === 'checking' ? 'Looking at the projects' : `Moving ${countWords(total)}`}
            </div>
            <div className="figures text-read text-ink-2">
              {phase === 'moving' && `${moved} of ${total} · ${fileSize(movedBytes)} of ${fileSize(bytes)}`}
            </div>
          </div>
          <Button kind="line" onClick={onPause}>
            Pause
          </Button>
        </div>
        <ProgressBar label="Moving projects" fraction={bytes > 0 ? movedBytes / bytes : 0} />
      </div>
    );
  // Reached by every remaining phase, but the wording knows two cases: 'paused' invites to
  // continue, and anything else is told as trouble with the drive. The parent therefore has to
  // keep 'idle' and 'done' away from here.
  return (
    <div className="grid gap-3 border-t border-line py-4">
      {problem && (
        <p role="alert" className="flex gap-2 text-failed">
          <Icon name="warn" className="mt-0.5 flex-none" />
          {problem}
        </p>
      )}
      <p className="text-read text-ink-2">
        Nothing is lost. {countWords(moved)} {be(moved)} in {fromHome(destination, home)}, {left} {be(left)} still in{' '}
        {sources.map((source) => fromHome(source, home)).join(', ')}. Every project opens from either place.{' '}
        {phase === 'paused'
          ? 'Both folders keep working. Try again when you want to continue.'
          : 'Fix the drive and try again, or continue in a different folder.'}
      </p>
      <SkippedList skipped={status.skipped} />
      <div className="flex gap-2">
        {onChoose && (
          <Button kind="line" onClick={onChoose}>
            Choose another folder…
          </Button>
        )}
        <Button kind="solid" onClick={onAgain}>
          Try again
        </Button>
      </div>
    </div>
  );
}

/**
 * Renders nothing for an empty list, so callers need no check. The name shown is the last part of
 * the path, split at either slash: /old/trip and C:\old\trip both give "trip".
 */
export function SkippedList({ skipped }: Pick<MoveStatus, 'skipped'>) {
  if (skipped.length === 0) return null;
  return (
    <div className="text-read text-ink-2">
      {countWords(skipped.length)} stayed in {skipped.length === 1 ? 'its folder' : 'their folders'}:
      <ul className="max-h-32 overflow-y-auto">
        {skipped.map(({ path, reason }) => (
          <li key={path}>
            {path.split(/[\\/]/).at(-1)}: {reason}
          </li>
        ))}
      </ul>
    </div>
  );
}
