/*
 * Keeps two lists for one kind of media: the library, read when the hook starts or `kind` changes,
 * and the files of a project that the user opens. While a project is open its notice is the one
 * given out, otherwise the library's. Failed reads end as an empty list with a notice, not as an
 * error for the caller.
 */
import type { LibraryFile } from '@vantora/studio-contracts/media/importRecords.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useEffect, useRef, useState } from 'react';

interface Opened {
  project: RecentProject;
  files: readonly ListedMedia[];
  notice?: string | undefined;
}

/** Pictures or videos that are not this project's: the library's, and those of another project once it is opened. */
export function useOtherMedia(kind: 'image' | 'video') {
  const [library, setLibrary] = useState<{ files: readonly LibraryFile[]; notice?: string }>({
    files: [],
    notice: 'Reading the media library...',
  });
  const [opened, setOpened] = useState<Opened | null>(null);
  /** An answer about a project that was left says nothing any more. */
  const generation = useRef(0);

  useEffect(() => {
    // Belongs to this run of the effect, so an answer for an earlier `kind` cannot overwrite the
    // newer list.
    let late = false;
    desktop.media.library().then(
      (files) => late || setLibrary({ files: files.filter((file) => file.kind === kind) }),
      () =>
        late ||
        setLibrary({ files: [], notice: "Couldn't read the media library. Close Replace media and try again." }),
    );
    return () => {
      late = true;
    };
  }, [kind]);
  // Raising the number on unmount makes an answer still under way fail the comparison in
  // `openProject`.
  useEffect(() => () => void (generation.current += 1), []);

  async function openProject(project: RecentProject) {
    // Taken before the wait: if A is opened and then B, A's answer finds a higher number and is
    // dropped.
    const mine = ++generation.current;
    setOpened({ project, files: [], notice: "Reading this project's media..." });
    const now = await desktop.media.list(project.path).then(
      (all): Opened => {
        const files = all.filter((file) => file.kind === kind && !file.missing);
        return { project, files, notice: files.length === 0 ? `No ${kind}s in this project.` : undefined };
      },
      () => ({ project, files: [], notice: "Couldn't read this project's media. Go back to Projects and try again." }),
    );
    if (mine === generation.current) setOpened(now);
  }

  return {
    library: library.files,
    opened,
    notice: opened ? opened.notice : library.notice,
    openProject: (project: RecentProject) => void openProject(project),
    leaveProject() {
      // Otherwise a list that arrives late would open the project again.
      generation.current += 1;
      setOpened(null);
    },
  };
}
