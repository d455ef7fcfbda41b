/*
 * Two controls, one in the preview's bar and one in the comments panel, that show or hide
 * reviewers' marks for a project. Both go through `useNotesShown`, which keeps the choice per
 * project in the `useReviews` store, so a change in one shows in the other.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Switch } from '@vantora/kit/controls/Switch.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { track } from '../../frame/reports.ts';
import { isResolved, threadsOf, useReviews } from './reviewFeed.ts';

function useNotesShown(project: Folder, source: 'toolbar' | 'reviews') {
  // The store keeps what is hidden, so a project without an entry has its notes shown.
  const shown = useReviews(({ notesHidden }) => !notesHidden[project]);
  function toggle() {
    // The old `shown` is just the new `hidden`: shown true stores hidden true. The spread keeps
    // the choices for other projects.
    useReviews.setState(({ notesHidden }) => ({ notesHidden: { ...notesHidden, [project]: shown } }));
    // Reports the state after the switch: hiding from the bar sends
    // `reviewer_marks_switched:false:toolbar`.
    track(`reviewer_marks_switched:${!shown}:${source}`);
  }
  return [shown, toggle] as const;
}

/** In the preview's bar, while reviewers have open marks on the film. */
export function ReviewerNotesToggle({ project }: { project: Folder }) {
  const count = useReviews(
    ({ feed }) =>
      threadsOf(feed).filter((thread) => {
        const { anchor, boardTarget, deleted } = thread.root;
        // Counts only notes that can have a mark on the film: unresolved, anchored, not on the
        // storyboard and not deleted.
        return !isResolved(thread) && anchor && !boardTarget && !deleted;
      }).length,
  );
  const [shown, toggle] = useNotesShown(project, 'toolbar');
  // Comes after the hooks, which must run on each render. The stored choice is kept while the
  // button is away.
  if (count === 0) return null;
  // Names what a press will do, not how things stand now.
  const verb = shown ? 'Hide' : 'Show';
  return (
    <Tooltip
      label={
        <>
          {verb} reviewer notes <span className="font-normal">· from your share page</span>
        </>
      }
    >
      <IconButton
        hint={false}
        data-reviewer-notes
        label={`${verb} reviewer notes from your share page, ${count} open`}
        on={shown}
        className="relative in-[:fullscreen]:hidden"
        onClick={toggle}
      >
        <Icon name="users" />
        {shown && (
          <span
            aria-hidden
            data-reviewer-notes-count
            className="figures absolute -top-1 -right-1 min-w-3.5 rounded-pill bg-solid px-1 text-micro leading-3.5 text-on-solid"
          >
            {count}
          </span>
        )}
      </IconButton>
    </Tooltip>
  );
}

export function ReviewerNotesSwitch({ project }: { project: Folder }) {
  const [shown, toggle] = useNotesShown(project, 'reviews');
  return (
    <label data-reviewer-show className="flex items-center gap-1.5 text-tool whitespace-nowrap text-ink-2">
      Show on preview
      <Switch label="Show on preview" checked={shown} onCommit={toggle} />
    </label>
  );
}
