/*
 * Dims the timeline on both sides of a looped stretch, frames the stretch itself and puts a chip
 * on it with its text and a stop button. Start, end, text and the stop callback come together from
 * one loop in its store, so nothing is drawn without one. The player is asked separately whether
 * it loops a range, and that answer changes only how strong the veils are.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { usePlayer } from '../../studio/FilmContext.ts';
import { useChangeLoop } from '../../player/rangePreview.ts';

/** While something is said about a stretch of the film: the rest of the timeline steps back. */
export function ChangeLoop() {
  const loop = useChangeLoop((state) => state.loop);
  // A loop can be set while the player does not repeat a range; the veils then fall to half
  // opacity instead of going away.
  const loops = usePlayer((player) => player.loop && player.range !== null);
  if (!loop) return null;
  const { about, end, start, stop } = loop;
  // Left to CSS so that a zoom, which changes `--pps`, moves the marks without a new render: at 20
  // pixels per second, 3 seconds stand at 60px.
  const at = (time: Seconds) => `calc(var(--pps) * ${time} * 1px)`;
  const veil = 'absolute inset-y-0 bg-ground/60 transition-opacity data-[change-loop-veil=off]:opacity-50';
  const state = loops ? 'on' : 'off';
  return (
    <div className="pointer-events-none absolute top-6 right-0 bottom-0 left-(--headers) z-4 overflow-clip">
      <i data-change-loop-veil={state} className={`left-0 ${veil}`} style={{ width: at(start) }} />
      <i data-change-loop-veil={state} className={`right-0 ${veil}`} style={{ left: at(end) }} />
      <div
        data-change-loop
        className="absolute inset-y-0 flex items-end justify-center border-x-[1.5px] border-(--timeline-accent) bg-(--timeline-accent)/16 pb-1.5"
        style={{ left: at(start), width: at(end - start) }}
      >
        <span
          data-change-loop-chip
          className="pointer-events-auto sticky left-2 flex h-tool max-w-60 min-w-0 items-center gap-1 rounded-pill bg-raised pr-1 pl-2.5 text-tool whitespace-nowrap text-ink shadow-pop"
          onPointerDown={(event) => event.stopPropagation()}
        >
          <span data-private className="truncate">
            {about}
          </span>
          <button
            type="button"
            aria-label="Stop looping"
            title="Stop looping"
            onClick={stop}
            className="grid size-4.5 flex-none place-items-center rounded-full text-ink-3 transition-colors hover:bg-hover hover:text-ink active:bg-press"
          >
            <Icon name="close" size={12} />
          </button>
        </span>
      </div>
    </div>
  );
}
