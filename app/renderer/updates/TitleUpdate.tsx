/*
 * Turns the update status into what the title bar shows: nothing, a line of words, a button or the
 * ring glyph. The status and whether the person asked come from the update store, and contentFor
 * picks one of the forms. The nudge gets the same status and is anchored to the same place.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { useRef, type ReactNode } from 'react';
import { installUpdate, useUpdates } from './updateStore.ts';
import { offerName } from './updateWords.ts';
import { UpdateGlyph } from './UpdateGlyph.tsx';
import { UpdateNudge } from './UpdateNudge.tsx';

/** At the top of the window. It speaks only of what the person has asked for, or may do something about. */
export function TitleUpdate() {
  const { asked, status } = useUpdates();
  const place = useRef<HTMLSpanElement>(null);
  // The span stays mounted in every state because the nudge needs it as its anchor. When
  // contentFor gives null or false it has no children, and the empty variant takes it out of the
  // layout.
  return (
    <>
      <span ref={place} data-title-update={status.state} className="no-drag flex flex-none items-center empty:hidden">
        {contentFor(status, asked)}
      </span>
      <UpdateNudge anchor={place} status={status} />
    </>
  );
}

function contentFor(status: UpdateStatus, asked: boolean) {
  switch (status.state) {
    case 'idle':
      return null;
    case 'checking':
      return asked && <Words>Checking for updates…</Words>;
    case 'up-to-date':
      return (
        asked && (
          <Words>
            <Icon name="check" size={15} />
            Up to date{status.current && ` · ${status.current}`}
          </Words>
        )
      );
    // Going back to another version takes the same path as updating: only the icon, the label and
    // the name differ, and both call installUpdate.
    case 'available': {
      const name = offerName(status);
      return (
        <Button
          kind="line"
          data-update-button
          icon={<Icon name={status.rollback ? 'undo' : 'rerun'} size={14} />}
          aria-label={name}
          title={name}
          onClick={installUpdate}
          className="mx-1.5"
        >
          {status.rollback ? 'Go back' : 'Update'}
        </Button>
      );
    }
    case 'error':
      // An error marked as unasked stays hidden until the person has asked; others show in either
      // case.
      return (!status.unasked || asked) && <UpdateGlyph status={status} />;
    case 'installing':
    case 'browser-download':
      return <UpdateGlyph status={status} />;
  }
}

const Words = ({ children }: { children: ReactNode }) => (
  <span
    role="status"
    className="figures flex h-control items-center gap-1.5 px-2.5 text-tool font-strong whitespace-nowrap text-ink-2"
  >
    {children}
  </span>
);
