import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ReactNode } from 'react';
import { track } from '../../frame/reports.ts';
import { CommentsPanel } from './CommentsPanel.tsx';
import { useFollowReviews, useReviews, useWaitingReviews } from './reviewFeed.ts';

interface ChatPanelTabsProps {
  project: Folder;
  /** At the strip's edge, where there is one; else the chat has its own. */
  fold: ReactNode;
  children: ReactNode;
}

/** The chat, and beside it the reviewers' comments once the project is shared. The tab that is hidden stays as it is. */
export function ChatPanelTabs({ children, fold, project }: ChatPanelTabsProps) {
  useFollowReviews(project);
  const feed = useReviews((reviews) => reviews.feed);
  const tab = useReviews((reviews) => (reviews.feed ? reviews.tab : 'zibbo'));
  const waiting = useWaitingReviews(project);

  function select(chosen: typeof tab) {
    if (chosen === 'comments' && tab !== chosen) track(`review_opened:${waiting > 0 ? 'chat_badge' : 'chat_tab'}`);
    useReviews.setState({ tab: chosen });
  }
  const panel = (own: typeof tab, label: string) => ({
    hidden: tab !== own,
    className: `flex min-h-0 flex-1 flex-col ${feed ? "[&_[aria-label='Hide_the_chat']]:hidden" : ''}`,
    ...(feed && { role: 'tabpanel', 'aria-label': label }),
  });
  return (
    <>
      {feed && (
        <div data-conversation-strip className="flex h-[34px] flex-none items-center justify-between pr-2 pl-2">
          <TabList label="Chat panel" value={tab} onChange={select}>
            <Tab value="zibbo">Zibbo</Tab>
            <Tab value="comments">
              Comments <ReviewsWaitingBadge count={waiting} />
            </Tab>
          </TabList>
          {fold}
        </div>
      )}
      <div {...panel('zibbo', 'Zibbo')}>{children}</div>
      {feed && (
        <div {...panel('comments', 'Comments')}>
          <CommentsPanel feed={feed} project={project} />
        </div>
      )}
    </>
  );
}

/** On the rail of the folded chat. */
export function CommentsRailButton({ onOpen, project }: { project: Folder; onOpen: () => void }) {
  const waiting = useWaitingReviews(project);
  if (!useReviews(({ feed }) => feed !== null)) return null;
  function open() {
    track('review_opened:chat_rail');
    useReviews.setState({ tab: 'comments' });
    onOpen();
  }
  return (
    <span className="relative flex">
      <IconButton size="row" side="right" label="Show comments" data-rail-comments onClick={open}>
        <Icon name="comment" size={17} />
      </IconButton>
      <span className="pointer-events-none absolute -top-0.5 -right-0.5 flex">
        <ReviewsWaitingBadge count={waiting} />
      </span>
    </span>
  );
}

function ReviewsWaitingBadge({ count }: { count: number }) {
  if (count === 0) return null;
  return (
    <span
      data-reviews-waiting={count}
      className="figures min-w-4 rounded-pill bg-danger px-1 text-center text-micro leading-4 text-on-danger"
    >
      <span aria-hidden>{count > 9 ? '9+' : count}</span>
      <span className="sr-only">{count} waiting</span>
    </span>
  );
}
