/** No projects lie in folders of these names, and some are huge. */
export const PRUNED_NAMES = ['node_modules', '__pycache__', 'renders', 'remotion-src', '$RECYCLE.BIN', 'AppData'];

/** Endings of folders that are another program's library; macOS asks the person before one may be read. */
export const GUARDED_PACKAGES = [
  '.photoslibrary',
  '.musiclibrary',
  '.tvlibrary',
  '.fcpbundle',
  '.imovielibrary',
  '.app',
];

export function prunedName(name: string, pruned: readonly string[] = PRUNED_NAMES): boolean {
  return name.startsWith('.') || pruned.includes(name);
}

export function guardedPackage(name: string, endings: readonly string[] = GUARDED_PACKAGES): boolean {
  const lower = name.toLowerCase();
  return endings.some((ending) => lower.endsWith(ending));
}
