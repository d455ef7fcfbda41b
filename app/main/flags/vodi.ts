import { createVodiSwitch } from '@vantora/system/flags/vodiSwitch.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/** A switch of the makers' own accounts; for everybody else it is off. */
export const vodiOf = oncePerApp(({ emit, paths }: Pick<Host, 'emit' | 'paths'>) =>
  createVodiSwitch(join(paths.data, 'vodi.json'), (status) => emit('vodi:changed', status)),
);
