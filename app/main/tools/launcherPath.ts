import { join } from 'node:path';
import type { AppPaths } from '../start/paths.ts';

/** This copy's `vantora`, for the settings of other programs. */
export const launcherPath = ({ data }: AppPaths) =>
  join(data, 'bin', process.platform === 'win32' ? 'vantora.cmd' : 'vantora');
