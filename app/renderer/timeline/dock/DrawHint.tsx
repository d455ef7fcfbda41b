import { useKeyLabel } from '../../frame/personKeys.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { toolOverTimeline } from '../../studio/store/toolsSlice.ts';

/** Takes the free part of the toolbar; while the pen is in the hand it tells of the quicker way to it. */
export function DrawHint() {
  const draws = useStudio((studio) => toolOverTimeline(studio) === 'draw');
  const key = useKeyLabel()('draw');
  return (
    <span className="@container min-w-0 flex-1 text-center whitespace-nowrap text-ink-3">
      {draws && key && (
        <>
          <span className="hidden @min-[18.5rem]:inline">Hold {key} to draw; the pen goes when you let go</span>
          <span className="hidden @min-[7rem]:inline @min-[18.5rem]:hidden">Hold {key} to draw</span>
        </>
      )}
    </span>
  );
}
