import { keyActions, type KeyActionId } from '@vantora/kit/keys/keyActions.data.ts';
import { menuKeysOf } from '@vantora/kit/keys/menuKeysOf.ts';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { keyActionIds, studioKeyMap, type KeyMap } from '@vantora/kit/keys/studioKeyMap.ts';
import { create } from 'zustand';
import { noteError } from './reports.ts';

const place = 'vna-shortcuts';

const useKeys = create<{ keys: KeyMap }>(() => ({ keys: studioKeyMap(readStored()) }));

window.addEventListener('storage', ({ key }) => {
  if (key === place) useKeys.setState({ keys: studioKeyMap(readStored()) });
});

/** The key of every action, as the person has them now. */
export const keysNow = (): KeyMap => useKeys.getState().keys;

export const useKeyMap = (): KeyMap => useKeys(({ keys }) => keys);

/** Writes an action's key as menus and hints do. */
export function useKeyLabel(): (id: KeyActionId) => string {
  const keys = useKeyMap();
  return (id) => showCombo(keys[id]);
}

/** The one writer: the pages and the app's menu have the same keys. */
export function saveKeys(keys: KeyMap): void {
  const own = keyActionIds.filter((id) => keys[id] !== keyActions[id].default).map((id) => [id, keys[id]]);
  try {
    localStorage.setItem(place, JSON.stringify(Object.fromEntries(own)));
  } catch (failure) {
    console.warn('[shortcuts] kept for this window only', failure);
  }
  useKeys.setState({ keys });
  // A browser tab has no menu.
  if ('save' in desktop.shortcuts)
    desktop.shortcuts.save(menuKeysOf(keys)).catch((failure: unknown) => noteError(failure, 'shortcuts'));
}

function readStored(): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(place) ?? '{}');
    return typeof stored === 'object' && stored ? (stored as Record<string, unknown>) : {};
  } catch {
    return {};
  }
}
