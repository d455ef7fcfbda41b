import type { TabSessions } from '../server/tabSessions.ts';

export interface Links {
  /** All that needs no window. */
  toApp: () => string;
  /** One project alone, at a moment of its film. */
  toProject: (project: { id: string; dir: string }, seconds?: number) => string;
}

export function createLinks(baseUrl: () => string, tabs: Pick<TabSessions, 'mintLinkCode'>): Links {
  const link = (query: Record<string, string>) => `${baseUrl()}?${new URLSearchParams(query)}`;
  return {
    toApp: () => link({ code: tabs.mintLinkCode() }),
    toProject({ id, dir }, seconds = 0) {
      const t = String(Math.max(0, Math.floor(seconds)));
      return link({ host: '1', project: id, t, code: tabs.mintLinkCode({ projectPath: dir }) });
    },
  };
}
