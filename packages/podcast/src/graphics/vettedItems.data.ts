import type { GraphicKind, GraphicRegister } from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';

interface Vetted {
  kinds: readonly GraphicKind[];
  registers: readonly GraphicRegister[];
  /** Variables that show the graphic's own words, which were checked. */
  shows: Readonly<Record<string, 'text' | 'label'>>;
}

const everyPace = ['calm', 'steady', 'lively'] as const;

/** Items of the catalogue that look right over or between people who talk. */
export const vettedItems: Readonly<Record<string, Vetted>> = {
  'lower-third': { kinds: ['name'], registers: everyPace, shows: { name: 'text', role: 'label' } },
  'title-card': {
    kinds: ['chapter', 'title'],
    registers: ['steady', 'lively'],
    shows: { title: 'text', line: 'label' },
  },
  'big-number': { kinds: ['figure'], registers: ['lively'], shows: { claim: 'label' } },
  'bar-chart': { kinds: ['chart'], registers: ['steady', 'lively'], shows: { title: 'text' } },
  'quote-card': { kinds: ['quote'], registers: ['calm', 'steady'], shows: { quote: 'text', who: 'label' } },
};
