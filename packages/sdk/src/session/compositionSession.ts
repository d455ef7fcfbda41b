import { applyOperation, type SessionOperation } from './operations.ts';
import { applyPatch, diffText, invert, type TextPatch } from './textPatch.ts';

/** What listeners hear of a change: a whole batch is one. */
export interface SessionChange {
  patch: TextPatch;
  operations: readonly SessionOperation['type'][];
}

interface HistoryEntry extends SessionChange {
  /** Milliseconds of the clock at its last change. */
  at: number;
  key?: string;
}

/** Changes with the same key within this time are one step. Milliseconds. */
const SAME_STEP = 300;
const MOST_STEPS = 100;

/**
 * One composition's text under change. It is never written out anew: every operation edits the text itself, so that
 * `serialize` of an unchanged session is the text it was opened with.
 */
export function createCompositionSession(html: string, { now = Date.now }: { now?: () => number } = {}) {
  let text = html;
  let depth = 0;
  let begun = { text, operations: [] as SessionOperation['type'][] };
  const done: HistoryEntry[] = [];
  const undone: HistoryEntry[] = [];
  const listeners = new Set<(change: SessionChange) => void>();

  const tell = (change: SessionChange) => {
    for (const listener of listeners) listener(change);
  };

  function record(key?: string) {
    const patch = diffText(begun.text, text);
    if (!patch) return;
    const change = { patch, operations: [...new Set(begun.operations)] };
    const last = done.at(-1);
    if (last && key !== undefined && last.key === key && now() - last.at <= SAME_STEP) {
      // Both together, seen from the text before the first of them.
      const before = applyPatch(begun.text, invert(last.patch));
      done.pop();
      const merged = diffText(before, text);
      if (merged) done.push({ ...change, patch: merged, at: now(), key });
    } else done.push({ ...change, at: now(), ...(key !== undefined && { key }) });
    if (done.length > MOST_STEPS) done.shift();
    undone.length = 0;
    tell(change);
  }

  /** All that `work` dispatches is one change and one step; when it throws, nothing has happened. */
  function batch<Result>(work: () => Result, { key }: { key?: string } = {}): Result {
    if (depth === 0) begun = { text, operations: [] };
    const [before, count] = [text, begun.operations.length];
    depth += 1;
    try {
      const result = work();
      if (depth === 1) record(key);
      return result;
    } catch (failure) {
      text = before;
      begun.operations.length = count;
      throw failure;
    } finally {
      depth -= 1;
    }
  }

  function step(from: HistoryEntry[], to: HistoryEntry[], direction: (patch: TextPatch) => TextPatch): boolean {
    const entry = from.pop();
    if (!entry) return false;
    const patch = direction(entry.patch);
    text = applyPatch(text, patch);
    to.push(entry);
    tell({ patch, operations: entry.operations });
    return true;
  }

  return {
    serialize: () => text,
    batch,
    dispatch: (operation: SessionOperation, options: { key?: string } = {}) =>
      batch(() => {
        text = applyOperation(text, operation);
        begun.operations.push(operation.type);
      }, options),
    undo: () => step(done, undone, invert),
    redo: () => step(undone, done, (patch) => patch),
    /** Returns its stop. */
    onChange(listener: (change: SessionChange) => void): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

export type CompositionSession = ReturnType<typeof createCompositionSession>;

/** A text with several operations applied: all of them, or none. */
export function editComposition(html: string, work: (session: CompositionSession) => void): string {
  const session = createCompositionSession(html);
  session.batch(() => work(session));
  return session.serialize();
}
