import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';

/** Says that an agent moves what the hand cannot. */
export const PointToMoveBadge = ({ reason }: { reason: string | undefined }) => (
  <Tooltip
    delay={200}
    lines={5}
    label={
      <>
        <b className="block">Point to move</b>
        Drag from it to where it should go, and the agent takes it there.
        {reason && <span className="block text-ink-3">{reason}</span>}
      </>
    }
  >
    <span
      tabIndex={0}
      role="img"
      aria-label="Point to move"
      data-point-to-move
      className="grid size-tool flex-none cursor-help place-items-center rounded-control text-ink-2"
    >
      <svg aria-hidden width="18" height="14" viewBox="0 0 18 14" className="fill-none stroke-current stroke-[1.75]">
        <circle cx="3" cy="11" r="1.6" className="fill-current stroke-none" />
        <path d="M5.5 9.5 13 4" strokeDasharray="2.5 2" />
        <path d="M10.5 2.5H15V7" strokeLinecap="round" strokeLinejoin="round" />
      </svg>
    </span>
  </Tooltip>
);
