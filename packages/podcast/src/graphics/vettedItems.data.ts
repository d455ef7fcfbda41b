import type { GraphicKind, GraphicRegister } from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';

interface Vetted {
  kinds: readonly GraphicKind[];
  registers: readonly GraphicRegister[];
}

const everyPace = ['calm', 'steady', 'lively'] as const;

/** Items of the catalogue that look right over or between people who talk. */
export const vettedItems: Readonly<Record<string, Vetted>> = {
  'lower-third': { kinds: ['name'], registers: everyPace },
  'title-card': { kinds: ['chapter', 'title'], registers: ['steady', 'lively'] },
  'big-number': { kinds: ['figure'], registers: ['lively'] },
  'bar-chart': { kinds: ['chart'], registers: ['steady', 'lively'] },
  'quote-card': { kinds: ['quote'], registers: ['calm', 'steady'] },
};
