/*
 * A button that shows a share face as mark, label and badge. It keeps no state: the caller passes
 * `open` and handles the press through the ordinary button props. Those are spread after the
 * attributes set here, so they can replace the label or title, while `className` is joined to the
 * classes.
 */
import type { ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';
import type { ShareFace } from './shareFace.ts';
import { ShareMark } from './ShareMark.tsx';
import { ToggleBadge } from './ToggleBadge.tsx';

interface ShareToggleProps extends Omit<ComponentPropsWithRef<'button'>, 'name'> {
  face: ShareFace;
  open: boolean;
  /** Once the project has a sync state. */
  named: boolean;
}

/** Opens the share dialog of a project, and shows how its sharing stands. */
export function ShareToggle({ face, open, named, className, ...rest }: ShareToggleProps) {
  // Amber outranks the open look: a face that is amber keeps its background while the dialog is
  // open, and has no hover look either.
  const amber = face.tone === 'amber';
  return (
    <button
      type="button"
      aria-haspopup="dialog"
      aria-expanded={open}
      aria-label={named ? face.name : undefined}
      title={named ? face.tip : undefined}
      data-share-tone={named ? face.tone : undefined}
      {...rest}
      className={classNames(
        'share-toggle figures inline-flex h-control flex-none items-center gap-1.5 rounded-pill px-3 text-tool font-strong whitespace-nowrap transition-colors',
        amber ? 'bg-waiting-soft' : open ? 'bg-press' : 'hover:bg-hover active:bg-press',
        face.tone === 'muted' ? 'text-ink-2' : 'text-ink',
        className,
      )}
    >
      <ShareMark face={face} />
      {face.label}
      <ToggleBadge badge={face.badge} />
    </button>
  );
}
