import type { Folder } from '@vantora/studio-contracts/units.ts';

/** Calls `read` now, and again once the film's files have changed. Answers the way out. */
export function followFilm(project: Folder, read: () => void): () => void {
  read();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const deaf = desktop.watcher.onChange(({ projectPath }) => {
    if (projectPath !== project) return;
    clearTimeout(timer);
    timer = setTimeout(read, 300);
  });
  return () => {
    clearTimeout(timer);
    deaf();
  };
}
