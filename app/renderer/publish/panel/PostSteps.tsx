/*
 * Draws a running post as three steps and marks each as done, current or still to come by
 * comparing its place with the place of the view. The figures come from state.progress, so the
 * component keeps no state and follows the progress as it is redrawn. During the upload, until the
 * step becomes 'submitting', a button asks the desktop side to cancel by project path.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { RunStep } from '@vantora/kit/pieces/RunStep.tsx';
import { RunThread } from '@vantora/kit/pieces/RunThread.tsx';
import { noteError } from '../../frame/reports.ts';
import { platformWords } from '../platforms.data.ts';
import type { ScreenProps } from './screenProps.ts';

/**
 * The order carries meaning: with 'screening' at place 1, 'uploading' at 0 is done and 'posting'
 * at 2 is still to do. The view type is taken from this list as well.
 */
const order = ['uploading', 'screening', 'posting'] as const;
/**
 * Decimal, so 52,400,000 bytes read as 52 MB.
 */
const megabyte = 1e6;

/** A post on its way. It goes on by itself: the panel can be closed. */
export function PostSteps({ project, state, view }: ScreenProps & { view: (typeof order)[number] }) {
  const { progress } = state;
  const { name, receiving } = platformWords[state.platform];
  const at = order.indexOf(view);
  const { sent = 0, step, total = 0 } = progress ?? {};
  // A total of 0 means the size is not known yet: the fraction stays 0 instead of dividing by
  // zero, and the label, percentage and bar leave their numbers out. With 30 of 120 bytes sent it
  // is 0.25, shown as 25%.
  const fraction = total > 0 ? sent / total : 0;
  // Steps still to come use the 'now' words too, because just the places before the current one
  // take 'done'.
  const labels = {
    uploading: {
      now: total ? `Uploading, ${Math.round(sent / megabyte)} of ${Math.round(total / megabyte)} MB` : 'Uploading',
      done: 'Uploaded',
    },
    screening: { now: 'Checking the content', done: 'Content checked' },
    posting: { now: `Posting to ${name}`, done: `Posted to ${name}` },
  };
  return (
    <div className="flex flex-col gap-2">
      <RunThread>
        {order.map((one, place) => (
          <RunStep
            key={one}
            state={place < at ? 'done' : place === at ? 'now' : 'todo'}
            time={one === 'uploading' && place === at && total > 0 ? `${Math.round(fraction * 100)}%` : undefined}
            detail={
              place !== at ? undefined : one === 'uploading' && total > 0 ? (
                <ProgressBar label="Upload progress" fraction={fraction} className="mt-1" />
              ) : one === 'posting' ? (
                receiving
              ) : undefined
            }
          >
            {labels[one][place < at ? 'done' : 'now']}
          </RunStep>
        ))}
      </RunThread>
      <p className="text-ink-3">Keep cutting. You can close this.</p>
      {view === 'uploading' && step !== 'submitting' && (
        <Button
          kind="line"
          className="self-start"
          onClick={() =>
            desktop.publish.cancel(project.path).catch((failure: unknown) => noteError(failure, 'publish'))
          }
        >
          Stop
        </Button>
      )}
    </div>
  );
}
