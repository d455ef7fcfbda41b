/*
 * Names the work that would stop and hands the person's choice to answerLeave. Closing the dialog
 * without a choice counts as staying.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { systemWords } from '../frame/platform.ts';
import { answerLeave, useLeaveAsk } from './signOut.ts';

/**
 * Gives a list with one entry or none, so that a count of 0 leaves no gap when the parts are
 * joined.
 */
const counted = (count: number, one: string, many: string) =>
  count === 0 ? [] : [count === 1 ? `1 ${one}` : `${count} ${many}`];

/** Before the person signs out or changes the workspace while something is at work. */
export function LeaveDialog() {
  const { ask, isOpen } = useLeaveAsk();
  if (!ask) return null;
  const { exports, run, runs } = ask.stops;
  // A run given in words is told by them in place of the count. With 2 exports, no run and 1 in
  // runs, the sentence begins "This stops 2 exports and 1 agent at work."
  const stopped = [
    ...counted(exports, 'export', 'exports'),
    ...(run ? [run] : counted(runs, 'agent at work', 'agents at work')),
  ];
  return (
    <Dialog
      open={isOpen}
      onOpenChange={(open) => open || answerLeave(false)}
      title={ask.to ? 'Switch workspace?' : 'Sign out?'}
      description={
        <span data-sign-out-stops>
          This stops {stopped.join(' and ')}. Your films stay on this {systemWords.computer}.
        </span>
      }
      actions={
        <>
          <Button size="home" onClick={() => answerLeave(false)}>
            Cancel
          </Button>
          <Button kind="solid" size="home" onClick={() => answerLeave(true)}>
            {ask.to ? 'Switch' : 'Sign out'}
          </Button>
        </>
      }
    />
  );
}
