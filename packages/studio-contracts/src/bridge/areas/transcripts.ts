import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const transcriptsBridge = {
  'transcripts:isOn': call<() => boolean>({ tab: true }),
  'transcripts:list': call<(project: Folder) => unknown>({ tab: true }),
  'transcripts:changed': event<{ projectPath: Folder; sha: unknown }>({ tab: true }),
  'transcripts:options': call<(project: Folder, src: string) => { choice: unknown; languages: unknown }>({ tab: true }),
  'transcripts:readOne': call<(project: Folder, src: string) => unknown>({ tab: true }),
  'transcripts:redo': call<(project: Folder, src: string, choice: string) => { kind: unknown; reason: string }>({
    tab: true,
  }),
  'transcripts:setOn': call<(on: boolean) => void>({ tab: true }),
  'transcripts:undoRewrite': call<(project: Folder, src: string) => { kind: unknown; reason: string }>({ tab: true }),
  'transcripts:words': call<(project: Folder, src: string) => unknown>({ tab: true }),
};
