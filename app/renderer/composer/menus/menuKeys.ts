type Key = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'altKey' | 'ctrlKey' | 'metaKey'>;

export type MenuAnswer<Scope = never> = { index: number } | { pick: number } | { scope: Scope } | { close: true };

interface ListState {
  index: number;
  count: number;
  /** For a grid of tiles: how many stand side by side. */
  columns?: number;
}

/** What a key means to a short list under the caret; nothing when it is the text's. */
export function listKeys(event: Key, { columns = 1, count, index }: ListState): MenuAnswer | undefined {
  const { altKey, ctrlKey, key, metaKey, shiftKey } = event;
  if (key === 'Escape' || (key === 'Tab' && shiftKey)) return { close: true };
  if (count === 0 || altKey || ctrlKey || metaKey || shiftKey) return undefined;
  if (key === 'Enter' || key === 'Tab') return { pick: Math.min(index, count - 1) };
  const across: Record<string, number> = columns > 1 ? { ArrowRight: 1, ArrowLeft: -1 } : {};
  const step = { ArrowDown: columns, ArrowUp: -columns, ...across }[key];
  if (step === undefined) return undefined;
  // From a row that is not full the way leads to the end first, and round from there.
  const isAtEdge = index === (step > 0 ? count - 1 : 0);
  return {
    index: isAtEdge ? (index + Math.sign(step) + count) % count : Math.max(0, Math.min(index + step, count - 1)),
  };
}

interface ScopedState<Scope> extends ListState {
  scope: Scope;
  scopes: readonly Scope[];
  /** So many of the first rows stand side by side. */
  strip?: number;
  /** Whether it has anything to show. */
  isLive?: (scope: Scope) => boolean;
}

/** The same for a menu with scopes, which the Tab key goes through. */
export function mentionKeys<Scope>(event: Key, state: ScopedState<Scope>): MenuAnswer<Scope> | undefined {
  const { index, strip = 0 } = state;
  if (event.key !== 'Tab' && index < strip) {
    // Down leads to the first row under the strip, and up round to the last.
    const from = { ArrowDown: strip - 1, ArrowUp: 0 }[event.key];
    return listKeys(event, from === undefined ? { ...state, columns: strip } : { ...state, index: from });
  }
  if (event.key !== 'Tab') return listKeys(event, state);
  const { isLive = () => true, scope, scopes } = state;
  const at = scopes.indexOf(scope);
  const others = [...scopes.slice(at + 1), ...scopes.slice(0, at)].filter(isLive);
  return { scope: (event.shiftKey ? others.at(-1) : others[0]) ?? scope };
}
