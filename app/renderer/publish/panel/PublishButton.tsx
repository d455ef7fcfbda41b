/*
 * Opens and closes the publish column and tells in a word how the project's post stands. The state
 * is picked from the shared publish states by project path, and publishView turns it into the view
 * that decides both the face and the dot. A click that opens the column also asks for the status
 * again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useColumnButton } from '../../studio/layout/sideColumn.ts';
import { publishView, type PublishView } from '../publishState.ts';
import { usePublish } from '../publishStates.ts';
import { useCanPublish } from '../useCanPublish.ts';
import { readStatus } from '../publishStore.ts';

/** What the button says instead of its name while something goes on, or asks for the person. */
const faces: Partial<Record<PublishView, string>> = {
  uploading: 'Uploading',
  screening: 'Checking',
  posting: 'Posting',
  published: 'Published',
  scheduled: 'Scheduled',
};
/**
 * Views in this set raise the dot and change the spoken label. Others, such as 'form' or
 * 'day_full', leave the button plain.
 */
const asksForPerson = new Set<PublishView>([
  ...(['reconnect', 'held', 'rejected', 'too_big', 'retry', 'unknown_outcome'] as const),
  ...(['offline', 'server_error', 'no_channel'] as const),
]);

/** Brings the finished film to the person's channels. Without the services for it, nothing shows. */
export function PublishButton({ project, headless }: { project: RecentProject; headless: boolean }) {
  const canPublish = useCanPublish();
  const { blocked, isOpen, toggle } = useColumnButton('publish');
  const state = usePublish((all) => all[project.path]);
  // An open column keeps its button even when publishing is no longer possible, so it can still be
  // closed here. The return has to stay below the hooks, which React needs in the same order on
  // each render.
  if (!isOpen && !canPublish) return null;
  const view = state && publishView(state);
  // No state yet, or a view without a face such as 'form', gives 'Publish'. When headless hides
  // this text, the aria-label still says it.
  const face = (view && faces[view]) ?? 'Publish';
  const needsPerson = view !== undefined && asksForPerson.has(view);
  return (
    <Button
      kind="plain"
      data-folds="publish"
      data-attention={needsPerson || undefined}
      aria-expanded={isOpen}
      aria-pressed={isOpen}
      aria-label={needsPerson ? 'Publish: something did not work' : face === 'Publish' ? 'Publish' : `Publish: ${face}`}
      icon={<Icon name="publish" size={15} />}
      blocked={blocked}
      onClick={() => {
        // isOpen still holds the value from before the click, so false means the column is about
        // to open. Without a state there is nothing to refresh: the panel's own effect does the
        // first load.
        if (!isOpen && state) void readStatus(project.path, true);
        toggle();
      }}
      className="relative data-attention:after:absolute data-attention:after:top-1 data-attention:after:right-1 data-attention:after:size-1.5 data-attention:after:rounded-full data-attention:after:bg-failed"
    >
      {!headless && face}
    </Button>
  );
}
