/*
 * Covers the time in which a person signs in with the browser. It shows either a code to confirm
 * there or a waiting block with the link, a field for a code to bring back and, after a while, the
 * command for a terminal. The outcome does not arrive here: signInAgent is awaiting the setup and
 * moves the store's step, which takes this view away. The buttons just cancel, reopen the page or
 * hand over a code.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { useEffect, useRef, useState } from 'react';
import { useAgentChoice } from '../agents/agentChoice.ts';
import { CommandLine } from './CommandLine.tsx';
import { nameOf, signInAgent } from './connectAgent.ts';
import { type ConnectState, useConnect } from './connectStore.ts';
import { TerminalCommandDetails } from './TerminalCommandDetails.tsx';

/** After which another way is offered. */
const longWaitMs = 45_000;

/** The person is in the browser; what they may need from here, or bring back. */
export function SignInWait({ state }: { state: ConnectState }) {
  const { agent, code, link, since } = state;
  const row = useAgentChoice(({ engines }) => engines.find(({ id }) => id === agent));
  // Counted from the start of the sign-in, not from the first render: a view that appears 20
  // seconds in waits 25 more.
  const waited = useLater(since + longWaitMs);
  const [reopened, setReopened] = useState(false);
  const element = useRef<HTMLDivElement>(null);
  // This return has to stay below the hooks, since code can arrive after the first render and
  // React needs the same hooks in each one.
  if (code) return <CodeBox code={code} />;
  function reopen() {
    // The ref is set by the time a click can happen. When the block has no input, the optional
    // call does nothing.
    setReopened(true);
    // Whoever comes back from there may bring a code.
    element.current!.querySelector('input')?.focus();
  }
  // Having reopened the page is the newer news, so it wins over the long wait.
  const lead = reopened ? 'The page is open again. ' : waited ? 'Still waiting. ' : '';
  return (
    <div ref={element} className="flex flex-col gap-2.5">
      <p role="status" className="flex items-center gap-2">
        <Spinner />
        {lead}Sign in with your browser, then come back.
      </p>
      <div className="flex flex-wrap gap-2">
        {link && (
          <ExternalLinkButton href={link} onClick={reopen}>
            Open the sign-in page again
          </ExternalLinkButton>
        )}
        <Button onClick={cancelSignIn}>Cancel</Button>
      </div>
      {row?.takesSignInCode && <PasteCode agent={agent} />}
      {link && (
        <div className="flex flex-col gap-1.5">
          <span className="text-read text-ink-2">If your browser didn’t open, use this link.</span>
          <CommandLine command={link} label="Copy the sign-in link" />
        </div>
      )}
      {waited && row?.signInCommand && (
        <TerminalCommandDetails
          summary="Or sign in yourself"
          open
          command={row.signInCommand}
          prompt={agent === 'claude' ? `Run "${row.signInCommand}" in a terminal and sign me in.` : undefined}
        />
      )}
    </div>
  );
}

/**
 * Writes no state: the setup then ends as cancelled, and signInAgent puts the step back to
 * 'sign-in'.
 */
const cancelSignIn = () => void desktop.agent.cancelSetup();

function CodeBox({ code: { code, url } }: { code: NonNullable<ConnectState['code']> }) {
  return (
    <div className="flex flex-col gap-2.5">
      <p>Confirm this code in your browser.</p>
      <CommandLine command={code} label="Copy the code" />
      <div className="flex gap-2">
        <ExternalLinkButton primary href={url}>
          Open browser
        </ExternalLinkButton>
        <Button onClick={cancelSignIn}>Cancel</Button>
      </div>
    </div>
  );
}

/**
 * Holds the typed code and the last answer to it. 'earlier' brings the error and the offer of a
 * new code, 'taken' locks the button, and any other answer clears both.
 */
export function PasteCode({ agent }: { agent: string }) {
  const [text, setText] = useState('');
  const [earlier, setEarlier] = useState(false);
  const [sent, setSent] = useState(false);
  return (
    <form
      data-personal
      className="flex flex-col gap-1.5"
      onSubmit={async (event) => {
        // Without this the browser would submit the form itself and load a page over the app.
        event.preventDefault();
        const answer = await desktop.agent.pasteSignInCode(text);
        setEarlier(answer === 'earlier');
        setSent(answer === 'taken');
      }}
    >
      <div className="flex items-end gap-2">
        <Field
          className="min-w-0 flex-1"
          label="Paste the code from your browser"
          hint={`Only if the page of ${nameOf(agent)} shows one.`}
          error={earlier ? 'This code is from an earlier sign-in. Use the newest browser tab.' : undefined}
          autoComplete="off"
          spellCheck={false}
          value={text}
          suffix={
            <TextButton type="submit" disabled={!text.trim() || sent}>
              {sent ? 'Checking' : 'Continue'}
            </TextButton>
          }
          onChange={({ target }) => {
            setText(target.value);
            // Both answers were about the old text, so an edit drops them and the button can be
            // pressed again.
            setEarlier(false);
            setSent(false);
          }}
        />
      </div>
      {earlier && (
        <TextButton className="self-start" onClick={() => void newSignIn(agent)}>
          Get a new code
        </TextButton>
      )}
    </form>
  );
}

/**
 * The running sign-in is ended before the next begins. The place is read after that wait, because
 * the sheet may have been closed meanwhile, and a closed one must not start a sign-in.
 */
async function newSignIn(agent: string) {
  await desktop.agent.cancelSetup();
  if (useConnect.getState().place !== 'closed') await signInAgent(agent);
}

/** True once the time has come. */
function useLater(at: number): boolean {
  const [late, setLate] = useState(false);
  useEffect(() => {
    // A time already past gives a delay of 0 instead of a negative one. The third argument is what
    // setLate receives, so no closure is needed.
    const timer = setTimeout(setLate, Math.max(0, at - Date.now()), true);
    // Stops the timer when the view goes or the time changes.
    return () => clearTimeout(timer);
  }, [at]);
  return late;
}
