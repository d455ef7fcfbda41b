/*
 * Tells why a setup step failed and offers a retry, with a command to run by hand when the failure
 * carries one. The caller decides what a retry means, so the same block serves the installation
 * and the sign-in. ByHand is the shared pairing of a sentence and a command to copy, also used by
 * a sign-in that has no browser page.
 */
import { Button, type ButtonKind } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { systemWords } from '../../frame/platform.ts';
import { CommandLine } from './CommandLine.tsx';
import type { ConnectState } from './connectStore.ts';

/**
 * The failure must not be null; callers test for that before they render this.
 */
interface SetupFailureProps {
  failure: NonNullable<ConnectState['failure']>;
  retry: () => void;
  kind?: ButtonKind;
}

/** What went wrong, with a second try and a way by hand. */
export function SetupFailure({ failure: { command, mends, message }, kind = 'go', retry }: SetupFailureProps) {
  // mends decides the order. A command that mends the cause stands above the button, since it has
  // to run before the retry can work; any other is an alternative to the retry and stands below.
  // An absent or empty command shows neither.
  return (
    <div className="flex flex-col gap-2.5">
      <p role="alert" className="flex gap-2 text-failed select-text">
        <Icon name="warn" size={15} className="mt-[3px] flex-none" />
        <span className="min-w-0 break-words">{message}</span>
      </p>
      {command && mends && <ByHand command={command}>Run this in {systemWords.shell}, then try again.</ByHand>}
      <div className="flex">
        <Button kind={kind} onClick={retry}>
          Try again
        </Button>
      </div>
      {command && !mends && <ByHand command={command}>Or run it yourself in {systemWords.shell}</ByHand>}
    </div>
  );
}

export function ByHand({ command, children }: { command: string; children: React.ReactNode }) {
  return (
    <div className="flex flex-col gap-1.5">
      <span className="text-read text-ink-2">{children}</span>
      <CommandLine command={command} />
    </div>
  );
}
