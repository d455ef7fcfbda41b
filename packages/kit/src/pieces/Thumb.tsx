import { classNames } from '../classNames.ts';

interface ThumbProps {
  /** None: the still place of a picture. */
  src?: string | null | undefined;
  size?: 'row' | 'change' | undefined;
}

/** A small picture of a film or file, beside its name. */
export function Thumb({ src, size = 'row' }: ThumbProps) {
  const look = classNames(
    'block flex-none rounded-[3.5px] bg-sunk object-cover',
    size === 'row' ? 'h-6 w-10' : 'h-[29px] w-12',
  );
  return src ? <img alt="" src={src} draggable={false} className={look} /> : <span className={look} />;
}
