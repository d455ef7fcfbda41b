/** Folders of other programs: large, and never part of a film. */
export const foreignFolders: ReadonlySet<string> = new Set([
  'node_modules',
  '.git',
  '.hg',
  '.svn',
  '.venv',
  '__pycache__',
  '.cache',
  '.Trash',
  '$RECYCLE.BIN',
]);
