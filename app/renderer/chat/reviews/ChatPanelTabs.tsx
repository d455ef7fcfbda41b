/*
 * Switches the chat column between the conversation passed in as children and the list of
 * comments, and offers two buttons that lead there when the tabs are not in view. The chosen tab
 * lives in the shared `useReviews` store: the strip, the head button and the rail button write the
 * same value, and the panel follows it. Whether comments can be shown at all depends on the review
 * feed and the person's own threads.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { useComments } from '../../composer/comments/commentThreads.ts';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { track } from '../../frame/reports.ts';
import { CommentsPanel } from './CommentsPanel.tsx';
import { useFollowReviews, useReviews, useWaitingReviews } from './reviewFeed.ts';

interface ChatPanelTabsProps {
  project: Folder;
  /** At the strip's edge, where there is one; else the chat has its own. */
  fold: ReactNode;
  children: ReactNode;
}

/**
 * The chat, and beside it the film's comments. A project that is shared always has both tabs; any other only while its
 * comments are looked at. The tab that is hidden stays as it is.
 */
export function ChatPanelTabs({ children, fold, project }: ChatPanelTabsProps) {
  useFollowReviews(project);
  const feed = useReviews((reviews) => reviews.feed);
  const hasComments = useHasComments();
  // Without comments the stored tab is overruled, not overwritten: a stored 'comments' takes
  // effect again once a feed or an own thread turns up.
  const tab = useReviews((reviews) => (hasComments ? reviews.tab : 'zibbo'));
  // With no feed and two own threads, 'zibbo' gives no strip; choosing 'comments' brings it up,
  // and going back takes it away.
  const hasStrip = feed !== null || tab === 'comments';
  const waiting = useWaitingReviews(project).length;

  function select(chosen: typeof tab) {
    // Counted only on a change to comments: with 3 waiting it is reported as
    // `review_opened:chat_badge`, with none as `review_opened:chat_tab`.
    if (chosen === 'comments' && tab !== chosen) track(`review_opened:${waiting > 0 ? 'chat_badge' : 'chat_tab'}`);
    // Rendered at once, because nothing inside a pane that is still hidden can take the focus that
    // `focusComposer` gives.
    flushSync(() => useReviews.setState({ tab: chosen }));
    // The strip has gone, and the focus with it.
    if (!feed && chosen === 'zibbo') focusComposer();
  }
  // The ids match the `aria-controls` of the tabs, and the tabpanel role comes only with the
  // strip, since without it there is no tab to belong to. The strip carries `fold`, so the chat's
  // own button for hiding is left out then.
  const panel = (own: typeof tab, label: string) => ({
    id: `conversation-pane-${own}`,
    'data-conversation-pane': own,
    hidden: tab !== own,
    className: `flex min-h-0 flex-1 flex-col ${hasStrip ? "[&_[aria-label='Hide_the_chat']]:hidden" : ''}`,
    ...(hasStrip && { role: 'tabpanel', 'aria-label': label }),
  });
  return (
    <div data-conversation-tabs className="contents">
      {hasStrip && (
        <div data-conversation-strip className="flex h-[34px] flex-none items-center justify-between pr-2 pl-2">
          <TabList label="Chat panel" value={tab} onChange={select}>
            <Tab value="zibbo" aria-controls="conversation-pane-zibbo">
              Zibbo
            </Tab>
            <Tab value="comments" aria-controls="conversation-pane-comments">
              Comments <ReviewsWaitingBadge count={waiting} />
            </Tab>
          </TabList>
          {fold}
        </div>
      )}
      <div {...panel('zibbo', 'Zibbo')}>{children}</div>
      {hasStrip && (
        <div {...panel('comments', 'Comments')}>
          <CommentsPanel feed={feed} project={project} />
        </div>
      )}
    </div>
  );
}

function useHasComments(): boolean {
  const hasOwn = useComments(({ threads }) => threads.length > 0);
  // The hook stands left of `||` so that it runs on each render; behind `hasOwn` it would be
  // skipped at times and upset the order of hooks.
  return useReviews(({ feed }) => feed !== null) || hasOwn;
}

/** In the chat's head, where there are comments and no tabs lead to them. */
export function CommentsButton() {
  const hasOwn = useComments(({ threads }) => threads.length > 0);
  if (useReviews(({ feed }) => feed !== null) || !hasOwn) return null;
  function open() {
    // The strip is only there after this render, so it is flushed first; otherwise the query would
    // find no selected tab to focus.
    flushSync(() => useReviews.setState({ tab: 'comments' }));
    document.querySelector<HTMLElement>('[data-conversation-strip] [aria-selected=true]')?.focus();
  }
  return (
    <IconButton size="tool" label="Show comments" onClick={open}>
      <Icon name="comment" />
    </IconButton>
  );
}

interface CommentsRailButtonProps {
  project: Folder;
  /** Why the chat cannot be opened now. */
  blocked: string | undefined;
  onOpen: () => void;
}

/** On the rail of the folded chat. */
export function CommentsRailButton({ blocked, onOpen, project }: CommentsRailButtonProps) {
  const waiting = useWaitingReviews(project).length;
  if (!useHasComments()) return null;
  function open() {
    track('review_opened:chat_rail');
    useReviews.setState({ tab: 'comments' });
    onOpen();
  }
  return (
    <span className="relative flex">
      <Tooltip label="Comments" side="right" disabled={blocked !== undefined}>
        <IconButton
          size="row"
          side="right"
          hint={false}
          label="Show comments"
          blocked={blocked}
          data-rail-comments
          onClick={open}
        >
          <Icon name="comment" size={17} />
        </IconButton>
      </Tooltip>
      <span className="pointer-events-none absolute -top-0.5 -right-0.5 flex">
        <ReviewsWaitingBadge count={waiting} />
      </span>
    </span>
  );
}

function ReviewsWaitingBadge({ count }: { count: number }) {
  // Above 9 the eye gets '9+', while the data attribute and the screen reader keep the number: 12
  // is read as '12 waiting'.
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
