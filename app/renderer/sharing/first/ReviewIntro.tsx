/*
 * Shows a fixed list of what reviewers can do, inside a fold. It takes no props and reads nothing
 * of the project or the account, so the words are the same for everybody who sees them.
 */
import { Fold } from '@vantora/kit/controls/Fold.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';

/**
 * The titles are also the React keys of the list, so no two may be equal. Adding an ability takes
 * only another entry here.
 */
const abilities: { icon: IconName; title: string; detail: string }[] = [
  { icon: 'chat', title: 'Comments at the exact moment', detail: 'Every note carries its timecode.' },
  { icon: 'draw', title: 'Draw on the frame', detail: 'Circle the thing instead of describing it.' },
  { icon: 'note', title: 'Notes show up in Studio', detail: 'On your preview, ready to accept into your edits.' },
];

/** For who shares for the first time: what the page behind the link is for. */
export function ReviewIntro() {
  return (
    <div data-review-lead className="text-tool">
      <Fold label="What people can do with the link" className="grid justify-items-center">
        <ul aria-label="What reviewers can do" className="grid gap-2 pt-1 pb-1">
          {abilities.map(({ detail, icon, title }) => (
            <li key={title} className="flex gap-2.5">
              <Icon name={icon} className="mt-px flex-none text-ink-2" />
              <span>
                <b className="block font-strong">{title}</b>
                <span className="text-ink-3">{detail}</span>
              </span>
            </li>
          ))}
        </ul>
      </Fold>
    </div>
  );
}
