import type { ReferenceOffer } from '@vantora/studio-contracts/making/references.ts';
import { useMemo } from 'react';
import { useFlagAnswer } from '../../frame/flags.ts';
import { referenceOffers } from '../../making/referenceExamples.ts';

/** The maker's videos to follow, as they are offered now. */
export function useExamples(): ReferenceOffer[] {
  const { referenceExamples } = useFlagAnswer();
  // oxlint-disable-next-line react/exhaustive-deps -- they are read from there
  return useMemo(() => referenceOffers(), [referenceExamples]);
}

export const exampleNow = (id: string): ReferenceOffer | undefined => referenceOffers().find((one) => one.id === id);
