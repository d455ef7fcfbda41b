/*
 * Shows a state of work as a labelled section: badge, title, explanation, then optional actions
 * and a footnote. A badge that is a key of `icons` is drawn as an icon in a tinted circle;
 * anything else is rendered as it was given.
 */
import { useId, type ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';
import { icons, type IconName } from '../icons/icons.data.ts';

const tones = {
  plain: 'bg-chosen text-ink-2',
  waiting: 'bg-waiting-soft text-waiting',
  danger: 'bg-failed-soft text-failed',
};

interface StatusCardProps {
  /** An icon's name, or a drawing of its own. */
  badge: IconName | Exclude<ReactNode, string>;
  /**
   * Colours the circle behind a named icon. A badge with a drawing of its own is not touched by
   * it.
   */
  tone?: keyof typeof tones | undefined;
  title: string;
  children: ReactNode;
  actions?: ReactNode;
  footnote?: ReactNode;
}

/** How a piece of work stands, and what can be done about it. */
export function StatusCard({ badge, tone = 'plain', title, children, actions, footnote }: StatusCardProps) {
  // The section takes its accessible name from the heading through this id. `useId` keeps it
  // distinct for each card, so several can stand on one page.
  const heading = useId();
  return (
    <section aria-labelledby={heading} className="flex flex-col items-start gap-2 text-read">
      {typeof badge === 'string' && badge in icons ? (
        <span className={classNames('grid size-home place-items-center rounded-full', tones[tone])}>
          <Icon name={badge as IconName} size={18} />
        </span>
      ) : (
        badge
      )}
      <h2 id={heading} className="cut-wide text-[18px] leading-6">
        {title}
      </h2>
      <div className="text-ink-2">{children}</div>
      {actions && <div className="mt-1 flex flex-wrap gap-2">{actions}</div>}
      {footnote && <p className="text-micro text-ink-3">{footnote}</p>}
    </section>
  );
}
