/*
 * Shows the version as a heading with a button that copies it, and lets that button tell for a
 * moment how the copying went; without a build only the product name is left.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useEffect, useState } from 'react';
import { copyText } from '../../frame/copyText.ts';

const toldMs = 1_500;
const told = {
  copied: { icon: 'check', words: 'Copied' },
  failed: { icon: 'warn', words: 'Copy failed' },
} as const;

export function VersionTitle({ build }: { build: string | undefined }) {
  const [copy, setCopy] = useState<keyof typeof told>();
  useEffect(() => {
    // While nothing was copied no timer starts, and clearing undefined does nothing. A second
    // press with the same outcome leaves the state alone, so the first timer runs on.
    const timer = copy && setTimeout(() => setCopy(undefined), toldMs);
    return () => clearTimeout(timer);
  }, [copy]);
  if (!build) return <h2 className="cut-wide text-title">Vantora</h2>;
  return (
    <div className="flex items-center gap-1">
      <h2 className="cut-wide text-title">Version {build}</h2>
      <IconButton
        label="Copy version"
        hint={copy ? told[copy].words : true}
        size="tool"
        onClick={async () => setCopy((await copyText(build)) ? 'copied' : 'failed')}
      >
        <Icon name={copy ? told[copy].icon : 'copy'} size={15} />
      </IconButton>
    </div>
  );
}
