/*
 * Puts the rows of the kit list in order without changing the list it gets. Each group keeps the
 * order it came in.
 */
import type { BrandKit, ListedKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { isOver, kitName } from '../kitRecord.ts';
import type { ScanJob } from '../followScan.ts';

interface Shown {
  list: readonly ListedKit[] | null;
  kit: BrandKit | null;
  job: ScanJob | null;
}

/** What is still being made stands first, and the kit whose site is read now before all. */
export function orderKitRows({ job, kit, list }: Shown): ListedKit[] {
  const rows = list ?? [];
  const isMade = ({ setup_status: status }: ListedKit) => status !== 'in_progress';
  const ordered = [...rows.filter((row) => !isMade(row)), ...rows.filter(isMade)];
  // Without a running scan of an open kit, no row is lifted to the top.
  if (!kit || !job || isOver(job.status)) return ordered;
  const own = rows.find(({ brand_kit_id: id }) => id === kit.brand_kit_id);
  // Built from the open kit, which may not be in the list yet; it then counts as owned. The filter
  // below drops its listed row, so it does not stand twice.
  const first: ListedKit = {
    brand_kit_id: kit.brand_kit_id,
    name: kitName(kit),
    owned: own?.owned ?? true,
    ...(own?.updated_at !== undefined && { updated_at: own.updated_at }),
    ...(kit.setup_status && { setup_status: kit.setup_status }),
  };
  return [first, ...ordered.filter(({ brand_kit_id: id }) => id !== kit.brand_kit_id)];
}
