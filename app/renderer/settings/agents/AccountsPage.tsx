/*
 * Lists the accounts of one agent, switches the agent between them and signs in a further one. The
 * list comes from the row prop, so the check mark moves when a new row arrives, while the local
 * state only says which switch is still running. Adding an account runs beside this through
 * useAgentSignIn, whose phase picks the lower block: a button while idle or failed, otherwise
 * progress with Cancel.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { useState } from 'react';
import { changeAgents } from '../../composer/agents/agentChoice.ts';
import { SignInWays } from '../../composer/connect/SignInWays.tsx';
import { useAgentSignIn } from '../../composer/connect/useAgentSignIn.ts';
import { BackHeader } from './AgentPage.tsx';

/** With which of the person's accounts an agent works. */
export function AccountsPage({ onBack, row }: { row: EngineRow; onBack: () => void }) {
  // A row may come without accounts. The empty default keeps the map below working and brings up a
  // sentence instead, which depends on whether the agent is signed out.
  const { accounts = [], id, label, state, takesSignInCode } = row;
  /** The agent is asked anew for each account, which takes a moment. */
  const [coming, setComing] = useState<string>();
  // Runs only for an account that is not current, because the click handler stops at a truthy
  // current.
  async function choose(account: string) {
    // One switch at a time: while an account is pending, a click on another is dropped, not
    // queued.
    if (coming) return;
    setComing(account);
    await changeAgents(() => desktop.agent.switchAccount(id, account));
    // The spinner stays until changeAgents has settled. After that the row's own current flag
    // decides where the check mark stands.
    setComing(undefined);
  }
  // The recheck passed here resolves to false each time, and adding marks the sign-in as one for a
  // further account. The phases idle and failed offer the start button, and SignInWays appears in
  // signing-in alone.
  const { cancel, phase, problem, start } = useAgentSignIn({ engine: id, adding: true, recheck: async () => false });
  return (
    <>
      <BackHeader onBack={onBack} />
      <section aria-label="Accounts" data-agent-accounts={id}>
        <h2 className="cut-wide mb-3 text-title">Accounts of {label}</h2>
        {accounts.length === 0 && (
          <p className="border-t border-line py-[13px] text-ink-2">
            {state === 'signed-out' ? 'Nobody is signed in.' : `${label} works with the account it is signed in with.`}
          </p>
        )}
        <ul data-private>
          {accounts.map(({ current, id: account, label: name }) => (
            <li key={account} className="border-t border-line py-1.5">
              <button
                type="button"
                aria-pressed={current === true}
                title={name}
                aria-busy={coming === account || undefined}
                onClick={() => void (current || choose(account))}
                className="-mx-2 flex w-[calc(100%+16px)] items-center gap-2 rounded-control px-2 py-2 text-left transition-colors hover:bg-hover"
              >
                <span className="min-w-0 flex-1 truncate">{name}</span>
                {coming === account ? <Spinner /> : current && <Icon name="check" size={16} />}
              </button>
            </li>
          ))}
        </ul>
        <div className="grid gap-3 border-t border-line py-[13px]">
          {phase === 'idle' || phase === 'failed' ? (
            <>
              {phase === 'failed' && (
                <p role="alert" className="text-read text-failed">
                  {problem ?? 'Sign-in did not finish.'}
                </p>
              )}
              <Button kind="line" className="w-fit" onClick={() => void start()}>
                {phase === 'failed' ? 'Try again' : 'Add an account'}
              </Button>
            </>
          ) : (
            <>
              <p role="status" className="flex items-center gap-2">
                <Spinner />
                {phase === 'checking' ? `Checking ${label}` : 'Finish in your browser, then come back.'}
              </p>
              {phase === 'signing-in' && <SignInWays engine={id} takesCode={takesSignInCode === true} />}
              <Button className="w-fit" onClick={cancel}>
                Cancel
              </Button>
            </>
          )}
        </div>
      </section>
    </>
  );
}
