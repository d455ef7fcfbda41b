/*
 * Tells why a kit can't be changed yet, as a reason and the sentence that goes with it, or null
 * when it can.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { isBeingRead, isEmptyKit, siteOf } from '../kitRecord.ts';

export type Blocked = 'scanning' | 'empty' | 'unscanned';

export const blockedWords: Record<Blocked, string> = {
  scanning: 'You can change it once its site has been read.',
  empty: 'Read it once more, or add what belongs to the brand by hand.',
  unscanned: 'Add its website, or add what belongs to the brand by hand.',
};

/** Why there is nothing to put right in a kit yet. */
export function whyBlocked(kit: BrandKit): Blocked | null {
  // Asked before emptiness, as a kit that already holds something is still blocked while its site
  // is read.
  if (isBeingRead(kit)) return 'scanning';
  if (!isEmptyKit(kit)) return null;
  return siteOf(kit) ? 'empty' : 'unscanned';
}
