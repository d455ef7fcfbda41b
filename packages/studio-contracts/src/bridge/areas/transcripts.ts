/*
 * Types how pages list, read and redo the transcripts of a project's recordings.
 * `transcripts:changed` carries the folder and a `sha` but no words, so a page has to call again
 * for the new content. Reading and redoing answer `Queued` instead of words, and
 * `transcripts:words` may answer null. An undo that can't be done comes back as a value with its
 * reason.
 */
import type { Folder, ProjectPath } from '../../units.ts';
import type {
  PageWords,
  Queued,
  TranscriptChoice,
  TranscriptOptions,
  TranscriptRow,
} from '../../words/transcriptList.ts';
import { call, event } from '../entry.ts';

export const transcriptsBridge = {
  'transcripts:list': call<(project: Folder) => TranscriptRow[]>({ tab: true }),
  'transcripts:changed': event<{ projectPath: Folder; sha: string }>({ tab: true }),
  'transcripts:words': call<(project: Folder, src: ProjectPath) => PageWords | null>({ tab: true }),
  'transcripts:readOne': call<(project: Folder, src: ProjectPath) => Queued>({ tab: true }),
  'transcripts:options': call<(project: Folder, src: ProjectPath) => TranscriptOptions>({ tab: true }),
  'transcripts:redo': call<(project: Folder, src: ProjectPath, choice: TranscriptChoice) => Queued>({ tab: true }),
  'transcripts:undoRewrite': call<
    (project: Folder, src: ProjectPath) => { kind: 'done' } | { kind: 'unavailable'; reason: string }
  >({ tab: true }),
  'transcripts:isOn': call<() => boolean>({ tab: true }),
  'transcripts:setOn': call<(on: boolean) => void>({ tab: true }),
};
