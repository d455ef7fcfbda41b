import { useEffect, useLayoutEffect, useRef } from 'react';
import type { Player } from './player.ts';

interface Props {
  player: Player;
  /** The film's page. Another address, or the same with another `version`, loads it anew. */
  src: string;
  version?: string | number;
  title?: string;
  className?: string;
}

/**
 * Shows a composition, fitted into the box it is given. The frame is sealed: what runs in it has an origin of its own and
 * finds neither this page nor the computer.
 */
export function CompositionPlayer({ player, src, version = 0, title = 'Film', className = '' }: Props) {
  const box = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLIFrameElement>(null);

  useLayoutEffect(() => player.attach(frame.current!), [player]);

  useEffect(() => {
    player.loading();
    frame.current!.src = src;
  }, [player, src, version]);

  useEffect(() => {
    const fit = () => {
      const { width, height } = player.store.getState().size;
      const scale = Math.min(box.current!.clientWidth / width, box.current!.clientHeight / height);
      if (!(scale > 0)) return;
      Object.assign(frame.current!.style, { width: `${width}px`, height: `${height}px`, scale: String(scale) });
      player.link()?.send('set-display-scale', { scale: scale * devicePixelRatio });
    };
    const observer = new ResizeObserver(fit);
    observer.observe(box.current!);
    const stop = player.store.subscribe((now, before) => {
      if (now.size !== before.size || now.at !== before.at) fit();
    });
    return () => {
      observer.disconnect();
      stop();
    };
  }, [player]);

  return (
    <div ref={box} className={`relative size-full overflow-hidden ${className}`}>
      <iframe
        ref={frame}
        title={title}
        sandbox="allow-scripts"
        allow="autoplay"
        referrerPolicy="no-referrer"
        className="absolute top-1/2 left-1/2 max-w-none -translate-x-1/2 -translate-y-1/2 border-0"
      />
    </div>
  );
}
