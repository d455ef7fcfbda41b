import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const reposBridge = {
  'repos:choose': call<() => unknown>(),
  'repos:list': call<(project?: Folder) => unknown>({ tab: true }),
};
