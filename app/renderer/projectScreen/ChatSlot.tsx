import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { ReactNode } from 'react';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { ChatPanelTabs, CommentsRailButton } from '../chat/reviews/ChatPanelTabs.tsx';
import { PanelBoundary } from '../frame/screens/PanelBoundary.tsx';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { Edge } from './Edge.tsx';
import { fitColumns, toggleChat, useLayout } from './layout.ts';
import { useWindowWidth } from './windowSize.ts';

/** The column of the chat. Collapsed to a rail, the chat stays as it is, with what was typed. */
export function ChatSlot({ children }: { children: ReactNode }) {
  const layout = useLayout();
  const { width, ...limits } = fitColumns(layout, useWindowWidth()).chat;
  const atWork = useFilmState((state) => state.atWork);
  const { path } = useFilm();
  const shortcut = showCombo('mod+\\');
  const fold = (
    <IconButton size="tool" label="Hide chat" shortcut={shortcut} onClick={toggleChat}>
      <Icon name="sidebar" />
    </IconButton>
  );
  return (
    <>
      <section
        aria-label="Chat"
        hidden={layout.chatCollapsed}
        className="flex min-h-0 flex-none flex-col"
        style={{ width }}
      >
        <PanelBoundary name="chat">
          <ChatPanelTabs project={path} fold={fold}>
            {children}
          </ChatPanelTabs>
        </PanelBoundary>
      </section>
      {layout.chatCollapsed ? (
        <aside aria-label="Chat" className="flex flex-none flex-col items-center gap-3 pt-[5px]" style={{ width }}>
          <IconButton size="row" side="right" label="Show chat" shortcut={shortcut} onClick={toggleChat}>
            <Icon name="chat" size={17} />
          </IconButton>
          <CommentsRailButton project={path} onOpen={toggleChat} />
          {atWork && <LiveDiamond beats />}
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
