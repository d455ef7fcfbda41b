import type { MessageOptions, OpenOptions, SaveOptions } from '../types.ts';

/** What shows the dialogs of one system. */
export interface DialogProgram {
  /** Answers the index of the pressed button. */
  message(options: MessageOptions): Promise<number>;
  open(options: OpenOptions): Promise<string[]>;
  save(options: SaveOptions): Promise<string | undefined>;
}
