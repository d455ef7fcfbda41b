import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { EngineUsage } from '@vantora/studio-contracts/agents/engineList.ts';
import { isActive } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { sendOrTell } from '../../composer/send/sendRequest.ts';
import { forkChat } from '../runs/chats.ts';
import { useRuns } from '../runs/runList.ts';
import { shortNumber, usageLines } from './usageLines.ts';

interface ContextRingProps {
  project: Folder;
  engine: string | undefined;
}

/** How full the agent's memory of this chat is, by its last word on it; behind it, what is left of the person's plan. */
export function ContextRing({ engine, project }: ContextRingProps) {
  const { tokens, window } = useRuns(
    useShallow(({ runs }) => [...runs.values()].findLast(({ context }) => context?.tokens)?.context ?? {}),
  );
  const isBusy = useRuns(({ runs }) => [...runs.values()].some(isActive));
  const [usage, setUsage] = useState<EngineUsage>();
  if (!tokens || !engine) return null;
  const percent = window ? Math.min(100, Math.round((tokens / window) * 100)) : undefined;
  const blocked = isBusy ? 'Stop the run first' : null;
  return (
    <DropdownMenu
      aria-label="Context and usage"
      onOpenChange={(open) => {
        if (open) void desktop.agent.usageLimits().then((all) => setUsage(all[engine]), console.warn);
      }}
      trigger={
        <button
          type="button"
          aria-label="Context and usage"
          className="flex h-tool flex-none items-center gap-[5px] rounded-control px-[7px] text-tool font-medium text-ink-2 transition-colors hover:bg-hover hover:text-ink"
        >
          <i
            className="size-[13px] rounded-full [mask:radial-gradient(circle,transparent_4.4px,#000_4.9px)]"
            style={{ background: `conic-gradient(var(--ink-2) ${percent ?? 0}%, var(--line-strong) 0)` }}
          />
          {percent !== undefined && <span className="figures">{percent}%</span>}
        </button>
      }
    >
      <div data-context-menu className="figures flex flex-col gap-1 px-2 py-1.5 text-tool text-ink-2">
        <span data-measure="Context">
          Context · {shortNumber(tokens)}
          {window && ` / ${shortNumber(window)}`}
        </span>
        {usage && usageLines(usage).map((line) => <span key={line}>{line}</span>)}
      </div>
      <MenuSeparator />
      {engine === 'claude' && (
        <MenuItem
          icon={<Icon name="list" size={15} />}
          blocked={blocked}
          title={blocked ?? 'Summarize this chat so the agent carries less'}
          onClick={() => void sendOrTell({ project, words: '/compact' })}
        >
          Compact
        </MenuItem>
      )}
      <MenuItem
        icon={<Icon name="copy" size={15} />}
        blocked={blocked}
        title={blocked ?? 'A new chat that carries on from a copy of this one'}
        onClick={() => void forkChat(project)}
      >
        Fork
      </MenuItem>
    </DropdownMenu>
  );
}
