import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { normalize, projectNameKey } from '@vantora/system/paths/pathKey.ts';
import { basename, dirname, join } from 'node:path';

/** What each project is held for, as in "moved". */
const held = new Map<string, string>();
const admitted = new Map<string, number>();

export class ProjectHeld extends Refusal {}

function keyOf(path: string): string {
  const normal = normalize(path);
  return join(dirname(normal), projectNameKey(basename(normal)));
}

/** Keeps every other operation that takes whole projects off these. Nobody waits: the second one is refused. */
export async function holdProjects<Result>(
  paths: readonly string[],
  what: string,
  operation: () => Promise<Result>,
): Promise<Result> {
  const keys = [...new Set(paths.map(keyOf))];
  const other = keys.map((key) => held.get(key)).find((reason) => reason !== undefined);
  if (other !== undefined) throw new ProjectHeld(`That project is being ${other}.`);
  for (const key of keys) held.set(key, what);
  try {
    return await operation();
  } finally {
    for (const key of keys) held.delete(key);
  }
}

export function heldAs(path: string): string | undefined {
  return held.get(keyOf(path));
}

function refuseWhileHeld(path: string): void {
  const what = heldAs(path);
  if (what) throw new ProjectHeld(`This project is being ${what}. Try again when that's done.`);
}

/** Runs a call that needs the project to stay where it is. */
export async function admitWhile<Result>(path: string, operation: () => Promise<Result>): Promise<Result> {
  refuseWhileHeld(path);
  const key = keyOf(path);
  admitted.set(key, (admitted.get(key) ?? 0) + 1);
  try {
    return await operation();
  } finally {
    const left = admitted.get(key)! - 1;
    if (left) admitted.set(key, left);
    else admitted.delete(key);
  }
}

export function admittingIn(path: string): boolean {
  return admitted.has(keyOf(path));
}
