import { useState } from 'react';

interface Selection {
  picked: ReadonlySet<string>;
  anchor: string | null;
  asking: boolean;
}

const none: Selection = { picked: new Set(), anchor: null, asking: false };

/** Several kits picked at once, over their ids in the order of the list. */
export function useKitSelection(ids: readonly string[]) {
  const [selection, setSelection] = useState(none);
  const picked = ids.filter((id) => selection.picked.has(id));
  return {
    picked,
    on: picked.length > 0,
    has: (id: string) => selection.picked.has(id),
    /** With Shift, all from the last one that was pressed up to this one; that never takes one away. */
    toggle: (id: string, shift: boolean) => setSelection((now) => toggled(now, ids, id, shift)),
    all: () => setSelection((now) => ({ ...now, picked: new Set(ids) })),
    clear: () => setSelection(none),
    /** Whether it is asked if they shall be deleted. */
    asking: selection.asking && picked.length > 0,
    ask: (asking: boolean) => setSelection((now) => ({ ...now, asking })),
  };
}

export type KitSelection = ReturnType<typeof useKitSelection>;

function toggled({ anchor, asking, picked }: Selection, ids: readonly string[], id: string, shift: boolean): Selection {
  const next = new Set(picked);
  if (shift) {
    const from = anchor === null ? -1 : ids.indexOf(anchor);
    const ends = [from < 0 ? ids.indexOf(id) : from, ids.indexOf(id)];
    for (const one of ids.slice(Math.min(...ends), Math.max(...ends) + 1)) next.add(one);
  } else if (!next.delete(id)) next.add(id);
  return { picked: next, anchor: id, asking: asking && next.size > 0 };
}
