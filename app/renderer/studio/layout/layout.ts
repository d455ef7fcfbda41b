import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import { handOnFocus } from './handOnFocus.ts';
import { closeSideColumn, useShownColumn, useSideColumn } from './sideColumn.ts';
import { useWindowWidth } from './windowSize.ts';

/** How the person has shared the window between chat, film and media. The same for all films. */
interface Layout {
  chatCollapsed: boolean;
  mediaFolded: boolean;
  /** Pixels; null: the usual width. */
  chatWidth: number | null;
  mediaWidth: number | null;
  panelWidth: number | null;
}

export const useLayout = create<Layout>()(
  persist(
    (): Layout => ({ chatCollapsed: false, mediaFolded: false, chatWidth: null, mediaWidth: null, panelWidth: null }),
    {
      name: 'vantora.layout',
    },
  ),
);

const columnsNow = () => fitColumns(useLayout.getState(), innerWidth, useSideColumn.getState().open !== null);

/** Where it has no room beside a panel, the panel goes. */
export function showChat(): void {
  useLayout.setState({ chatCollapsed: false });
  if (columnsNow().chatHeld) closeSideColumn();
}

export function toggleChat(): void {
  handOnFocus('chat');
  if (columnsNow().chat.isRail) showChat();
  else useLayout.setState({ chatCollapsed: true });
}

const RAIL = 44;
const NARROW_BELOW = 1240;
/** The film is the last thing to shrink; beside a panel, which is open for a moment only, it may be smaller. */
const LEAST_FILM = { usual: 520, besidePanel: 440, ever: 200 };
const CHAT = { least: 280, usual: 348, narrow: 316, most: 640 };
const MEDIA = { least: 232, most: 560 };
const PANEL = { least: 280, usual: 324, narrow: 292, most: 640 };

/** The columns as they fit into a window of that width. `hasPanel`: one stands in the media's place. */
export function fitColumns(layout: Layout, windowWidth: number, hasPanel = false) {
  const isNarrow = windowWidth < NARROW_BELOW;
  const between = (wanted: number, least: number, most: number) => Math.max(least, Math.min(wanted, most));
  const usualPanel = isNarrow ? PANEL.narrow : PANEL.usual;
  const forChat = windowWidth - (hasPanel ? LEAST_FILM.besidePanel + usualPanel : LEAST_FILM.usual + RAIL);
  const chatHeld = hasPanel && !layout.chatCollapsed && forChat < CHAT.least;
  const chatCrowded = windowWidth - LEAST_FILM.ever - RAIL < CHAT.least;
  const isRail = layout.chatCollapsed || chatHeld || chatCrowded;
  const chatMost = between(forChat, CHAT.least, CHAT.most);
  const chat = isRail ? RAIL : between(layout.chatWidth ?? (isNarrow ? CHAT.narrow : CHAT.usual), CHAT.least, chatMost);
  const room = windowWidth - chat - LEAST_FILM.usual;
  const mediaMost = between(room, MEDIA.least, MEDIA.most);
  const mediaWidth = between(layout.mediaWidth ?? MEDIA.least, MEDIA.least, mediaMost);
  // A panel never has more than the film.
  const panelMost = between(Math.floor((windowWidth - chat) / 2), PANEL.least, PANEL.most);
  return {
    chat: { width: chat, least: CHAT.least, most: chatMost, isRail },
    /** The chat is a rail against the person's choice, for as long as the panel needs its room. */
    chatHeld,
    /** The window, a browser's as a rule, is too narrow for the chat. */
    chatCrowded,
    media: {
      width: mediaWidth,
      /** For looks and pieces to choose from, whose pictures are larger. */
      wide: Math.max(mediaWidth, usualPanel),
      least: MEDIA.least,
      most: mediaMost,
    },
    /** There is no room for the media beside the film: they are a rail, and open over it. */
    mediaCrowded: room < MEDIA.least || (isNarrow && !isRail),
    panel: {
      width: between(layout.panelWidth ?? usualPanel, PANEL.least, panelMost),
      least: PANEL.least,
      most: panelMost,
    },
  };
}

export const useColumns = () => fitColumns(useLayout(), useWindowWidth(), useShownColumn() !== null);
