/*
 * Shows what has changed and sends it with an optional note. If the actions carry sendCombined,
 * CombinedVersion takes the place of the note and its button. The note lives in this component's
 * state, and Enter and the button share one send.
 */
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ChangeSummary } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { useState } from 'react';
import { describeChanges } from '../syncWords.ts';
import { CombinedVersion } from './CombinedVersion.tsx';
import { Say, StepButton } from './PanelParts.tsx';
import type { SyncActions } from './syncActions.ts';

/** Characters. */
const longestNote = 2000;

export function SendChanges({ actions, changes }: { actions: SyncActions; changes: ChangeSummary }) {
  const [note, setNote] = useState('');
  const send = () => {
    // Enter gets here without passing the button, so the block is checked again. A note of nothing
    // but spaces is trimmed to an empty text and goes as undefined.
    if (!actions.blocked) actions.send(note.trim() || undefined);
  };
  return (
    <>
      <Say>{describeChanges(changes)}</Say>
      {actions.sendCombined ? (
        <CombinedVersion actions={actions} />
      ) : (
        <>
          <Field
            data-share-first
            aria-label="What changed (optional)"
            placeholder="What changed? (optional)"
            maxLength={longestNote}
            value={note}
            onChange={({ target }) => setNote(target.value)}
            onKeyDown={(event) => {
              // An Enter that only confirms a word in an input method, as when typing Japanese,
              // must not send the unfinished note.
              if (event.key === 'Enter' && !event.nativeEvent.isComposing) send();
            }}
            className="mb-3"
          />
          <StepButton actions={actions} icon={<Icon name="cloudUp" size={15} />} onClick={send}>
            Send changes
          </StepButton>
        </>
      )}
      <p className="mt-1.5 mb-1 text-tool text-ink-3">
        Only new and changed files go up. Your copy here stays as it is.
      </p>
    </>
  );
}
