import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

/** What the id of a file's clip begins from. One that begins with a digit could not be written as a selector. */
export const idOfFile = (path: ProjectPath): string =>
  path
    .replace(/^.*\//, '')
    .replace(/\.[^.]+$/, '')
    .toLowerCase()
    .replaceAll(/[^\p{L}\p{N}]+/gu, '-')
    .replace(/^-|-$/g, '')
    .replace(/^(?=\d)|^$/, 'clip-');
