/*
 * Sends one usage record for an effect chain, with counts but no names or settings.
 */
import { readChain } from '@vantora/core/lanes/effectChain.ts';
import { track } from '../../frame/reports.ts';

/** Counts what sounds pass through, and who put it there. */
export function reportEffects(chain: string | null): void {
  const { nodes } = readChain(chain);
  // The record has no field names, so the order of these keys is the order of its figures.
  const made = { preset: 0, carve: 0, eq: 0, leveller: 0, hand: 0 };
  // A node with several marks counts once, under the first that fits.
  for (const { fromPreset, fromCarve, fromEq, fromLeveller } of nodes)
    made[fromPreset ? 'preset' : fromCarve ? 'carve' : fromEq ? 'eq' : fromLeveller ? 'leveller' : 'hand'] += 1;
  const presets = new Set(nodes.flatMap(({ fromPreset }) => fromPreset ?? [])).size;
  const bypassed = nodes.filter(({ enabled }) => !enabled).length;
  track(['effect_chain_saved', nodes.length, ...Object.values(made), presets, bypassed].join(':'));
}
