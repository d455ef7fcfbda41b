import { useState } from 'react';

/** A project's picture, or the first letter of its name where there is none to show. */
export function PictureOrInitial({ picture, title }: { picture: string | null | undefined; title: string }) {
  const [failed, setFailed] = useState<string>();
  return picture && picture !== failed ? (
    <img
      src={picture}
      alt=""
      loading="lazy"
      draggable={false}
      onError={() => setFailed(picture)}
      className="size-full object-cover"
    />
  ) : (
    <span aria-hidden className="cut-wide grid size-full place-items-center text-ink-3">
      {title.trim().charAt(0).toUpperCase()}
    </span>
  );
}
