import { createContext, useContext, type ComponentPropsWithRef } from 'react';

export type Chrome = 'paper' | 'night';
const IslandChrome = createContext<Chrome | undefined>(undefined);

interface ChromeIslandProps extends ComponentPropsWithRef<'div'> {
  chrome: Chrome;
}

/** A part of the page in a chrome of its own, as the stage is; popups that open from it are drawn in the same. */
export function ChromeIsland({ chrome, ...rest }: ChromeIslandProps) {
  return (
    <IslandChrome value={chrome}>
      <div {...rest} data-chrome={chrome} />
    </IslandChrome>
  );
}

/** The chrome of the island around, for what is drawn elsewhere in the page. None: the page's own. */
export function useIslandChrome(): Chrome | undefined {
  return useContext(IslandChrome);
}
