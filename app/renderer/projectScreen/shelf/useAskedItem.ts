import { useEffect } from 'react';
import { useShelfSection } from '../../studio/layout/shelfSection.ts';

/** To what another part of the page has led the person here. It stands out until they leave this part of the shelf. */
export function useAskedItem(): string | undefined {
  useEffect(() => () => useShelfSection.setState({ item: undefined }), []);
  return useShelfSection(({ item }) => item);
}

/** For the tile of what was asked for. */
export const inSight = (tile: HTMLElement | null): void => tile?.scrollIntoView({ block: 'nearest' });
