import type { Size } from '@vantora/studio-contracts/units.ts';
import { useEffect, useLayoutEffect, useRef, type ReactNode } from 'react';
import { usePlayer } from '../../studio/FilmContext.ts';
import { panned, sightOf, useSight, useStageView, wholeView, zoomed, type StageView } from './stageView.ts';

interface FilmRoomProps {
  /** The picture and what lies on it. */
  children: ReactNode;
  /** What fills the room, whatever the picture's shape and however near it is. */
  over: ReactNode;
}

/** What lies on the picture may reach so far out of the room. Pixels. */
const MARGIN = 10;

/** The room between top row and bar, with the picture in it: fitted, or as near as the person has come. */
export function FilmRoom({ children, over }: FilmRoomProps) {
  const room = useRef<HTMLDivElement>(null);
  const region = useRef<HTMLElement>(null);
  const { width, height } = usePlayer((player) => player.size);
  const shape = width / height;
  const isNear = useStageView(({ zoomPercent }) => zoomPercent > 100);

  // Past React: it follows the wheel.
  useLayoutEffect(() => {
    const element = room.current!;
    const sizes = (): [Size, Size] => {
      const across = Math.min(element.clientWidth, element.clientHeight * shape);
      return [
        { width: element.clientWidth, height: element.clientHeight },
        { width: across, height: across / shape },
      ];
    };
    const draw = () => {
      // Asked for again after a change, the room would be laid out once more.
      const [own, picture] = sizes();
      const view = panned(useStageView.getState(), own, picture);
      element.style.setProperty('--zoom', String(view.zoomPercent / 100));
      element.style.setProperty('--pan', `calc(${view.panX}px - 50%) calc(${view.panY}px - 50%)`);
      const sight = sightOf(view, own, picture);
      useSight.setState(sight);
      const share = (length: number, side: keyof Size) => `${(length * 1e4) / (picture[side] * view.zoomPercent)}%`;
      Object.assign(region.current!.style, {
        left: share(sight.x, 'width'),
        top: share(sight.y, 'height'),
        width: share(sight.width, 'width'),
        height: share(sight.height, 'height'),
      });
      const beside = (side: keyof Size) =>
        Math.max(0, (own[side] - (picture[side] * view.zoomPercent) / 100) / 2) + MARGIN;
      element.style.setProperty('--beside', `${-beside('height')}px ${-beside('width')}px`);
    };
    const turn = (event: WheelEvent) => {
      const view = panned(useStageView.getState(), ...sizes());
      const zooms = event.ctrlKey || event.metaKey;
      const isOverList = (event.target as Element).closest('[data-comment-box], [data-kit-popup]');
      if (!zooms && (view.zoomPercent <= 100 || isOverList)) return;
      event.preventDefault();
      const box = element.getBoundingClientRect();
      const pointer = { x: event.clientX - box.left - box.width / 2, y: event.clientY - box.top - box.height / 2 };
      const next: StageView = zooms
        ? zoomed(view, view.zoomPercent * Math.exp(-Math.max(-25, Math.min(25, event.deltaY)) / 100), pointer)
        : { ...view, panX: view.panX - event.deltaX, panY: view.panY - event.deltaY };
      useStageView.setState(panned(next, ...sizes()));
    };
    const resized = new ResizeObserver(draw);
    resized.observe(element);
    element.addEventListener('wheel', turn, { passive: false });
    const stop = useStageView.subscribe(draw);
    draw();
    return () => {
      stop();
      resized.disconnect();
      element.removeEventListener('wheel', turn);
    };
  }, [shape]);
  useEffect(() => () => useStageView.setState(wholeView), []);

  return (
    <div ref={room} className={`relative mx-2.5 min-h-0 flex-1 [container-type:size] ${isNear ? 'overflow-clip' : ''}`}>
      <div
        data-film-box
        className="absolute top-1/2 left-1/2 [translate:var(--pan)]"
        // Whole pixels: a picture that ends within one shows a ragged edge.
        style={{
          width: `round(down, min(100cqw, 100cqh * ${shape}) * var(--zoom), 2px)`,
          aspectRatio: `${width} / ${height}`,
        }}
      >
        {children}
      </div>
      <div
        aria-hidden
        hidden={!isNear}
        className="pointer-events-none absolute right-2 bottom-2 z-4 h-10 rounded-[2px] bg-scrim-film"
        style={{ aspectRatio: `${width} / ${height}` }}
      >
        <i ref={region} data-zoom-region className="absolute rounded-[2px] border border-film" />
      </div>
      {over}
    </div>
  );
}
