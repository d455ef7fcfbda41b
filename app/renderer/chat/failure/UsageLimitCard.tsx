/*
 * Shows a usage limit and the ways past it: wait, use another account, add one, or switch the
 * agent. The phase of useAgentSignIn picks what is drawn: checking, signing in, failed, or
 * otherwise the limit itself. Those views share one frame object, so the element, its label and
 * its minimum height carry over from step to step. Switching accounts and finishing a sign-in both
 * lead to a resend of the same job with the same engine.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { useEffect, useState } from 'react';
import { checkAgents } from '../../composer/agents/agentChoice.ts';
import { SignInWays } from '../../composer/connect/SignInWays.tsx';
import { useAgentSignIn } from '../../composer/connect/useAgentSignIn.ts';
import { resend } from '../../composer/send/resend.ts';
import { failureSentence, track } from '../../frame/reports.ts';
import type { FailureCopy } from '../model/failureCopy.ts';
import { usageLimitSummary } from '../model/usageLimitSummary.ts';
import { usePress } from '../usePress.ts';
import { FailureButtons } from './FailureButtons.tsx';
import { FailureFrame } from './FailureFrame.tsx';

interface UsageLimitCardProps {
  job: AgentJob;
  row: EngineRow | undefined;
  copy: FailureCopy;
}

/** The agent's plan has run out for now: wait, or go on with another account or agent. */
export function UsageLimitCard({ copy: { actions, limit }, job, row }: UsageLimitCardProps) {
  const { engine } = job;
  const { busy, press } = usePress();
  const limits = useLimitLines(engine);
  // Kept as state through a callback ref; addAccount reads its height.
  const [card, setCard] = useState<HTMLDivElement | null>(null);
  /** The steps of a sign-in take the card's place, and the list above them stays where it is. */
  const [minHeight, setMinHeight] = useState<number>();
  // The empty list of dependencies ties the report to the mounting of the card, not to its later
  // phases.
  useEffect(() => track('usage_limit_card:shown'), []);
  // The first account that is not the current one; further accounts get no button here.
  const other = row?.accounts?.find(({ current }) => !current);
  const { cancel, phase, problem, start } = useAgentSignIn({
    engine,
    adding: true,
    // The resend takes the place of a check, and the answer is false whatever came of it.
    recheck: () => resend(job, engine).then(() => false),
  });

  // The order matters: the account is switched, the agents are read anew, and only then does the
  // message go. A failed switch throws, so the resend is never reached.
  async function switchTo(account: string) {
    track('usage_limit_card:use_account');
    try {
      await desktop.agent.switchAccount(engine, account);
    } catch (failure) {
      throw new Error(failureSentence(failure, 'Could not switch account'), { cause: failure });
    } finally {
      // Runs after a failed switch too, so that the list shows the account that is really in use.
      await checkAgents();
    }
    await resend(job, engine);
  }

  function addAccount() {
    track('usage_limit_card:switch_account');
    // Measured before start, while the full card is still drawn; the shorter sign-in steps then
    // cannot shrink it.
    setMinHeight(card?.offsetHeight);
    return start();
  }

  const frame = { ref: setCard, style: { minHeight }, 'aria-label': 'Usage limit', 'data-failure': 'usage-limit' };
  // During a sign-in only the switch to another agent stays on offer; retry, snooze and cancelling
  // the held message are left out.
  const others = <FailureButtons job={job} actions={actions.filter(({ kind }) => kind === 'switch')} />;
  const button = (label: string, onClick: () => void, kind: 'line' | 'solid' | 'plain' = 'line') => (
    <Button kind={kind} size="tool" className="max-w-full" aria-busy={busy || undefined} onClick={onClick}>
      <span className="truncate">{label}</span>
    </Button>
  );
  // Comes without buttons: while this phase lasts there is nothing to press.
  if (phase === 'checking') return <FailureFrame {...frame} mark="busy" title={`Checking ${row?.label ?? engine}`} />;
  if (phase === 'signing-in') {
    return (
      <FailureFrame
        {...frame}
        mark="busy"
        title="Finish in your browser"
        line="Your message goes again when you are back."
        buttons={
          <>
            {button('Cancel', cancel)}
            {others}
          </>
        }
      >
        <SignInWays engine={engine} takesCode={row?.takesSignInCode === true} />
      </FailureFrame>
    );
  }
  if (phase === 'failed') {
    return (
      <FailureFrame
        {...frame}
        title="Sign-in didn't finish"
        line={problem ?? 'Your message is still held.'}
        buttons={
          <>
            {button('Cancel', cancel, 'plain')}
            {button('Try again', () => press(addAccount), 'solid')}
            {others}
          </>
        }
      />
    );
  }
  // The mark is given after limit is spread, so it is 'waits' whatever limit holds.
  return (
    <FailureFrame
      {...frame}
      {...limit}
      mark="waits"
      buttons={
        <>
          {other && button(`Use ${other.label}`, () => press(() => switchTo(other.id)))}
          {row?.canAddAccount && button('Add an account', () => press(addAccount))}
          <FailureButtons job={job} actions={actions} />
        </>
      }
    >
      {limits && <p className="figures text-tool whitespace-pre-line text-ink-3">{limits}</p>}
    </FailureFrame>
  );
}

/** The agent's other limits; the one that was reached is the card itself. */
function useLimitLines(engine: string): string | undefined {
  // Stays undefined until the limits are read, and if the call fails; the card is then drawn
  // without these lines.
  const [lines, setLines] = useState<string>();
  useEffect(() => {
    desktop.agent.usageLimits().then((all) => {
      // At exactly 100 used, Number(true) is 1 and the first line of the label is dropped; below
      // that, 0 keeps them all. With one line at 100, an empty text is left and no paragraph is
      // drawn.
      const summary = usageLimitSummary(all[engine], Date.now());
      setLines(
        summary?.label
          .split('\n')
          .slice(Number(summary.used === 100))
          .join('\n'),
      );
    }, console.warn);
  }, [engine]);
  return lines;
}
