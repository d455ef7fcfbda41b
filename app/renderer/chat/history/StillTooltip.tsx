import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState, type ReactElement } from 'react';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { askStill } from './stepStills.ts';

interface StillTooltipProps {
  /** None: there is no picture to show. */
  step: string | undefined;
  side: 'before' | 'after';
  at: () => Seconds;
  /** Until the picture is there. */
  label: string;
  disabled?: boolean;
  children: ReactElement<{ 'aria-describedby'?: string | undefined }>;
}

/** Milliseconds that the pointer rests before a picture is made: making one costs a hidden page. */
const rest = 350;

/** Shows the film as it was at a step of its history while the pointer rests on something. */
export function StillTooltip({ step, side, at, label, disabled = false, children }: StillTooltipProps) {
  const { project } = useChatPlace();
  const [still, setStill] = useState<string | null>(null);
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(waiting.current), []);

  /** The next look may be at another moment. */
  function forget() {
    clearTimeout(waiting.current);
    waiting.current = undefined;
    setStill(null);
  }

  return (
    <span
      className="contents"
      onPointerEnter={({ pointerType }) => {
        if (pointerType !== 'mouse' || disabled || step === undefined) return;
        const time = at();
        const show = (picture: string | null) => waiting.current === mine && setStill(picture);
        const mine = setTimeout(() => void askStill(project.path, step, side, time).then(show), rest);
        waiting.current = mine;
      }}
      onPointerLeave={forget}
      onClickCapture={forget}
    >
      <Tooltip
        disabled={disabled}
        label={still ? <img alt="" src={still} className="my-1 block w-52 rounded-clip" /> : label}
      >
        {children}
      </Tooltip>
    </span>
  );
}
