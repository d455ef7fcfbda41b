import { classNames } from '@vantora/kit/classNames.ts';
import { useEffect, useRef, useState, type HTMLAttributes, type ReactNode } from 'react';
import { useMotionPreference } from '../../../frame/motionPreference.ts';
import { enterTile, leaveTile, useHoveredTile } from '../../wall/hoveredTile.ts';

interface ClipCardProps {
  id: string;
  still: string | undefined;
  clip: string | undefined;
  /** What a press on the picture does, in words. */
  label?: string;
  onPress?: () => void;
  /** On the picture: at the top left, and at the bottom right while the card is pointed at or has the focus. */
  badge?: ReactNode;
  action?: ReactNode;
  /** The action is always seen. */
  restAction?: boolean;
  /** At the top right; `restCorner`: also while nobody turns to the card. */
  corner?: ReactNode;
  restCorner?: boolean;
  /** For a card that can be dragged. */
  drag?: Pick<HTMLAttributes<HTMLElement>, 'draggable' | 'onDragStart' | 'onDragEnd'> | undefined;
  /** Width over height. */
  shape: number;
  /** Stands where there is neither a still nor a clip. */
  placeholder?: ReactNode;
  /** Below the picture. */
  children?: ReactNode;
}

/** A picture that moves while it is pointed at. */
export function ClipCard(props: ClipCardProps) {
  const { action, badge, children, clip, id, label, onPress, restAction = false, shape, still } = props;
  const { corner, drag, placeholder, restCorner = false } = props;
  const isLit = useHoveredTile(({ tile }) => tile === id);
  useEffect(() => () => leaveTile(id), [id]);
  return (
    <article
      {...drag}
      data-clip-card={id}
      className="group/clip"
      onPointerEnter={({ pointerType }) => pointerType !== 'touch' && enterTile(id)}
      // The card may have come under a pointer that rested.
      onPointerMove={({ pointerType }) => !isLit && pointerType !== 'touch' && enterTile(id)}
      onPointerLeave={() => leaveTile(id)}
      onFocus={() => enterTile(id)}
      onBlur={({ currentTarget, relatedTarget }) => currentTarget.contains(relatedTarget) || leaveTile(id)}
    >
      <div
        className="@container relative overflow-hidden rounded-panel bg-stage in-data-[chrome=paper]:bg-sunk"
        style={{ aspectRatio: shape }}
      >
        {still || clip ? <CardPicture id={id} still={still} clip={clip} /> : placeholder}
        {onPress && (
          <button
            type="button"
            aria-label={label}
            onClick={onPress}
            className="absolute inset-0 rounded-[inherit] -outline-offset-2!"
          />
        )}
        {badge && <span className="pointer-events-none absolute top-2 left-2 flex">{badge}</span>}
        {(isLit || restCorner) && <span className="absolute top-2 right-2 flex gap-1">{corner}</span>}
        {(isLit || restAction) && (
          <span className="absolute right-2 bottom-2 flex max-w-[calc(100%-16px)] gap-1">{action}</span>
        )}
      </div>
      {children}
    </article>
  );
}

function CardPicture({ clip, id, still }: Pick<ClipCardProps, 'clip' | 'id' | 'still'>) {
  const isPointedAt = useHoveredTile((hovered) => hovered.tile === id && hovered.plays);
  const isCalm = useMotionPreference() === 'still';
  const [failedStill, setFailedStill] = useState<string>();
  const hasStill = still !== undefined && still !== failedStill;
  return (
    <>
      {hasStill && (
        <img
          src={still}
          alt=""
          decoding="async"
          draggable={false}
          onError={() => setFailedStill(still)}
          // At night other people's pictures hold back until somebody turns to them.
          className="size-full object-cover group-hover/clip:opacity-100 in-data-[chrome=night]:opacity-84"
        />
      )}
      {clip && !isCalm && (isPointedAt || !hasStill) && <Clip src={clip} plays={isPointedAt} waits={hasStill} />}
    </>
  );
}

/** `waits`: it is not seen before it moves. */
function Clip({ plays, src, waits }: { src: string; plays: boolean; waits: boolean }) {
  const [isPlaying, setPlaying] = useState(false);
  const [failed, setFailed] = useState(false);
  const video = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    const clip = video.current!;
    if (!plays) {
      clip.pause();
      clip.currentTime = 0;
      return;
    }
    clip.play().catch((failure: Error) => {
      // It was called off: the pointer has gone on.
      if (failure.name === 'AbortError') return;
      console.warn('[landing] a Remix clip did not play:', failure);
      setFailed(true);
    });
  }, [plays]);
  if (failed) return null;
  return (
    <video
      ref={video}
      src={src}
      preload="metadata"
      muted
      loop
      playsInline
      onPlaying={() => setPlaying(true)}
      className={classNames(
        'absolute inset-0 size-full object-cover transition-opacity duration-100',
        waits && !isPlaying && 'opacity-0',
      )}
    />
  );
}
