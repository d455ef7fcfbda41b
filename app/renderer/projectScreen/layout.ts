import { create } from 'zustand';
import { persist } from 'zustand/middleware';

/** How the person has shared the window between chat, film and media. The same for all films. */
interface Layout {
  chatCollapsed: boolean;
  mediaFolded: boolean;
  /** Pixels; null: the usual width. */
  chatWidth: number | null;
  mediaWidth: number | null;
}

export const useLayout = create<Layout>()(
  persist((): Layout => ({ chatCollapsed: false, mediaFolded: false, chatWidth: null, mediaWidth: null }), {
    name: 'vantora.layout',
  }),
);

export const toggleChat = (): void =>
  void useLayout.setState(({ chatCollapsed }) => ({ chatCollapsed: !chatCollapsed }));

const RAIL = 44;
const NARROW_BELOW = 1240;
/** The film is the last thing to shrink. */
const LEAST_FILM = 520;
const CHAT = { least: 280, usual: 348, narrow: 316, most: 640 };
const MEDIA = { least: 232, most: 560 };

/** The columns as they fit into a window of that width. */
export function fitColumns(layout: Layout, windowWidth: number) {
  const isNarrow = windowWidth < NARROW_BELOW;
  const between = (wanted: number, least: number, most: number) => Math.max(least, Math.min(wanted, most));
  const chatMost = between(windowWidth - LEAST_FILM - RAIL, CHAT.least, CHAT.most);
  const chat = layout.chatCollapsed
    ? RAIL
    : between(layout.chatWidth ?? (isNarrow ? CHAT.narrow : CHAT.usual), CHAT.least, chatMost);
  const room = windowWidth - chat - LEAST_FILM;
  const mediaMost = between(room, MEDIA.least, MEDIA.most);
  return {
    chat: { width: chat, least: CHAT.least, most: chatMost },
    media: {
      width: between(layout.mediaWidth ?? MEDIA.least, MEDIA.least, mediaMost),
      least: MEDIA.least,
      most: mediaMost,
    },
    /** There is no room for the media beside the film: they are a rail, and open over it. */
    mediaCrowded: room < MEDIA.least || (isNarrow && !layout.chatCollapsed),
  };
}
