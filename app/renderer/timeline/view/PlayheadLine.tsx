import { useEffect, useRef } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { followPlayhead } from '../../studio/tracks/timelineScroll.ts';
import { useDragPreview } from './dragPreview.ts';
import { scaleNow, timelineViewport } from './timelineGeometry.ts';

/** Follows the film with every frame, past React. While the film plays it takes the view along. */
export function PlayheadLine({ headers }: { headers: number }) {
  const { player } = useFilm();
  const line = useRef<HTMLElement>(null);

  useEffect(() => {
    const { style } = line.current!;
    const viewport = timelineViewport()!;
    let [time, wasSeen] = [0, true];
    // It lies above the ruler, so the names of the rows cannot cover it.
    const show = () => (style.visibility = time * scaleNow() < viewport.scrollLeft ? 'hidden' : '');
    viewport.addEventListener('scroll', show, { passive: true });
    const stop = player.playhead.follow((now) => {
      // The stage looks at the edge that is trimmed; the person's place in the film stays.
      if (useDragPreview.getState().trim) return;
      time = now;
      style.transform = `translateX(calc(var(--pps) * ${time} * 1px))`;
      show();
      const [x, room] = [time * scaleNow(), viewport.clientWidth - headers];
      const isSeen = x >= viewport.scrollLeft && x <= viewport.scrollLeft + room;
      // Who has scrolled away while the film plays is looking at something else.
      if (player.store.getState().playing && wasSeen) {
        const most = viewport.scrollWidth - viewport.clientWidth;
        const left = followPlayhead({ scrollLeft: viewport.scrollLeft, most, room, playhead: x });
        if (left !== viewport.scrollLeft) viewport.scrollLeft = left;
        return;
      }
      wasSeen = isSeen;
    });
    const stopPlaying = player.store.subscribe(({ playing }, before) => {
      if (playing && !before.playing) wasSeen = true;
    });
    const leave = (event: WheelEvent) => {
      if (!event.ctrlKey && !event.metaKey) wasSeen = false;
    };
    viewport.addEventListener('wheel', leave, { passive: true });
    return () => {
      stop();
      stopPlaying();
      viewport.removeEventListener('scroll', show);
      viewport.removeEventListener('wheel', leave);
    };
  }, [player, headers]);

  return (
    <i
      ref={line}
      data-timeline-playhead
      className="pointer-events-none absolute inset-y-0 z-7 -ml-[0.5px] w-px"
      style={{ left: headers }}
    >
      {/* As high as the view, so that its head stays in sight while rows pass below the ruler. */}
      <span className="sticky top-0 block h-[100cqh] max-h-full">
        <i className="absolute inset-x-0 top-2.5 bottom-0 bg-(--timeline-accent) shadow-[0_0_6px_var(--timeline-playhead-glow)]" />
        <b className="absolute top-2 -left-[4.5px] size-2.5 rotate-45 rounded-[2px] border-[1.5px] border-(--timeline-accent) bg-ground shadow-[0_1px_2px_var(--timeline-playhead-shadow)] in-data-scrubbing:bg-(--timeline-accent)" />
      </span>
    </i>
  );
}
