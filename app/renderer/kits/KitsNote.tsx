import { isOver } from './kitRecord.ts';
import { useKits } from './kitStore.ts';

/** How many kits there are; how far the next one has come, while its site is read. */
export function KitsNote() {
  const job = useKits((kits) => kits.job);
  const count = useKits(({ list }) => list?.length);
  if (job && !isOver(job.status)) return `${Math.round(job.progress)}%`;
  return count || null;
}
