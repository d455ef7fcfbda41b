/*
 * Checks `listRows` by turning its rows into strings of keys. The first table covers where
 * projects go between pinned rows, folders and loose ones; the second covers how many loose ones
 * fit and which are left aside.
 */
import type { ProjectGroup } from '@vantora/studio-contracts/projects/homeList.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { expect, test } from 'vitest';
import { listRows, type ListItem } from './listRows.ts';

/**
 * Only `id` and `path` are filled in, plus what a case adds; the cast hides the rest.
 */
const project = (id: string, more: Partial<RecentProject> = {}) => ({ id, path: `/${id}`, ...more }) as RecentProject;
/**
 * Each letter of `names` becomes a path, so 'ap' gives '/a' and '/p'.
 */
const folder = (id: string, names: string, more: Partial<ProjectGroup> = {}): ProjectGroup => ({
  id,
  name: id,
  paths: names.split('').map((name) => `/${name}`),
  open: true,
  ...more,
});
const keys = (items: ListItem[]) => items.map(({ key }) => key).join(' ');

test.each([
  {
    why: 'a pinned project is with the pinned ones, not in its folder',
    folders: [folder('f', 'ap')],
    pinned: 'p',
    projects: 'folder:f a b c d e g h i',
  },
  {
    why: 'a pinned folder takes its projects along',
    folders: [folder('f', 'ab', { pinned: true })],
    pinned: 'folder:f a b p',
    projects: 'c d e g h i',
  },
  {
    why: 'a closed folder hides its projects, and they are nowhere else',
    folders: [folder('f', 'ab', { open: false })],
    pinned: 'p',
    projects: 'folder:f c d e g h i',
  },
  {
    why: 'a full folder holds the rest back',
    folders: [folder('f', 'abcdegh')],
    pinned: 'p',
    projects: 'folder:f a b c d e g more:f i',
  },
  {
    why: 'until it is asked for all',
    folders: [folder('f', 'abcdegh')],
    showingAll: ['f'],
    pinned: 'p',
    projects: 'folder:f a b c d e g h more:f i',
  },
])('$why', ({ folders, pinned, projects, showingAll = [] }) => {
  // The letter f is skipped, as it is the id of the folder. No `room` is passed, so no loose
  // project is cut off.
  const all = 'abcdeghi'.split('').map((id) => project(id));
  const rows = listRows({ projects: [...all, project('p', { pinned: true })], folders, showingAll });
  expect([keys(rows.pinned), keys(rows.projects)]).toEqual([pinned, projects]);
});

// With room for 4 and d and e in a folder, the folder and its two projects use 3 rows. One is left
// for a, while b and c go aside.
test.each([
  { why: 'only as many loose projects are listed as there is room for', room: 3, listed: 'a b c', aside: 'd e' },
  { why: 'one is there at least', room: 0, listed: 'a', aside: 'b c d e' },
  { why: 'what was put into a folder comes first', room: 4, folders: 'de', listed: 'folder:f d e a', aside: 'b c' },
  { why: 'without room for more', room: 2, folders: 'de', listed: 'folder:f d e', aside: 'a b c' },
  { why: 'a folded section shows none', room: 5, shut: ['projects'] as const, listed: 'a b c d e', aside: 'a b c d e' },
])('$why', ({ aside, folders, listed, room, shut }) => {
  const projects = 'abcde'.split('').map((id) => project(id));
  const rows = listRows({
    projects,
    folders: folders ? [folder('f', folders)] : [],
    showingAll: [],
    room,
    shut: shut ?? [],
  });
  // A shut section keeps its rows in the result, yet its projects also count as aside, because
  // nobody sees them there.
  expect([keys(rows.projects), rows.aside.map(({ id }) => id).join(' ')]).toEqual([listed, aside]);
});
