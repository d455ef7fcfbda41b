/*
 * Shows what still runs behind a finished cut, blending or noise cleaning, and offers one button
 * to stop it. The wording is put together from the steps that are active, and with none the
 * component shows nothing.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { DoneStatus } from '../podcastStore.ts';
import { Problem } from '../Told.tsx';
import { useAct } from '../useAct.ts';

const listed = new Intl.ListFormat('en-GB');

/**
 * Each word completes a sentence below: `stop` the button, `once` the condition for exporting,
 * `kept` what stays in the cut.
 */
const steps = {
  blend: { stop: 'blending', once: 'the cuts are blended', kept: 'hard cuts' },
  noise: { stop: 'cleaning', once: 'the sound is clean', kept: 'the room’s noise' },
} as const;

/** What goes on behind the finished cut can be stopped, and the cut is whole without it. */
export function Finishing({ project, status: { blend, noise } }: { project: Folder; status: DoneStatus }) {
  const { act, busy, problem } = useAct();
  const now = [
    ...(blend?.state === 'blending' ? (['blend'] as const) : []),
    ...(noise?.state === 'cleaning' ? (['noise'] as const) : []),
  ];
  if (now.length === 0) return null;
  // With both active the button reads "Stop blending and cleaning". There is one cancel call for
  // the project, whichever steps are running.
  const names = (of: 'stop' | 'once' | 'kept') => listed.format(now.map((step) => steps[step][of]));
  return (
    <div data-episode-actions data-footage-finishing={now.join(' ')} className="mb-2">
      <p className="text-ink-3">
        You can export once {names('once')}. Stop keeps the cut with {names('kept')}.
      </p>
      <Button
        size="tool"
        kind="line"
        className="mt-1.5"
        busy={busy !== null}
        onClick={() => void act('stop', () => desktop.podcast.cancel(project))}
      >
        Stop {names('stop')}
      </Button>
      <Problem>{problem}</Problem>
    </div>
  );
}
