import type { ComparedCopy } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { useCallback, useEffect, useRef, useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { compareProjectFolders, type FolderDifference } from '../../studio/saves/compareFolders.ts';
import type { Compared } from './compareStore.ts';

/** The other versions, in folders of this computer that nobody changes. */
export interface ReadyCopies {
  at: 'ready';
  session: string;
  theirs: ComparedCopy;
  conflicts: ComparedCopy[];
  /** What both sides began from, where that is known. */
  start: ComparedCopy | null;
  diff: FolderDifference | null;
  /** The lists of files are being made. */
  diffing: boolean;
}

export type CompareCopies = { at: 'loading' } | ReadyCopies | { at: 'failed'; sentence: string };

const nothingToCompare = 'There is no other version to compare. Check Sync again.';

/** They go with the page, unless `handOver` has left them to somebody else. */
export function useCompareCopies(
  { conflicts, latest, project }: Compared,
  projectId: string,
): { copies: CompareCopies; handOver: (isAway: boolean) => void } {
  const [session] = useState(() => crypto.randomUUID());
  const ids = [...new Set([...(latest ? [latest.id] : []), ...conflicts])];
  const wanted = ids.join();
  const [copies, setCopies] = useState<CompareCopies>(
    ids.length > 0 ? { at: 'loading' } : { at: 'failed', sentence: nothingToCompare },
  );
  const isKept = useRef(false);

  useEffect(() => {
    if (!wanted) return;
    let isOver = false;
    const show = (next: CompareCopies) => isOver || setCopies(next);

    async function fetchCopies() {
      const all = await desktop.sync.fetchForCompare(project, { session, snapshotIds: wanted.split(',') });
      const start = all.find(({ role }) => role === 'start') ?? null;
      const versions = all.filter((copy) => copy !== start);
      // Where the latest is the person's own, the other one is a conflict that somebody else has saved.
      const theirs = versions.find(({ role }) => role === undefined) ?? versions[0];
      if (!theirs) throw new Error(nothingToCompare);
      const others = versions.filter((copy) => copy !== theirs);
      const ready: ReadyCopies = { at: 'ready', session, theirs, conflicts: others, start, diff: null, diffing: true };
      show(ready);
      const diff = await compareProjectFolders(projectId, theirs.studioId).catch((failure: unknown) => {
        console.warn('[sync] compare could not list both versions:', failure);
        return null;
      });
      show({ ...ready, diff, diffing: false });
    }
    fetchCopies().catch((failure: unknown) => show({ at: 'failed', sentence: failureSentence(failure) }));
    return () => {
      isOver = true;
      if (!isKept.current) desktop.sync.releaseCompare(project, session).catch(console.warn);
    };
  }, [project, projectId, session, wanted]);

  const handOver = useCallback((isAway: boolean) => {
    isKept.current = isAway;
  }, []);
  return { copies, handOver };
}
