import type { ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';

/** "Length 30 s". */
export const abilityLabel = ({ name, seconds }: ReferenceOf<'ability'>): string =>
  seconds === undefined ? name : `${name} ${seconds} s`;
