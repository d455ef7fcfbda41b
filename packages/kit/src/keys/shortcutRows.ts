import {
  gridShortcuts,
  keyActions,
  projectShortcuts,
  projectShortcutsWhy,
  stageShortcuts,
  type KeyActionId,
  type ShortcutScope,
} from './keyActions.data.ts';
import { keyActionIds, type KeyMap } from './studioKeyMap.ts';

/** A line of the shortcut editor. `locked` says why its key cannot be changed. */
interface ShortcutRow {
  id: string;
  label: string;
  scope: ShortcutScope;
  /** Its combination's canonical text. */
  text: string;
  action?: KeyActionId;
  changed?: boolean;
  locked?: string;
}

interface ShortcutRowsOptions<Place> {
  map: KeyMap;
  /** Finds the key on the keyboard that the editor draws, with its modifiers; null where that keyboard has none. */
  placeKey: (text: string) => Place | null;
  /** Whether the app has a shortcut sheet to show. */
  offersShortcuts: boolean;
}

/** The actions whose keys can change, then the fixed keys of the project, then those of the timeline's rows. */
export function shortcutRows<Place extends object>({
  map,
  placeKey,
  offersShortcuts,
}: ShortcutRowsOptions<Place>): (ShortcutRow & Place)[] {
  const rows: ShortcutRow[] = [
    ...keyActionIds
      .filter((id) => id !== 'shortcuts' || offersShortcuts)
      .map((id) => ({
        id,
        label: keyActions[id].label,
        scope: keyActions[id].scope,
        text: map[id],
        action: id,
        changed: map[id] !== keyActions[id].default,
      })),
    ...projectShortcuts.map(({ text, label }, position) => ({
      id: `fixed-${position}`,
      label,
      scope: 'project' as const,
      text,
      locked: projectShortcutsWhy,
    })),
    ...stageShortcuts.map(({ text, label, why }, position) => ({
      id: `stage-fixed-${position}`,
      label,
      scope: 'stage' as const,
      text,
      locked: why,
    })),
    ...gridShortcuts.map(({ text, label, why }, position) => ({
      id: `grid-fixed-${position}`,
      label,
      scope: 'grid' as const,
      text,
      locked: why,
    })),
  ];
  return rows.flatMap((row) => {
    const place = placeKey(row.text);
    return place ? [{ ...row, ...place }] : [];
  });
}
