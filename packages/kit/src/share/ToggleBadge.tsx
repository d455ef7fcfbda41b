/*
 * Draws the badge of a share face, or nothing when there is none; `badge.at` chooses both the
 * colours and whether the initial or the text is shown.
 */
import { classNames } from '../classNames.ts';
import type { ShareBadge } from './shareFace.ts';

const badgeLook = {
  person: 'bg-accent text-on-accent',
  grey: 'bg-press px-[5px] text-ink-2',
  accent: 'bg-accent px-[5px] text-on-accent',
};

export function ToggleBadge({ badge }: { badge?: ShareBadge | undefined }) {
  if (!badge) return null;
  return (
    <span
      aria-hidden
      data-toggle-badge={badge.at}
      className={classNames(
        'grid h-[18px] min-w-[18px] place-items-center rounded-pill text-micro font-title',
        badgeLook[badge.at],
      )}
    >
      {badge.at === 'person' ? badge.initial : badge.text}
    </span>
  );
}
