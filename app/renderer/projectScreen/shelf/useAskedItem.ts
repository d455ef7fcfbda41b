import { useEffect } from 'react';
import { useShelfSection } from '../../studio/layout/shelfSection.ts';

/** To what another part of the page has led the person here. It stands out until they leave this part of the shelf. */
export function useAskedItem(): string | undefined {
  const asked = useShelfSection(({ item }) => item);
  useEffect(
    () => () => {
      // Who leaves for a thing of another part is led to that one.
      if (useShelfSection.getState().item === asked) useShelfSection.setState({ item: undefined });
    },
    [asked],
  );
  return asked;
}

/** For the tile of what was asked for. */
export const inSight = (tile: HTMLElement | null): void => tile?.scrollIntoView({ block: 'nearest' });
