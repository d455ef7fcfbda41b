import type { Attachment } from './attachment.ts';
import type { EditRow } from './editRow.ts';

/** The chat of one project, by its real folder. A draft moves with its project. */
export interface ProjectChat {
  draft: {
    read(): string;
    write(text: string): void;
    add(piece: string): void;
    /** Empties the draft, the rows and the attachments together. */
    take(): string;
    /** Merges with what was typed since. */
    putBack(taken: string): void;
    /** Puts words into the box for the person to send; false when other words stand there, which stay. */
    ask(text: string, hint?: string, onSent?: () => void): boolean;
    subscribe(listener: () => void): () => void;
  };
  rows: {
    list(): EditRow[];
    add(rows: EditRow[]): void;
    remove(id: string): void;
    saveNote(id: string, text: string): void;
    open(id: string | null, where: 'note' | 'picture'): void;
    decide(ids: string[], as: 'cut' | 'keep', how: 'one' | 'all'): void;
    /** They stay, marked, until the job is known. */
    taken(ids: string[]): void;
    putBack(rows: EditRow[]): void;
  };
  attachments: {
    list(): Attachment[];
    add(file: Attachment | Promise<Attachment>): boolean;
    remove(path: string): void;
    whenCopied(): Promise<void>;
  };
  /** Answers the job's id; null when only comments were sent. */
  send(options?: {
    words?: string;
    rows?: EditRow[];
    behind?: string;
    request?: { id: string; signal: AbortSignal };
  }): Promise<string | null>;
  whenReady(words: string): Promise<boolean>;
  gate: SendGate;
  editing: { jobId: string; waits: boolean; replaces?: string } | null;
  edit(jobId: string | null): void;
  composer: {
    /** The surface that shows the text box; null: none. */
    holder(): string | null;
    claim(surface: string, release: () => void): () => void;
    unsent(surface: string, has: boolean): void;
  };
}

/** What holds a request back until an agent is ready. */
export interface SendGate {
  pending?: string;
  waiting: boolean;
  sendNow: boolean;
  timing: boolean;
  engine?: string;
  open: 'harness' | 'model' | null;
  giveUp(): void;
}
