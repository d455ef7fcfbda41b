/*
 * Draws the mark of a share face: a ring, a dot, a link or a named icon. The first three return
 * early by `mark.at`, which leaves the kind without `at`; the tone colours that one alone.
 */
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';
import { ProgressRing } from '../marks/ProgressRing.tsx';
import type { ShareFace } from './shareFace.ts';

const inkOf = { amber: 'text-waiting', danger: 'text-failed', muted: '', plain: '' };

export function ShareMark({ face: { mark, tone } }: { face: ShareFace }) {
  if (mark.at === 'ring') return <ProgressRing fraction={mark.fraction} />;
  if (mark.at === 'dot') return <span aria-hidden className="share-dot size-[7px] rounded-full bg-accent" />;
  if (mark.at === 'link') return <Icon name="link" size={15} />;
  // `cloudOff` begins like the clouds but is drawn at 16 px with the other icons, not at 17.
  const cloud = mark.icon.startsWith('cloud') && mark.icon !== 'cloudOff';
  return (
    <span aria-hidden data-share-mark={mark.icon} className={classNames('relative flex-none', inkOf[tone])}>
      <Icon name={mark.icon} size={cloud ? 17 : 16} />
      {mark.icon === 'cloudDown' && (
        <span className="absolute -top-px -right-px size-[7px] rounded-full bg-accent ring-[1.5px] ring-raised" />
      )}
    </span>
  );
}
