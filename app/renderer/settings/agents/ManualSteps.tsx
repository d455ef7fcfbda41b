import { CommandLine } from '../../composer/connect/CommandLine.tsx';
import { systemWords } from '../../frame/platform.ts';

interface ManualStepsProps {
  action: { label: string; text: string };
  /** The agent's name. */
  agent: string;
  /** The last step, where it is not the usual one. */
  last?: string;
}

/** How to do something in a terminal, step by step. */
export function ManualSteps({ action: { label, text }, agent, last }: ManualStepsProps) {
  const { enterKey, shell } = systemWords;
  const usual =
    label === 'Copy sign-in command' ? 'Finish signing in, then come back here.' : 'Come back here when it is done.';
  return (
    <ol className="grid list-decimal gap-2 pl-5 text-read text-ink-2 marker:text-ink-3">
      <li>Open {shell}.</li>
      <li>
        <div className="grid gap-1.5">
          Paste this and press {enterKey}:
          <CommandLine command={text} label={`${label} for ${agent}`} />
        </div>
      </li>
      <li>{last ?? usual}</li>
    </ol>
  );
}
