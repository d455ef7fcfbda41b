/*
 * Lays out the chat at the left of the project page, either as a full column with an edge to drag,
 * or as a narrow rail with buttons and a sign of what the agent does. Width and rail state come
 * from `useColumns`, while `toggleChat` and the edge write back to the layout. The section is
 * hidden rather than left out when it is a rail, because unmounting it would lose the state of its
 * children.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { placeNotices } from '@vantora/kit/panels/placeNotices.ts';
import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useEffect, type ReactNode } from 'react';
import { ChatPanelTabs, CommentsRailButton } from '../chat/reviews/ChatPanelTabs.tsx';
import { useRuns } from '../runs/runList.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { WRITING_COLUMN } from '../frame/writingPlace.ts';
import { PanelBoundary } from '../frame/screens/PanelBoundary.tsx';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { Edge } from './Edge.tsx';
import { toggleChat, useColumns, useLayout } from '../studio/layout/layout.ts';

/** Where there is no side column, notices lie over the chat. */
const aboveItsBox = (element: Element | null) => placeNotices(element, true);

/**
 * The same text shows the notice and takes it away again, so both calls must use this constant.
 */
const crowdedNote = 'The window is too narrow for the chat. What you have written stays.';

/** The column of the chat. Collapsed to a rail, the chat stays as it is, with what was typed. */
export function ChatSlot({ children }: { children: ReactNode }) {
  const { chat, chatCrowded } = useColumns();
  // What is left over in `limits` goes to the edge as it is.
  const { width, isRail, ...limits } = chat;
  // Given to both buttons of the rail, as neither could open the chat while the window is too
  // narrow; undefined leaves them usable.
  const blocked = chatCrowded ? 'Widen the window to show the chat' : undefined;
  // One waiting run is enough. On the rail this goes before `atWork`: the question mark replaces
  // the diamond.
  const asks = useRuns(({ runs }) => [...runs.values()].some((job) => jobState(job) === 'asking'));
  const atWork = useFilmState((state) => state.atWork);
  const { path } = useFilm();
  const shortcut = showCombo('mod+\\');
  useEffect(() => {
    // Returns before anything is shown, so there is also nothing to dismiss. Otherwise the cleanup
    // takes the notice away when the window gets wider or the page is left.
    if (!chatCrowded) return;
    const { dismissNotice, showNotice } = noticeChannel('chat');
    showNotice(crowdedNote);
    return () => dismissNotice(crowdedNote);
  }, [chatCrowded]);
  // Sits among the tabs and is hidden with them, which is why the rail has a button of its own for
  // the way back.
  const fold = (
    <IconButton size="tool" data-folds="chat" label="Hide chat" shortcut={shortcut} onClick={toggleChat}>
      <Icon name="sidebar" />
    </IconButton>
  );
  return (
    <>
      <section
        aria-label="Chat"
        ref={aboveItsBox}
        hidden={isRail}
        {...{ [WRITING_COLUMN]: true }}
        className="flex min-h-0 flex-none flex-col"
        style={{ width }}
      >
        <PanelBoundary name="chat">
          <ChatPanelTabs project={path} fold={fold}>
            {children}
          </ChatPanelTabs>
        </PanelBoundary>
      </section>
      {isRail ? (
        <aside aria-label="Chat" className="flex flex-none flex-col items-center gap-3 pt-[5px]" style={{ width }}>
          <IconButton
            size="row"
            side="right"
            data-folds="chat"
            label="Show chat"
            shortcut={shortcut}
            blocked={blocked}
            onClick={toggleChat}
          >
            <Icon name="chat" size={17} />
          </IconButton>
          <CommentsRailButton project={path} blocked={blocked} onOpen={toggleChat} />
          {asks ? (
            <span role="status" title="The agent waits for your answer" className="flex text-waiting">
              <Icon name="help" size={17} />
              <span className="sr-only">The agent waits for your answer</span>
            </span>
          ) : (
            atWork && <LiveDiamond beats />
          )}
        </aside>
      ) : (
        <Edge
          label="Resize chat"
          panel="left"
          size={width}
          {...limits}
          onSize={(chatWidth) => useLayout.setState({ chatWidth })}
        />
      )}
    </>
  );
}
