import type { ReferenceOffer } from '@vantora/studio-contracts/making/references.ts';
import { useEffect } from 'react';
import { useStart } from '../start/startStore.ts';
import { useFileAddress } from './draftFiles.ts';
import { useExamples } from './examples.ts';
import { nameOfFile } from './setup.ts';
import { useSetup } from './setupStore.ts';

export interface ShownSource {
  name: string;
  example: ReferenceOffer | undefined;
  /** For a video element. Null: it cannot be shown; undefined: not yet. */
  address: string | null | undefined;
  still: string | undefined;
}

/** What the film follows, as it can be shown. */
export function useSource(): ShownSource | null {
  const source = useSetup((setup) => setup.source);
  const examples = useExamples();
  const file = useFileAddress(source && source.kind !== 'example' ? source.path : undefined);
  if (!source) return null;
  if (source.kind !== 'example')
    return { name: nameOfFile(source.path), example: undefined, address: file, still: undefined };
  const example = examples.find(({ id }) => id === source.id);
  return {
    name: example?.name ?? source.id,
    example,
    address: example?.reference ?? null,
    still: example?.referencePoster,
  };
}

/** The column beside the sheet has something of this way to show; else the person's films stand there. */
export function useOwnSide(): void {
  const hasSource = useSetup((setup) => setup.source !== null);
  const hasExamples = useExamples().length > 0;
  const hasSide = hasSource || hasExamples;
  useEffect(() => useStart.setState({ hasReferenceSide: hasSide }), [hasSide]);
}
