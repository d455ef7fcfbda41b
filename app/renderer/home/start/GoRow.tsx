/*
 * Draws the button that sets a film going, the agent picker beside it, and the lines below that
 * tell of paying, copying or failure. It holds no state: the caller decides through its props what
 * is shown, and `onGo` carries the click back. A remix gets another paying line than other films.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useEffect, type ReactNode } from 'react';
import { HomeKeyLine } from '../../account/paying/HomeKeyLine.tsx';
import { PayerHint } from '../../account/paying/PayerHint.tsx';
import { AgentPicker } from '../../chat/head/AgentPicker.tsx';
import { followAgents } from '../../composer/agents/agentChoice.ts';

interface GoRowProps {
  starting: boolean;
  /**
   * The reason why the button is blocked, or null when it may be pressed; the hint about Enter
   * shows only with null.
   */
  waiting: string | null;
  error: string | null;
  /** The film follows a reference video. */
  isRemix: boolean;
  /** Nothing is said about what shall be otherwise. */
  isCopy: boolean;
  onGo: () => void;
  /** At the end of the row. */
  children?: ReactNode;
}

export function GoRow({ children, error, isCopy, isRemix, onGo, starting, waiting }: GoRowProps) {
  // Passed as the effect itself, so it runs once when the row appears, and a function it returns
  // would run when the row goes.
  useEffect(followAgents, []);
  return (
    <>
      <div className="mt-4 flex flex-none items-center gap-2.5">
        <Button
          kind="go"
          size="go"
          busy={starting}
          blocked={waiting}
          title={waiting ? undefined : 'Let’s go (Enter)'}
          onClick={onGo}
        >
          {starting ? 'Starting' : 'Let’s go'}
        </Button>
        <AgentPicker project={null} />
        {children}
      </div>
      {isRemix ? <PayerHint /> : <HomeKeyLine />}
      {isCopy && (
        <p role="status" className="mt-1 text-read text-ink-2">
          Send as is for a 1:1 copy
        </p>
      )}
      {error && (
        <p role="alert" className="mt-3 text-read text-failed select-text">
          {error}
        </p>
      )}
    </>
  );
}
