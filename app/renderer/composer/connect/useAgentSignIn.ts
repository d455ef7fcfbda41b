import { setupStep } from '@vantora/studio-contracts/agents/setupStep.ts';
import { useEffect, useRef, useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { readAgents } from '../agents/agentChoice.ts';

type Phase = 'idle' | 'signing-in' | 'checking' | 'failed';

interface SignInParts {
  engine: string;
  /** Whether the agent can be used now; then the phase stays "checking", and the caller goes on. */
  recheck: () => Promise<boolean>;
  /** As one more account. The one in use stays so until the new one is signed in. */
  adding?: boolean | undefined;
}

/** One sign-in at a time: what an older one answers changes nothing any more. */
export function useAgentSignIn({ adding = false, engine, recheck }: SignInParts) {
  const [phase, setPhase] = useState<Phase>('idle');
  const [problem, setProblem] = useState<string | null>(null);
  const latest = useRef(0);
  useEffect(() => () => void (latest.current += 1), []);

  async function signIn(onSigned: () => void) {
    if (adding) await desktop.agent.beginAddAccount(engine);
    let isAdded = false;
    try {
      const answer = await desktop.agent.setup(setupStep('sign-in', engine));
      isAdded = answer.ok;
      if (isAdded) onSigned();
      return answer;
    } finally {
      if (adding) await desktop.agent.finishAddAccount(engine, isAdded);
      // Also for somebody who has gone elsewhere meanwhile.
      if (isAdded) await readAgents().catch(console.warn);
    }
  }

  async function start() {
    const mine = (latest.current += 1);
    const isMine = () => mine === latest.current;
    setPhase('signing-in');
    setProblem(null);
    try {
      const { cancelled, message, ok } = await signIn(() => isMine() && setPhase('checking'));
      if (!isMine()) return;
      if (cancelled) return setPhase('idle');
      if (!ok) {
        setProblem(message ?? null);
        return setPhase('failed');
      }
      if (!(await recheck()) && isMine()) setPhase('idle');
    } catch (failure) {
      if (!isMine()) return;
      setProblem(failureSentence(failure, 'Sign-in did not finish.'));
      setPhase('failed');
    }
  }

  function cancel() {
    latest.current += 1;
    if (phase === 'signing-in') void desktop.agent.cancelSetup();
    setPhase('idle');
  }

  return { phase, problem, start, cancel };
}
