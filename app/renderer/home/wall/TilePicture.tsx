/*
 * Draws the picture at the address it is given, or a few words in its place when there is none; a
 * load that fails is handed to `onError`, and the parent decides what `picture` becomes next.
 */
import { classNames } from '@vantora/kit/classNames.ts';

interface TilePictureProps {
  picture: string | undefined;
  onError: () => void;
  className?: string;
}

/** What a film looks like, or that nobody knows yet. */
export function TilePicture({ className, onError, picture }: TilePictureProps) {
  if (!picture) {
    return (
      <span className="grid size-full place-items-center text-tool text-ink-3 @max-[100px]:hidden">No picture yet</span>
    );
  }
  return (
    <img
      src={picture}
      alt=""
      loading="lazy"
      decoding="async"
      draggable={false}
      onError={onError}
      className={classNames('size-full object-cover', className)}
    />
  );
}
