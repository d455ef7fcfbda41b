import { TimeChip } from '@vantora/kit/marks/TimeChip.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useHistorySteps } from '../history/historySteps.ts';
import { StillTooltip } from '../history/StillTooltip.tsx';
import { useChatPlace } from './ReplyContext.ts';

/** A moment that the agent speaks of: the pointer sees it, a press goes there. */
export function ReplyTime({ seconds }: { seconds: Seconds }) {
  const { onSeek } = useChatPlace();
  const newest = useHistorySteps(({ steps }) => steps.findLast(({ out }) => !out)?.id);
  return (
    <StillTooltip step={newest} side="after" at={() => seconds} label={`Go to ${filmTime(seconds)}`}>
      <span data-reply-time={seconds}>
        <TimeChip seconds={seconds} onSeek={onSeek} />
      </span>
    </StillTooltip>
  );
}
