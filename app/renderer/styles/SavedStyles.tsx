/*
 * Lists the styles saved from one project, each with a field to rename it and a button to remove
 * it. Both actions go through `change`, which waits for the request, shows a failure as a sentence
 * and reads the list again, so the rows show what the app holds. Removal takes two steps: the row
 * first turns into a question.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { CommitInput } from '@vantora/kit/controls/CommitInput.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { SavedStyle } from '@vantora/studio-contracts/styles/savedStyle.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useCallback, useEffect, useState } from 'react';
import { failureSentence, noteError } from '../frame/reports.ts';
import { relativeTime } from '../frame/relativeTime.ts';

/** The styles that were taken from a film: to be named anew, or thrown away. `changed`: another one when they may have changed. */
export function SavedStyles({ project, changed }: { project: Folder; changed: unknown }) {
  const [styles, setStyles] = useState<SavedStyle[]>([]);
  const [failure, setFailure] = useState('');
  /** Asked about once more: what took minutes is gone in an instant. */
  const [leaving, setLeaving] = useState<string>();
  // A failed reading is only noted, and the list shown before stays.
  const read = useCallback(
    () => desktop.styles.ofProject(project).then(setStyles, (thrown: unknown) => noteError(thrown, 'styles')),
    [project],
  );
  // `changed` serves only to set off another reading; its value is not looked at.
  useEffect(() => void read(), [read, changed]);

  // The request is already under way when it is passed in, so this only waits for its end.
  async function change(work: Promise<unknown>) {
    setFailure('');
    // Ends the question before the request has finished. `leaving` holds a single id, so at most
    // one row asks at a time.
    setLeaving(undefined);
    // Caught here, so that the list is read again even after a refused rename or removal.
    await work.catch((thrown: unknown) => setFailure(failureSentence(thrown)));
    await read();
  }

  // An empty list draws nothing, not even the heading; it is also the state before the first
  // answer.
  if (!styles.length) return null;
  return (
    <section aria-label="Styles of this film">
      <h3 className="flex h-control items-center text-tool font-strong text-ink-2">Saved from this film</h3>
      <ul>
        {styles.map(({ id, name, savedAt }) =>
          leaving === id ? (
            <li key={id} className="flex h-row items-center gap-2 text-tool">
              <span className="min-w-0 flex-1 truncate">
                Remove <b className="font-strong">{name}</b>?
              </span>
              <Button kind="line" size="tool" autoFocus onClick={() => setLeaving(undefined)}>
                Keep
              </Button>
              <Button kind="danger" size="tool" onClick={() => void change(desktop.styles.remove(id))}>
                Remove
              </Button>
            </li>
          ) : (
            <li key={id} data-saved-style={id} className="flex h-row items-center gap-2 text-tool">
              <CommitInput
                aria-label={`Name of ${name}`}
                value={name}
                onCommit={(next) => void change(desktop.styles.rename(id, next))}
                className="min-w-0 flex-1"
              />
              <span className="flex-none text-ink-3">{relativeTime(savedAt)}</span>
              <IconButton label={`Remove ${name}`} onClick={() => setLeaving(id)}>
                <Icon name="trash" size={15} />
              </IconButton>
            </li>
          ),
        )}
      </ul>
      {failure && (
        <p role="alert" className="pt-1 text-tool text-failed">
          {failure}
        </p>
      )}
    </section>
  );
}
