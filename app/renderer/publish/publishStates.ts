/*
 * Holds the publish state of each project under its path, and carries it along when a project is
 * renamed or let go.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import type { PathKeyed } from '../frame/project/renames.ts';
import type { PublishState } from './publishState.ts';

/** By project; the same for every part of the page that shows it. */
export const usePublish = create<Record<Folder, PublishState>>(() => ({}));

const without = (all: Record<Folder, PublishState>, path: Folder) =>
  Object.fromEntries(Object.entries(all).filter(([key]) => key !== path));

/**
 * Both pass `true` to replace the whole record; a merge would leave the old key in place.
 */
export const publishByPath: PathKeyed = {
  move: (from, { path }) =>
    usePublish.setState((all) => ({ ...without(all, from), ...(all[from] && { [path]: all[from] }) }), true),
  free: (path) => usePublish.setState((all) => without(all, path), true),
};
