/*
 * Holds the default limits for a push and finds whether a list of files breaks any. It needs only
 * sizes and the manifest's length, so it can run before any content is read.
 */
import type { OverLimit } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { PushLimits } from '../records.ts';

/** Until a workspace's own are known. */
export const V1_LIMITS: Readonly<PushLimits> = Object.freeze({
  maxFiles: 10_000,
  maxFileBytes: 5 * 2 ** 30,
  maxProjectBytes: 10 * 2 ** 30,
  maxManifestBytes: 8 * 2 ** 20,
});

const mostNamed = 10;

/** The first limit that a project exceeds. */
export function overLimit(
  files: readonly { path: ProjectPath; size: number }[],
  manifestBytes: number,
  limits: Readonly<PushLimits> = V1_LIMITS,
): OverLimit | null {
  // Both stay 0 for an empty list, which exceeds nothing by itself.
  let [largest, total] = [0, 0];
  for (const { size } of files) [largest, total] = [Math.max(largest, size), total + size];
  const measured = [
    { limit: 'file_count', actual: files.length, maximum: limits.maxFiles },
    { limit: 'file_size', actual: largest, maximum: limits.maxFileBytes },
    { limit: 'project_size', actual: total, maximum: limits.maxProjectBytes },
    { limit: 'manifest_size', actual: manifestBytes, maximum: limits.maxManifestBytes },
  ] as const;
  // The order above decides: files of 5 GiB + 1 and 11 GiB break two limits, but "file_size" is
  // reported.
  const over = measured.find(({ actual, maximum }) => actual > maximum);
  if (!over) return null;
  // Equal sizes go by path, so the same files give the same list.
  const biggest = files.toSorted((a, b) => b.size - a.size || (a.path < b.path ? -1 : 1)).slice(0, mostNamed);
  return { ...over, biggest: biggest.map(({ path, size }) => ({ path, size })) };
}
