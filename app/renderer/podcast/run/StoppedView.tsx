/*
 * Tells that a podcast run failed or was interrupted, and offers to start it again from the folder
 * kept in the status. Both states call the same start with `again`; only the words differ, and a
 * failure can also be taken to the chat. The line on screen is the one the chat message quotes.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { startPodcast } from '../act/startPodcast.ts';
import { askInChat, lookIntoIt } from '../../composer/projectChat.ts';
import { Problem, Told } from '../Told.tsx';
import { useAct } from '../useAct.ts';

interface StoppedViewProps {
  project: Folder;
  /**
   * Only these two states are accepted, so `folder` is there to start from.
   */
  status: Extract<PodcastStatus, { state: 'failed' | 'interrupted' }>;
}

/** The recording did not come in to the end. What was done by then is kept. */
export function StoppedView({ project, status }: StoppedViewProps) {
  const { act, busy, problem } = useAct();
  const { folder, state } = status;
  const isFailed = state === 'failed';
  // The `||` also catches an empty error text, which would otherwise leave a blank line here and
  // in the chat message.
  const line = isFailed
    ? status.error || 'It did not say why. Try again, or look whether the folder is still there.'
    : 'Finished steps are kept.';
  return (
    <Told
      data-podcast-stopped={state}
      actions={
        <>
          <Button
            size="tool"
            kind="solid"
            busy={busy !== null}
            onClick={() => void act('again', () => startPodcast(project, folder, { again: true }))}
          >
            {isFailed ? 'Try again' : 'Resume'}
          </Button>
          {isFailed && (
            <Button
              size="tool"
              onClick={() => askInChat(project, `The recording could not be lined up: ${line}`, lookIntoIt)}
            >
              Ask Zibbo
            </Button>
          )}
        </>
      }
    >
      <p className={isFailed ? 'text-failed select-text' : 'text-ink-2'}>{line}</p>
      <Problem>{problem}</Problem>
    </Told>
  );
}
