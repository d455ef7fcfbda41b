import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { createHash } from 'node:crypto';

/** A project's name in addresses: the same at every launch, as long as its folder stays where it is. */
export function projectIdOf(folder: string): string {
  return createHash('sha256').update(pathKey(folder)).digest('hex').slice(0, 20);
}
