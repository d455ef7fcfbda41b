/*
 * Draws a clip in two layers: the children fill the box and are cut to its rounded corners, and a
 * line with state icons and the name lies above them. `clipLook` gives the colours for the kind,
 * while the flags add rings, stripes or fading on top. The clip's length and position on the track
 * are not set here.
 */
import type { ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';
import { LiveDiamond } from '../marks/LiveDiamond.tsx';
import type { PreviewState } from '../previewState.ts';
import { clipLook, type ClipKind } from './clipLook.ts';

/**
 * The preview state's fields are not named in the component; they reach the outer element through
 * `...state`.
 */
interface ClipBodyProps extends PreviewState {
  kind: ClipKind;
  name?: string | undefined;
  /**
   * Draws a ring and two handles from the `before` and `after` pseudo-elements, and raises the
   * clip so that its neighbours do not cover the ring. The handles end 6px from each edge, which
   * is why the label's side padding grows too.
   */
  chosen?: boolean | undefined;
  /**
   * Fades the clip and adds an icon, but it is still drawn.
   */
  hidden?: boolean | undefined;
  locked?: boolean | undefined;
  /** An agent is making it. */
  making?: boolean | undefined;
  /** Its sound clips at the top. */
  tooLoud?: boolean | undefined;
  /** Frames or a wave, drawn over the clip's whole box. */
  children?: ReactNode;
}

/** What a clip looks like; it fills its place on the track. Its colour says the kind and stays low. */
export function ClipBody({ kind, name, chosen, hidden, locked, making, tooLoud, children, ...state }: ClipBodyProps) {
  // `hover` is applied just while the clip is not chosen. `body` is used a second time behind the
  // loudness warning, so that its words stay readable over a wave.
  const { body, ink, edge, hover } = clipLook[kind];
  return (
    <div
      {...state}
      data-clip-kind={kind}
      className={classNames(
        'relative h-full rounded-clip text-micro font-medium cut-tight',
        body,
        edge,
        chosen
          ? 'z-1 ring-[1.5px] ring-clip-handle before:absolute before:top-1/2 before:left-[3px] before:z-2 before:h-3 before:w-[3px] before:-translate-y-1/2 before:rounded-[2px] before:bg-clip-handle after:absolute after:top-1/2 after:right-[3px] after:z-2 after:h-3 after:w-[3px] after:-translate-y-1/2 after:rounded-[2px] after:bg-clip-handle'
          : classNames('hover:inset-ring', hover),
        hidden && 'opacity-45',
        making &&
          'bg-[repeating-linear-gradient(115deg,transparent_0_9px,color-mix(in_oklab,currentColor_12%,transparent)_9px_18px)]',
      )}
    >
      <div className="absolute inset-0 overflow-hidden rounded-clip">{children}</div>
      <span
        className={classNames(
          'relative z-1 flex items-center gap-1 overflow-hidden whitespace-nowrap',
          kind === 'video' || kind === 'picture' ? 'h-[15px]' : 'h-full',
          chosen ? 'px-2.5' : 'px-[7px]',
        )}
      >
        {hidden && <Icon name="eyeOff" size={12} />}
        {locked && <Icon name="lock" size={12} />}
        {making && <LiveDiamond />}
        {tooLoud && (
          <span className={classNames('-ml-1 rounded-[3px] px-1 py-px font-title text-failed', body)}>▲ Too loud</span>
        )}
        {name && <span className={classNames('truncate', ink)}>{name}</span>}
      </span>
    </div>
  );
}
