/*
 * Sorts the recent projects once, then splits off the unarchived ones, from which the rows are
 * built even while `listed` holds the archived ones. Measuring runs in a circle: the drawn list
 * hands its element to `setScroller`, `useRoom` measures it, and the resulting number goes back
 * into `listRows`. Until there is an element, the starting number of `useRoom` holds.
 */
import { useMemo, useState } from 'react';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { useFoundHint } from '../found/useFoundHint.ts';
import { useListView } from '../projects/listView.ts';
import { sortProjects } from '../projects/sortProjects.ts';
import { listRows } from './listRows.ts';
import { useRoom } from './useRoom.ts';

/**
 * One shared array, so that `shutNow` keeps its identity while folded; a fresh `[]` at each
 * drawing would make the memo of `rows` run every time.
 */
const none: [] = [];

/** What stands in the list beside Home, and what it has no room for. */
export function useSidebarList(folded: boolean) {
  const { at, projects } = useRecentProjects();
  const { archivedShown, folders, showingAll, shut, sort } = useListView();
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const found = useFoundHint(folded);
  const showsArchived = archivedShown && !folded;
  const hasPinned =
    folders.some(({ pinned }) => pinned) || projects.some(({ archived, pinned }) => pinned && !archived);
  // Joins what decides which headings stand there, for example "false true false true"; a changed
  // string makes `useRoom` measure anew, which a resize of the list alone would not bring about.
  const room = useRoom(scroller, `${folded} ${showsArchived} ${hasPinned} ${found.length > 0}`);

  const sorted = useMemo(() => sortProjects(projects, sort), [projects, sort]);
  const active = useMemo(() => sorted.filter(({ archived }) => !archived), [sorted]);
  const listed = useMemo(
    () => (showsArchived ? sorted.filter(({ archived }) => archived) : active),
    [active, showsArchived, sorted],
  );
  // Sections are folded only where their headings show.
  const shutNow = folded ? none : shut;
  const rows = useMemo(
    () => listRows({ projects: active, folders, showingAll, shut: shutNow, room, isReading: at === 'loading' }),
    [active, at, folders, room, showingAll, shutNow],
  );
  return { at, found, hasAny: projects.length > 0, listed, room, rows, scroller, setScroller, showsArchived };
}

export type SidebarList = ReturnType<typeof useSidebarList>;
