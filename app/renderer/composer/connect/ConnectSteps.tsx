/*
 * Draws the setup of one agent as a list of three steps and opens the body of the one that needs
 * attention. The step in the connect store is looked up in a table of marks; the marks give the
 * icons, and the first mark that is 'now' or 'failed' gives the place of the body. The body's
 * buttons call into connectAgent, which writes the next step to the store, and that renders the
 * list anew. Nothing here keeps state of its own.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { ReactNode } from 'react';
import { RunClock } from '../../runs/RunClock.tsx';
import { useAgentChoice } from '../agents/agentChoice.ts';
import { CommandLine } from './CommandLine.tsx';
import { checkAgain, installAgent, signInAgent } from './connectAgent.ts';
import type { ConnectState } from './connectStore.ts';
import { ByHand, SetupFailure } from './SetupFailure.tsx';
import { SignInWait } from './SignInWait.tsx';

/**
 * A row of the table below holds at most one 'now' or 'failed', which is what lets the list open a
 * single body.
 */
type Mark = 'pending' | 'now' | 'done' | 'failed';

/** Where each of the three steps stands, by the step of the sheet. */
const marks: Record<ConnectState['step'], [Mark, Mark, Mark]> = {
  choose: ['pending', 'pending', 'pending'],
  install: ['now', 'pending', 'pending'],
  installing: ['now', 'pending', 'pending'],
  'install-failed': ['failed', 'pending', 'pending'],
  'sign-in': ['done', 'now', 'pending'],
  'signing-in': ['done', 'now', 'pending'],
  'sign-in-failed': ['done', 'failed', 'pending'],
  'could-not-check': ['done', 'done', 'failed'],
  'full-access': ['done', 'done', 'done'],
  connected: ['done', 'done', 'done'],
};

/** The way of one agent, from its program to its first answer. */
export function ConnectSteps({ state }: { state: ConnectState }) {
  // The store keeps just the id of the agent; its name, commands and abilities come from the
  // engine list, so a fresh reading of that list shows up here.
  const row = useAgentChoice(({ engines }) => engines.find(({ id }) => id === state.agent));
  // An id that is not in the list, such as the empty one before a choice, draws nothing.
  if (!row) return null;
  const { label } = row;
  const titles = [`Install ${label}`, 'Sign in with your account', 'Check that it answers'];
  // For 'signing-in' the marks are done, now, pending, so place is 1 and the second item opens.
  // For 'connected' no mark matches, place is -1, and no item opens or counts as the current step.
  const place = marks[state.step].findIndex((mark) => mark === 'now' || mark === 'failed');
  return (
    <ol aria-label={`Connect ${label}`} className="mt-5 flex flex-col gap-3">
      {titles.map((title, step) => (
        <li key={title} aria-current={step === place ? 'step' : undefined} className="flex gap-2.5">
          <StepMark mark={marks[state.step][step]!} />
          <div className="min-w-0 flex-1">
            <span className={step === place ? 'font-strong' : 'text-ink-2'}>{title}</span>
            {step === place && (
              <div className="mt-2.5 mb-1.5">
                <StepBody state={state} row={row} />
              </div>
            )}
          </div>
        </li>
      ))}
    </ol>
  );
}

function StepMark({ mark }: { mark: Mark }): ReactNode {
  // Keyed by Mark, so a new kind of mark needs a look here as well as its rows in the table.
  const looks = {
    pending: <i className="size-[5px] rounded-full bg-line-control" />,
    now: <i className="size-2 rotate-45 rounded-[1.5px] bg-running" />,
    done: <Icon name="check" size={14} className="text-ink-3" />,
    failed: <i className="size-[5px] rounded-full bg-failed" />,
  };
  // The fixed box keeps the titles in line although the marks differ in size.
  return <span className="grid h-[21px] w-3.5 flex-none place-items-center">{looks[mark]}</span>;
}

/** What the step asks of the person, or what it is at. */
export function StepBody({ row, state }: { row: EngineRow; state: ConnectState }) {
  // signInCommand falls back to an empty string because the step by hand needs a string to show.
  const { docsUrl, id, installCommand, label, signInCommand = '', signsInByBrowser } = row;
  const { checking, failure, since, slow, step } = state;
  // The chat has its green button already.
  const strong = state.place === 'chat' ? 'solid' : 'go';
  // Shared by the steps that the person finishes outside the app. checking comes from the store,
  // so the button is also busy when a return to the window began the check.
  const again = (
    <Button kind="line" busy={checking} onClick={() => void checkAgain()}>
      {checking ? 'Checking' : 'Check again'}
    </Button>
  );
  switch (step) {
    // With a command the app can run the installer itself, and the same command is there to copy.
    // Without one the person installs it elsewhere, so what is left is the maker's page, if known,
    // and a new check.
    case 'install':
      return installCommand ? (
        <div className="flex flex-col gap-2.5">
          <p className="text-read text-ink-2">From its maker, with this command. You need nothing else.</p>
          <CommandLine command={installCommand} />
          <div className="flex">
            <Button kind="go" onClick={() => void installAgent(id)}>
              Install {label}
            </Button>
          </div>
        </div>
      ) : (
        <div className="flex gap-2">
          {docsUrl && <ExternalLinkButton href={docsUrl}>How to install it</ExternalLinkButton>}
          {again}
        </div>
      );
    // since is set when the setup is confirmed, so the clock leaves out the time spent answering
    // that question. Cancel writes nothing to the store: installAgent is still awaiting the setup,
    // and moves the step back once the result says it was cancelled.
    case 'installing':
      return (
        <div className="flex flex-col gap-1.5">
          <div role="progressbar" aria-label={`Installing ${label}`} className="flex items-center gap-2">
            <Spinner />
            <span>Installing</span>
            <span className="figures text-tool text-ink-3">
              <RunClock since={since} />
            </span>
            <span className="flex-1" />
            <Button onClick={() => void desktop.agent.cancelSetup()}>Cancel</Button>
          </div>
          {slow && <p className="text-read text-ink-2">Still downloading, this connection is slow.</p>}
        </div>
      );
    // A null failure draws nothing. The retry starts the whole installation again through
    // installAgent, which clears the old failure first.
    case 'install-failed':
      return failure && <SetupFailure failure={failure} retry={() => void installAgent(id)} />;
    // An agent that signs in by browser is started from here. Any other asks its questions in a
    // terminal, where the app does not see the end of it, so a new check stands beside the
    // command.
    case 'sign-in':
      return signsInByBrowser ? (
        <div className="flex">
          <Button kind={strong} onClick={() => void signInAgent(id)}>
            Sign in to {label}
          </Button>
        </div>
      ) : (
        <div className="flex flex-col gap-2.5">
          <ByHand command={signInCommand}>{label} asks a few things as you sign in. Run this in a terminal.</ByHand>
          <div className="flex">{again}</div>
        </div>
      );
    case 'signing-in':
      return <SignInWait state={state} />;
    case 'sign-in-failed':
      return failure && <SetupFailure failure={failure} retry={() => void signInAgent(id)} kind={strong} />;
    // There is no command to offer here. The reason is the agent's own start error when it gave
    // one; without it the sentence ends after "does not start."
    case 'could-not-check':
      return (
        <div className="flex flex-col gap-2.5">
          <p role="alert" className="text-failed select-text">
            {label} is installed, but it does not start. {failure?.message}
          </p>
          <div className="flex">{again}</div>
        </div>
      );
    // None of these has a 'now' or 'failed' mark, so the list above never asks for their body.
    // They are named so that the switch covers every step of the table.
    case 'choose':
    case 'full-access':
    case 'connected':
      return null;
  }
}
