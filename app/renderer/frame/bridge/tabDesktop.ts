import { listBridgeMethods } from '@vantora/studio-contracts/bridge/desktop.ts';
import { bridgeTable } from '@vantora/studio-contracts/bridge/table.ts';
import { buildSupports } from '@vantora/studio-contracts/flags/buildSupports.ts';
import type { Listen } from './tabEvents.ts';

interface TabParts {
  call: (channel: string, args: unknown[]) => Promise<unknown>;
  listen: Listen;
}

/**
 * The same object as in an app window. Calls that need a window are missing, so that pages can ask for them and hide
 * what they would do; events and messages that only windows know stay silent.
 */
export function buildTabDesktop({ call, listen }: TabParts): object {
  const desktop: Record<string, Record<string, unknown> | boolean> = {};
  for (const { area, name, channel, kind, tab } of listBridgeMethods(bridgeTable)) {
    const methods = (desktop[area] ??= {}) as Record<string, unknown>;
    if (kind === 'event') methods[name] = (listener: (payload: unknown) => void) => listen(channel, listener);
    else if (kind === 'send')
      methods[name] = (...args: unknown[]) => void (tab && call(channel, args).catch(logFailure(channel)));
    else if (tab) methods[name] = (...args: unknown[]) => call(channel, args);
  }
  return {
    ...desktop,
    assets: { ...(desktop.assets as object), pathOf: () => Promise.resolve('') },
    review: { ...(desktop.review as object), asksBeforeRemoving: false },
    omniRefSupported: buildSupports.referenceVideos,
    computerUseSupported: buildSupports.computerUse,
  };
}

function logFailure(channel: string) {
  return (failure: unknown) => console.warn('[tab bridge]', channel, failure);
}
