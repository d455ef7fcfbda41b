import type { HistoryRow } from './historyStep.ts';

/** The person's own edits are known by what they were made to. */
export const stepName = ({ label, layer }: Pick<HistoryRow, 'label' | 'layer'>): string =>
  layer?.name && !label.includes(layer.name) ? `${label} ${layer.name}` : label;
