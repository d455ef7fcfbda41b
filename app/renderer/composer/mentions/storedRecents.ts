import { pillKeyOf } from '../references/promptReference.ts';
import type { MentionRow } from './mentionRows.ts';

const place = 'vna-mention-recents';
const MOST = 8;
/** What means the same in every project. */
const kept = new Set<MentionRow['kind']>(['library', 'moment', 'template', 'project']);

/** Pill keys, the newest first. */
function readStoredRecents(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(place) ?? '[]');
    return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : [];
  } catch {
    return [];
  }
}

export function rememberPick(row: MentionRow): void {
  if (!('reference' in row) || !kept.has(row.kind)) return;
  const keys = new Set([pillKeyOf(row.reference), ...readStoredRecents()]);
  localStorage.setItem(place, JSON.stringify([...keys].slice(0, MOST)));
}

/** Those of the rows that were picked lately; what is no longer there is left out. */
export function recentRows(rows: readonly MentionRow[]): MentionRow[] {
  const keys = readStoredRecents();
  if (keys.length === 0) return [];
  const byKey = new Map(rows.flatMap((row) => ('reference' in row ? [[pillKeyOf(row.reference), row] as const] : [])));
  return keys.flatMap((key) => byKey.get(key) ?? []);
}
