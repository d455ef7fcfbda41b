import { isWithin } from '@vantora/system/files/unreadable.ts';
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { normalize } from '@vantora/system/paths/pathKey.ts';
import { isAbsolute } from 'node:path';

/** Files and folders that the person has picked or dropped since the launch. Nothing else on the disk is a page's to name. */
const handed = new Set<string>();
/** Those that came from a browser tab, or were fetched for one. */
const ofTabs = new Set<string>();

/** Only for what a dialog of the system, a confirmed question or a real drop has given. */
export function handOver(paths: readonly string[], { tabs = false } = {}): void {
  for (const path of paths) handed.add(normalize(path));
  if (tabs) for (const path of paths) ofTabs.add(normalize(path));
}

export function wasHanded(path: string): boolean {
  const wanted = normalize(path);
  return [...handed].some((folder) => isWithin(folder, wanted));
}

/** The paths that a page names, checked; a browser tab can pick none, and names those that it was given. */
export function readHandedPaths(value: unknown, { sender }: Pick<CallEvent, 'sender'>): string[] {
  if (value === undefined || value === null) return [];
  if (!Array.isArray(value) || !value.every((path) => typeof path === 'string' && isAbsolute(path))) {
    throw new Refusal('Choose files on this computer.');
  }
  const paths = value as string[];
  const isGiven =
    sender.kind === 'window' || (!sender.projectPath && paths.every((path) => ofTabs.has(normalize(path))));
  if (paths.length && !isGiven) {
    throw new Refusal('A browser tab cannot hand over files of this computer. Choose them in the app window.');
  }
  const foreign = paths.find((path) => !wasHanded(path));
  if (foreign !== undefined) throw new Refusal(`Choose ${foreign} once more: Vantora only opens what you hand to it.`);
  return paths.map(normalize);
}

/** Tests drive a browser tab, to which no system dialog can give anything. */
const { VANTORA_TEST_HANDED: given } = process.env;
if (given) handOver([given], { tabs: true });
