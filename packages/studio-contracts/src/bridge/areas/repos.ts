/*
 * Types two calls for repositories: a list, with or without a project, and a choice that may be
 * null.
 */
import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export interface Repository {
  path: Folder;
  name: string;
}

export const reposBridge = {
  'repos:list': call<(project?: Folder) => Repository[]>({ tab: true }),
  'repos:choose': call<() => Repository | null>(),
};
