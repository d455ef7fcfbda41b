/*
 * Draws one line of the setup list: name, state, help, and the control at its end. What the line
 * says and offers was decided by `setupRows`; `useSetupAction` runs the action and tells how it
 * went. Here it is decided which text wins and where the button stands. After an action the hook
 * calls `onDone`, so that the list can read the facts anew.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Fold } from '@vantora/kit/controls/Fold.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { TextLink } from '@vantora/kit/controls/TextLink.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { systemWords } from '../../frame/platform.ts';
import { SetupButton } from '../agents/AgentButtons.tsx';
import { ManualSteps } from '../agents/ManualSteps.tsx';
import type { SetupRow } from './setupRows.ts';
import { useSetupAction } from './useSetupAction.ts';

/** `onDone`: what the row tells may be otherwise now. */
export function SetupLine({ onDone, row }: { row: SetupRow; onDone: () => void }) {
  // Just the rows of agents that are not ready bring `getIt`; the empty list lets the searches
  // below work for the others.
  const { agent, besideOn, detail, getIt = [], id, isOn, line, name, setup } = row;
  // `label` is taken from the hook and not from the row, because it turns to "Send a test" once
  // the system's settings were opened from here.
  const { act, busy, hint, label, problem } = useSetupAction(row, onDone);
  // Matters for a row that is on and keeps its button behind the mark: pressing "On" shows or
  // hides the button.
  const [isOpen, setOpen] = useState(false);
  // A "docs" action becomes a link at the end of the sentence, while a "copy" action becomes a
  // fold with steps below it.
  const guide = getIt.find((action) => action.kind === 'docs');
  // Without a label there is no button. Several rows can carry the same words, so the spoken label
  // adds the name, as in "Check again: codex".
  const button = label && (
    <Button kind={row.needs ? 'solid' : 'line'} aria-label={`${label}: ${name}`} busy={busy} onClick={() => void act()}>
      {label}
    </Button>
  );
  const mark = (
    <span className="flex items-center gap-1 text-read text-ink-2">
      <Icon name="check" size={14} /> On
    </span>
  );
  // A problem wins over a hint, and a hint over the usual line. For the control the first fitting
  // case counts: an agent with a setup step gets its own button, and a row that is not on gets the
  // plain one. A row that is on without a label, such as searched folders, shows the mark alone.
  // Notices show mark and button side by side, and the rest, such as connected chat apps, open the
  // button from the mark.
  return (
    <li data-setup-row={id} className="flex items-center gap-4 border-t border-line py-[13px]">
      <div className="min-w-0 flex-1">
        <div className="font-strong">{name}</div>
        <div role="status" className="text-read text-ink-2">
          {problem ?? hint ?? line}
          {id === 'notifications' && problem && <NoticeSettingsLink />}
          {guide && (
            <>
              {' '}
              <TextLink href={guide.url}>{guide.label}</TextLink>
            </>
          )}
        </div>
        {detail && <p className="font-mono text-tool break-words text-ink-3 select-text">{detail}</p>}
        {getIt.map(
          (action) =>
            action.kind === 'copy' && (
              <Fold key={action.kind} label="By hand">
                <ManualSteps action={action} agent={name} />
              </Fold>
            ),
        )}
      </div>
      {setup && agent ? (
        <SetupButton row={agent} action={setup} />
      ) : !isOn ? (
        button
      ) : !button ? (
        mark
      ) : besideOn ? (
        <>
          {mark}
          {button}
        </>
      ) : (
        <>
          {isOpen && button}
          <button
            type="button"
            aria-label={`${name} is on`}
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
            className="-mr-1 rounded-control px-1 hover:bg-hover"
          >
            {mark}
          </button>
        </>
      )}
    </li>
  );
}

/** Ends a sentence that tells how notices are turned on. */
function NoticeSettingsLink() {
  const { noticeSettings } = systemWords;
  // Without a settings page to open, a full stop is all that the sentence still needs; otherwise
  // it goes on with " or ", the button and the stop.
  if (!noticeSettings) return '.';
  return (
    <>
      {' or '}
      <TextButton onClick={() => void desktop.notifications.openSettings()}>{noticeSettings}</TextButton>.
    </>
  );
}
