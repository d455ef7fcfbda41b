import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const commentsBridge = {
  'comments:edit': call<(project: Folder, threadId: string, body: string, tools: string) => unknown>({ tab: true }),
  'comments:list': call<(project: Folder) => { ok: boolean; threads: unknown; notices: unknown; unsent: unknown }>({
    tab: true,
  }),
  'comments:number': call<(project: Folder) => unknown>({ tab: true }),
  'comments:changed': event<{ projectPath: Folder }>({ tab: true }),
  'comments:post': call<
    (
      project: Folder,
      details: {
        anchor: unknown;
        body: unknown;
        images: unknown;
        elementText: unknown;
        tools: unknown;
        staged: unknown;
        replyTo: unknown;
        engine: unknown;
        model: unknown;
        effort: unknown;
      },
    ) => { threadId: string; number?: unknown; jobId?: string }
  >({ tab: true }),
  'comments:reopen': call<(project: Folder, threadId: string, details: { staged: unknown }) => unknown>({ tab: true }),
  'comments:send': call<
    (
      project: Folder,
      details: {
        threadIds: unknown;
        instruction: unknown;
        notes: unknown;
        attachments: unknown;
        engine: unknown;
        behind: unknown;
      },
    ) => { jobId: string }
  >({ tab: true }),
  'comments:setStatus': call<(project: Folder, threadId: string, status: string) => unknown>({ tab: true }),
};
