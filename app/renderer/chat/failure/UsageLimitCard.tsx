import { Button } from '@vantora/kit/controls/Button.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { setupStep } from '@vantora/studio-contracts/agents/setupStep.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { useEffect, useState } from 'react';
import { checkAgents } from '../../composer/agents/agentChoice.ts';
import { CommandLine } from '../../composer/connect/CommandLine.tsx';
import { PasteCode } from '../../composer/connect/SignInWait.tsx';
import { resend } from '../../composer/send/resend.ts';
import { failureSentence, track } from '../../frame/reports.ts';
import type { FailureCopy } from '../model/failureCopy.ts';
import { usageLimitSummary } from '../model/usageLimitSummary.ts';
import { usePress } from '../usePress.ts';
import { FailureButtons } from './FailureButtons.tsx';
import { FailureFrame } from './FailureFrame.tsx';

type Phase = 'idle' | 'signing-in' | 'checking' | { problem: string | undefined };

interface UsageLimitCardProps {
  job: AgentJob;
  row: EngineRow | undefined;
  copy: FailureCopy;
}

/** The agent's plan has run out for now: wait, or go on with another account or agent. */
export function UsageLimitCard({ copy: { actions, limit }, job, row }: UsageLimitCardProps) {
  const { engine } = job;
  const [phase, setPhase] = useState<Phase>('idle');
  const { busy, press } = usePress();
  const limits = useLimitLines(engine);
  const [card, setCard] = useState<HTMLDivElement | null>(null);
  /** The steps of a sign-in take the card's place, and the list above them stays where it is. */
  const [minHeight, setMinHeight] = useState<number>();
  useEffect(() => track('usage_limit_card:shown'), []);
  const other = row?.accounts?.find(({ current }) => !current);

  async function switchTo(account: string) {
    track('usage_limit_card:use_account');
    try {
      await desktop.agent.switchAccount(engine, account);
    } catch (failure) {
      throw new Error(failureSentence(failure, 'Could not switch account'), { cause: failure });
    } finally {
      await checkAgents();
    }
    await resend(job, engine);
  }

  async function addAccount() {
    track('usage_limit_card:switch_account');
    setMinHeight(card?.offsetHeight);
    try {
      const result = await signInAnother(engine, setPhase);
      setPhase(result.ok || result.cancelled ? 'idle' : { problem: result.message });
      if (result.ok) await resend(job, engine);
    } catch (failure) {
      setPhase({ problem: failureSentence(failure) });
    }
  }

  const frame = { ref: setCard, style: { minHeight }, 'aria-label': 'Usage limit', 'data-failure': 'usage-limit' };
  const others = <FailureButtons job={job} actions={actions.filter(({ kind }) => kind === 'switch')} />;
  const button = (label: string, onClick: () => void, kind: 'line' | 'solid' | 'plain' = 'line') => (
    <Button kind={kind} size="tool" className="max-w-full" aria-busy={busy || undefined} onClick={onClick}>
      <span className="truncate">{label}</span>
    </Button>
  );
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
            {button('Cancel', () => void desktop.agent.cancelSetup())}
            {others}
          </>
        }
      >
        <SignInWays engine={engine} takesCode={row?.takesSignInCode === true} />
      </FailureFrame>
    );
  }
  if (phase !== 'idle') {
    return (
      <FailureFrame
        {...frame}
        title="Sign-in didn't finish"
        line={phase.problem ?? 'Your message is still held.'}
        buttons={
          <>
            {button('Cancel', () => setPhase('idle'), 'plain')}
            {button('Try again', () => press(addAccount), 'solid')}
            {others}
          </>
        }
      />
    );
  }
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

/** For a browser that did not open, and for a page that ends with a code to bring back. */
function SignInWays({ engine, takesCode }: { engine: string; takesCode: boolean }) {
  const [link, setLink] = useState<string | null>(null);
  useEffect(() => {
    const read = () => void desktop.agent.signInLink().then((now) => now && setLink(now), console.warn);
    read();
    return desktop.agent.onSetupConfirmed(read);
  }, []);
  return (
    <>
      {link && <CommandLine command={link} label="Copy the sign-in link" />}
      {takesCode && <PasteCode agent={engine} />}
    </>
  );
}

/** The account that was in use stays so unless the new one is signed in. */
async function signInAnother(engine: string, onPhase: (phase: Phase) => void) {
  await desktop.agent.beginAddAccount(engine);
  let isAdded = false;
  try {
    onPhase('signing-in');
    const result = await desktop.agent.setup(setupStep('sign-in', engine));
    isAdded = result.ok;
    if (isAdded) onPhase('checking');
    return result;
  } finally {
    await desktop.agent.finishAddAccount(engine, isAdded);
    await checkAgents();
  }
}

/** The agent's other limits; the one that was reached is the card itself. */
function useLimitLines(engine: string): string | undefined {
  const [lines, setLines] = useState<string>();
  useEffect(() => {
    desktop.agent.usageLimits().then((all) => {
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
