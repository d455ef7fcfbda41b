import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { copyText } from '../../frame/copyText.ts';

interface CommandLineProps {
  command: string;
  /** What is copied, where that is not what is shown. */
  copied?: string | undefined;
  /** The button's name, for those who cannot see it. */
  label?: string;
  onCopied?: (() => void) | undefined;
}

const copiedMs = 1500;

/** Something to paste elsewhere: a command for the terminal, an address, a code. */
export function CommandLine({
  command,
  copied: text = command,
  label = 'Copy the command',
  onCopied,
}: CommandLineProps) {
  const [copied, setCopied] = useState(false);
  return (
    <p className="flex items-center gap-1 rounded-control bg-sunk pl-2.5 font-mono text-tool">
      <span title={command} className="min-w-0 flex-1 truncate select-text">
        {command}
      </span>
      <IconButton
        size="control"
        label={copied ? 'Copied' : label}
        onClick={async () => {
          if (!(await copyText(text))) return;
          setCopied(true);
          setTimeout(setCopied, copiedMs, false);
          onCopied?.();
        }}
      >
        <Icon name={copied ? 'check' : 'copy'} size={14} />
      </IconButton>
    </p>
  );
}
