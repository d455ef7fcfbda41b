/*
 * Offers a command to run in a terminal, inside a fold that can start open. The command is shown
 * behind the shell's prompt sign but copied without it, so that what is pasted runs as it is. A
 * button to open the terminal and a prompt for the Claude app appear where they apply.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Fold } from '@vantora/kit/controls/Fold.tsx';
import type { ReactNode } from 'react';
import { isMac, systemWords } from '../../frame/platform.ts';
import { CommandLine } from './CommandLine.tsx';

interface TerminalCommandProps {
  summary: string;
  command: string;
  /**
   * Passed straight to the fold; the sign-in view sets it, since by then the person has waited
   * long enough to need this.
   */
  open?: boolean;
  /** For the command of Claude: its app can run it too. */
  prompt?: string | undefined;
  children?: ReactNode;
}

/** Something that the person can do in a terminal, in place of the app. */
export function TerminalCommandDetails({ children, command, open, prompt, summary }: TerminalCommandProps) {
  // The button needs both a Mac and a desktop bridge that has openTerminal; testing for the method
  // keeps a bridge without it from failing on the press.
  return (
    <Fold label={summary} open={open}>
      <div className="grid gap-2 pt-1 text-read text-ink-2">
        <CommandLine command={`${systemWords.prompt} ${command}`} copied={command} />
        <div className="flex flex-wrap items-center gap-2">
          Open {systemWords.shell} and paste it
          {isMac && 'openTerminal' in desktop.agent && (
            <Button kind="line" size="tool" onClick={() => void desktop.agent.openTerminal()}>
              Open Terminal
            </Button>
          )}
        </div>
        {prompt && (
          <>
            Have the Claude app?
            <CommandLine command={prompt} label="Copy a prompt for the Claude app" />
          </>
        )}
        {children}
      </div>
    </Fold>
  );
}
