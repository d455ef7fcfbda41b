export interface FileChange {
  /** Relative to the watched folder, with `/` on every system. */
  path: string;
  /** Milliseconds since the epoch. */
  at: number;
  gone: boolean;
  /** It was written, and holds what it held. */
  same?: true;
  /** The file lay there before; the old path is in the batch too, as gone. */
  movedFrom?: string;
  /** With `keepsText`, where both are known. Empty for a file that was not or is not there. */
  text?: { before: string; after: string };
}

export interface WatchRequest {
  folder: string;
  /** A batch is handed on once nothing has changed for this time… */
  quietMs: number;
  /** …or after this time, since a file may be written to without a pause. */
  longestMs: number;
  /** Names of folders that are not watched, in any letter case. */
  leaveOut: readonly string[];
  /** The files whose text before and after a change is wanted. */
  keepsText: RegExp | undefined;
}

/** From the thread. It compares again only when it has been told that the last `changes` were `heard`. */
export type WatchNews =
  | { news: 'ready' | 'flushed' | 'gone' }
  | { news: 'changes'; changes: FileChange[] }
  | { news: 'failed' | 'trouble'; message: string; code: string | undefined };

export type WatchWord = 'heard' | 'flush';
