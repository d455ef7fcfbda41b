import type { EditRow } from './editRow.ts';

/** A request that the guide sends for the person. */
export interface GuideRequest {
  id: string;
  signal: AbortSignal;
}

/**
 * The chat of one project as the rest of the page may use it, by the project's folder. What a prompt names, files too,
 * stands among its words as tokens. `add` and `ask` take plain words, which may be a film's or an agent's.
 */
export interface ProjectChat {
  draft: {
    read(): string;
    write(text: string): void;
    /** On a line of its own, behind what is there, which stays. */
    add(piece: string, onSent?: () => void): void;
    /** Puts words into the box for the person to send; false when other words stand there, which stay. */
    ask(text: string, hint?: string, onSent?: () => void): boolean;
    subscribe(listener: () => void): () => void;
  };
  rows: {
    list(): EditRow[];
    /** A row with a known id takes that one's place. */
    add(rows: EditRow[]): void;
    remove(id: string): void;
    /** Opens its words, or its note, for writing; what was open before is kept as it was typed. */
    open(id: string | null): void;
    /** What an agent has suggested: cut, it goes with the next message; kept, it is taken away. */
    decide(ids: string[], as: 'cut' | 'keep'): void;
  };
  /** Sends the draft as if the person had pressed; answers whether it left. */
  send(): Promise<boolean>;
  /** Leads the person to an agent where that is needed; false when they give up. */
  whenReady(): Promise<boolean>;
  /** The job whose request is being written anew. */
  editing(): string | null;
  /** One small composer at a time beside the chat's own: who takes the place has the one before let go. */
  claim(surface: string, release: () => void): () => void;
  focus(): void;
}
