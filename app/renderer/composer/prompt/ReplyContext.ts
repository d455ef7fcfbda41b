import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { createContext, use } from 'react';

/** What words in the chat lead to. */
export interface ChatPlace {
  project: RecentProject;
  /** Address of a project file for pictures and sounds; none until the page may read files. */
  fileAddress: (path: ProjectPath) => string | undefined;
  onSeek: (time: Seconds) => void;
}

export const ChatPlaceContext = createContext<ChatPlace | null>(null);

/**
 * Set around a text that was written for other places: its times and links mean nothing of this film. Addresses in a
 * `document` lead to the web all the same.
 */
export const ForeignTextContext = createContext<boolean | 'document'>(false);

export function useChatPlace(): ChatPlace {
  const place = use(ChatPlaceContext);
  if (!place) throw new Error('useChatPlace is only for what the chat shows.');
  return place;
}
