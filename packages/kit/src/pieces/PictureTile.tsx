import type { ComponentPropsWithRef, ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';
import { Shimmer } from '../marks/Shimmer.tsx';

interface PictureTileProps extends ComponentPropsWithRef<'span'> {
  src?: string | null | undefined;
  /** Being made: a still shape. Missing: the file is not where it was. */
  state?: 'there' | 'making' | 'missing' | undefined;
  chosen?: boolean | undefined;
  /** Badges on the picture, in its corners. */
  topLeft?: ReactNode;
  bottomRight?: ReactNode;
}

/** The picture is the tile: no frame, no card. `className` gives its size or proportion. */
export function PictureTile({
  src,
  state = 'there',
  chosen,
  topLeft,
  bottomRight,
  className = 'aspect-16/10',
  children,
  ...rest
}: PictureTileProps) {
  return (
    <span
      data-picture-tile
      {...rest}
      className={classNames(
        'relative block overflow-hidden rounded-[8px]',
        state === 'missing'
          ? 'grid place-items-center bg-[repeating-linear-gradient(115deg,var(--waiting-soft)_0_8px,transparent_8px_16px)] text-waiting'
          : 'bg-sunk',
        chosen && 'outline-2 outline-offset-2 outline-focus',
        className,
      )}
    >
      {state === 'making' && <Shimmer className="size-full" />}
      {state === 'missing' && <Icon name="imageMissing" size={18} />}
      {state === 'there' && src && <img alt="" src={src} draggable={false} className="size-full object-cover" />}
      {children}
      {topLeft && <span className="absolute top-1.5 left-1.5 flex">{topLeft}</span>}
      {bottomRight && <span className="absolute right-1.5 bottom-1.5 flex">{bottomRight}</span>}
    </span>
  );
}
