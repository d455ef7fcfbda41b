/*
 * Shows the dialog that takes a person from having no agent to having one that works, drawn wholly
 * from the connect store. The store's step picks the heading, the buttons and the body: the list
 * of agents while one is being chosen, the three setup steps after that. Returning to the app's
 * window triggers a fresh check of the agent, also while the setup is shown in the chat and this
 * dialog stays shut. Closing goes through closeConnect, which also ends a running setup and
 * rejects the request that waits.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useEffect, useRef } from 'react';
import { AgentChoices } from './AgentChoices.tsx';
import { checkAgain, closeConnect, nameOf } from './connectAgent.ts';
import { ConnectSteps } from './ConnectSteps.tsx';
import { type ConnectState, useConnect } from './connectStore.ts';

function heading({ agent, forSend, step }: ConnectState): { title: string; description: string } {
  // Answered before the name is looked up, because no agent need be picked yet: agent can be the
  // empty string here.
  if (step === 'choose') {
    return { title: 'Connect an agent', description: 'Choose an agent to make your videos on this computer.' };
  }
  const name = nameOf(agent);
  // A held request leaves as soon as the agent is connected, so forSend changes what the person is
  // told.
  if (step === 'connected') {
    const description = forSend ? 'Zibbo is sending your change now.' : 'Zibbo can make your videos now.';
    return { title: `${name} is connected`, description };
  }
  const description = `Zibbo makes your videos with ${name} on this computer. Set it up once.`;
  return { title: `Connect ${name}`, description };
}

/** From no agent to one that works. Whatever waits for it goes on by itself. */
export function ConnectSheet() {
  const state = useConnect();
  const { failure, place, step } = state;
  const body = useRef<HTMLDivElement>(null);
  // The place 'chat' counts as under way but not as open; the effect below therefore tests for
  // 'closed' instead of using this value.
  const open = place === 'window';
  // Somebody who installs or signs in elsewhere comes back to a sheet that knows it.
  useEffect(() => {
    if (place === 'closed') return;
    // Repeated focus events do no harm: checkAgain returns at once while a check, an installation
    // or a sign-in is running.
    const look = () => void checkAgain();
    window.addEventListener('focus', look);
    return () => window.removeEventListener('focus', look);
  }, [place]);
  // While a setup runs, the way back to the choice is hidden, and leaving means closing, which
  // cancels the setup.
  const atWork = step === 'installing' || step === 'signing-in';
  return (
    <Dialog
      open={open}
      onOpenChange={(next) => next || closeConnect()}
      disablePointerDismissal
      // It opens on the Enter that sends: a second one must not install anything.
      initialFocus={body}
      className="w-[460px]"
      {...heading(state)}
      actions={
        step !== 'connected' && (
          <>
            {step !== 'choose' && !atWork && (
              <span className="mr-auto flex items-center">
                <TextButton onClick={() => useConnect.setState({ step: 'choose', agent: '', failure: null })}>
                  Choose another agent
                </TextButton>
              </span>
            )}
            <Button size="home" onClick={closeConnect}>
              {state.forSend ? 'Not now' : 'Close'}
            </Button>
          </>
        )
      }
    >
      <div ref={body} tabIndex={-1} data-connect={step} className="outline-none">
        {step === 'choose' ? <AgentChoices state={state} /> : <ConnectSteps state={state} />}
        {step === 'choose' && failure && (
          <p role="alert" className="mt-3 text-failed select-text">
            {failure.message}
          </p>
        )}
      </div>
    </Dialog>
  );
}
