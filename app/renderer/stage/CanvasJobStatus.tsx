/*
 * Shows one project's running canvas jobs and the messages left over, as lines above its picture.
 * Both lists come from a store shared by the projects and are filtered here by path. Jobs darken
 * the picture, messages alone do not.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef } from 'react';
import { dismissCanvasMessage, useCanvasJobs, type CanvasMessage } from '../studio/canvasJobs.ts';

/**
 * The layer around the lines lets the pointer through, so each line takes it back for its buttons.
 */
const line =
  'pointer-events-auto flex min-h-row max-w-full items-center gap-2.5 rounded-panel bg-raised px-3 py-1.5 text-tool shadow-pop';

/** Long work on things of the picture, over the darkened film, and what it has left to say. */
export function CanvasJobStatus({ project: path }: { project: Folder }) {
  const all = useCanvasJobs();
  const jobs = all.jobs.filter(({ project }) => project === path);
  const messages = all.messages.filter(({ project }) => project === path);
  if (jobs.length + messages.length === 0) return null;
  return (
    <div data-canvas-job className="pointer-events-none absolute inset-0 z-4">
      {jobs.length > 0 && (
        <i
          data-canvas-dim
          className="absolute inset-0 animate-pulse rounded-[2px] bg-scrim-film/65 motion-reduce:animate-none"
        />
      )}
      <div className="absolute inset-x-3 top-3.5 flex flex-col items-center gap-2">
        {jobs.map(({ id, message, n, onCancel }) => {
          // The number is left out only for a single job whose `n` is at most 1; two jobs with `n`
          // 1 both begin with "(1)".
          const words = jobs.length > 1 || n > 1 ? `(${n}) ${message}` : message;
          return (
            <div key={id} role="status" className={line}>
              <Spinner />
              <span className="min-w-0">{words}</span>
              {onCancel && (
                <TextButton aria-label={`Cancel: ${words}`} onClick={onCancel}>
                  Cancel
                </TextButton>
              )}
            </div>
          );
        })}
        {messages.map((message) => (
          <MessageLine key={message.id} {...message} />
        ))}
      </div>
    </div>
  );
}

/** For so long a word that asks for nothing is there to be read. Milliseconds. */
const SHOWN = 6000;

function MessageLine({ action, id, message, tone }: CanvasMessage) {
  // Handed to the action as well, which so decides when its message goes.
  const dismiss = () => dismissCanvasMessage(id);
  const own = useRef<HTMLDivElement>(null);
  // An error, or a message with something to press, waits for the person.
  const stays = tone === 'error' || action !== undefined;
  useEffect(() => {
    if (stays) return;
    const isSeen = () => !document.hidden && !own.current?.closest('[inert]');
    // An interval, not a timeout: a tick that falls while the page is hidden or the line is inside
    // something `inert` does nothing, and the next one, six seconds later, tries again.
    const timer = setInterval(() => isSeen() && dismissCanvasMessage(id), SHOWN);
    return () => clearInterval(timer);
  }, [id, stays]);
  return (
    <div ref={own} role="status" className={line}>
      <span className={`min-w-0 ${tone === 'error' ? 'text-failed' : ''}`}>{message}</span>
      {action && <TextButton onClick={() => action.run(dismiss)}>{action.label}</TextButton>}
      <IconButton size="tool" label="Dismiss" onClick={dismiss}>
        <Icon name="close" size={13} />
      </IconButton>
    </div>
  );
}
