import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';

interface CodeParts {
  /** The file as it was read. */
  text: string;
  /** What stands in the editor. */
  written: () => string;
  /** Puts into the editor what others have written. */
  take: (text: string) => void;
  read: () => Promise<string>;
  rewrite: (known: string, text: string) => Saved;
  /** A text that was not saved. */
  onUnsaved: (text: string) => void;
}

/** Keeps a file and the editor of its code at the same text. */
export function createCodeSaves({ onUnsaved, read, rewrite, take, text, written }: CodeParts) {
  /** What is in the file for certain, and what will be once all is saved that is on its way. */
  let [stored, sent] = [text, text];
  let saving = 0;

  /** What an undo or an agent has written comes in, unless the person is writing. */
  async function follow(): Promise<void> {
    const ground = sent;
    if (saving > 0) return;
    const now = await read().catch(() => ground);
    if (now === ground || saving > 0 || sent !== ground || written() !== ground) return;
    stored = sent = now;
    take(now);
  }

  async function save(): Promise<void> {
    const [known, next] = [sent, written()];
    if (next === known) return;
    sent = next;
    saving += 1;
    const { status } = await rewrite(known, next);
    saving -= 1;
    if (status === 'saved') stored = next;
    else onUnsaved(next);
    if (saving > 0) return;
    // After a failure the next save stands on what the file holds.
    sent = stored;
    // What was written there meanwhile has not been looked at.
    await follow();
  }

  return { follow, save };
}
