import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import { useRuns } from '../runs/runList.ts';

/** How full the agent's memory of this chat is, by its last word on it. */
export function ContextRing() {
  const percent = useRuns(({ runs }) => {
    const { tokens, window } = [...runs.values()].findLast(({ context }) => context?.window)?.context ?? {};
    return tokens && window ? Math.min(100, Math.round((tokens / window) * 100)) : undefined;
  });
  if (percent === undefined) return null;
  return (
    <Tooltip label={`${percent}% of what the agent can keep in mind for this chat`}>
      <span className="flex h-tool flex-none items-center gap-[5px] px-[7px] text-tool font-medium text-ink-2">
        <i
          className="size-[13px] rounded-full [mask:radial-gradient(circle,transparent_4.4px,#000_4.9px)]"
          style={{ background: `conic-gradient(var(--ink-2) ${percent}%, var(--line-strong) 0)` }}
        />
        <span className="figures">{percent}%</span>
      </span>
    </Tooltip>
  );
}
