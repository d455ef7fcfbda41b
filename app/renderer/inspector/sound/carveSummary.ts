import type { EffectNode } from '@vantora/core/lanes/effectChain.ts';
import type { CarveSettings } from '@vantora/core/sound/carveSettings.ts';

/** In a few words: how a sound makes room. `nodes` are the effects by which it does. */
export function carveSummary(
  nodes: readonly Pick<EffectNode, 'type'>[],
  { enabled, sources }: Pick<CarveSettings, 'enabled' | 'sources'>,
  isAnalysing: boolean,
): string {
  if (!enabled) return 'off';
  if (isAnalysing) return 'analysing…';
  const bands = nodes.filter(({ type }) => type === 'peaking').length;
  if (bands === 0) return sources.length > 0 ? 'no analysis yet' : 'pick a voice';
  return [
    `${bands} ${bands === 1 ? 'band' : 'bands'}`,
    ...(nodes.some(({ type }) => type === 'gain') ? ['level'] : []),
    ...(sources.length > 1 ? [`${sources.length} voices`] : []),
  ].join(' + ');
}
