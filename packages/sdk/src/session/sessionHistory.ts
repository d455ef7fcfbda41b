/*
 * Keeps two stacks of changes for one session, fed by its patch event. Undo and redo move an entry
 * from one stack to the other and hand its patches back under an origin that the listener ignores,
 * so a replay is never recorded as a new change. A change that is recorded empties the redo stack.
 * The text edit travels with the patches where it is known, so that the session can restore the
 * exact spelling.
 */
import { PATCHES_ORIGIN, type Letters, type SessionCore, type SessionPatchEvent } from './sessionEvents.ts';
import { applyPatch, diffText, invert } from './textPatch.ts';

const REPLAY_ORIGIN = '@vantora/sdk:history';

export interface HistoryOptions {
  /** Like changes that follow each other within this time are one step. */
  coalesceMs?: number;
  /** Absent: all. */
  trackedOrigins?: readonly string[];
  limit?: number;
  now?: () => number;
}

type Entry = Omit<SessionPatchEvent, 'letters'> & { letters?: Letters | undefined; timestamp: number };

/** Undo and redo within a session. They give the text back to the letter, unless untracked changes lie between. */
export function createSessionHistory(
  session: SessionCore,
  { coalesceMs = 300, trackedOrigins, limit = 100, now = Date.now }: HistoryOptions = {},
) {
  const done: Entry[] = [];
  const undone: Entry[] = [];

  const stop = session.on('patch', (event) => {
    const { origin } = event;
    if (origin === PATCHES_ORIGIN || origin === REPLAY_ORIGIN || trackedOrigins?.includes(origin) === false) return;
    const last = done.at(-1);
    const timestamp = now();
    // Time counts from the latest merged change: at 300 ms, changes at 0, 250 and 500 are one
    // step. The inverse patches stay those of the first, so one undo goes back to before the whole
    // run.
    if (last && coalesceMs > 0 && timestamp - last.timestamp <= coalesceMs && kindOf(last) === kindOf(event)) {
      Object.assign(last, { patches: event.patches, letters: join(last.letters, event.letters), timestamp });
    } else done.push({ ...event, timestamp });
    if (done.length > limit) done.shift();
    undone.length = 0;
  });

  /** Two text edits that follow each other, as one edit of the text before the first. */
  function join(first: Letters | undefined, second: Letters | undefined): Letters | undefined {
    if (!first || first.to !== second?.from) return undefined;
    const text = session.serialize();
    // The session is taken to hold the text after the second change already, so the edits are
    // unwound latest first.
    const before = applyPatch(applyPatch(text, invert(second.patch)), invert(first.patch));
    return { from: first.from, to: second.to, patch: diffText(before, text) ?? { at: 0, removed: '', inserted: '' } };
  }

  return {
    undo(): boolean {
      const entry = done.pop();
      if (!entry) return false;
      undone.push(entry);
      const { letters } = entry;
      const back = letters && { from: letters.to, to: letters.from, patch: invert(letters.patch) };
      session.applyPatches(entry.inversePatches, { origin: REPLAY_ORIGIN, letters: back });
      return true;
    },
    redo(): boolean {
      const entry = undone.pop();
      if (!entry) return false;
      done.push(entry);
      session.applyPatches(entry.patches, { origin: REPLAY_ORIGIN, letters: entry.letters });
      return true;
    },
    canUndo: () => done.length > 0,
    canRedo: () => undone.length > 0,
    dispose() {
      stop();
      done.length = 0;
      undone.length = 0;
    },
  };
}

/**
 * Sorted, so that the order of types and paths does not keep like changes apart.
 */
const kindOf = ({ origin, opTypes, patches }: Omit<SessionPatchEvent, 'letters'>) =>
  JSON.stringify([origin, opTypes.toSorted(), patches.map(({ path }) => path).toSorted()]);
