/** Fonts that only some computers have, and the free ones that take the same room. Keys as `familyKey` gives them. */
export const FONT_ALIAS_MAP: ReadonlyMap<string, string> = new Map([
  ['arial', 'Arimo'],
  ['helvetica', 'Arimo'],
  ['helvetica neue', 'Arimo'],
  ['times', 'Tinos'],
  ['times new roman', 'Tinos'],
  ['courier', 'Cousine'],
  ['courier new', 'Cousine'],
  ['georgia', 'Gelasio'],
  ['calibri', 'Carlito'],
  ['cambria', 'Caladea'],
  ['sf pro', 'Inter'],
  ['sf pro display', 'Inter'],
  ['sf pro text', 'Inter'],
  ['segoe ui', 'Inter'],
]);
