import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useSyncExternalStore } from 'react';
import { useAccount } from '../account/accountStore.ts';
import { chatHost, type ChatHost, type ChosenKit, type Subscribe } from '../frame/hosts/hosts.ts';

/** A part of the app that the composer leads to. What is not there is not offered. */
export function neighbour<Name extends keyof ChatHost>(name: Name): ChatHost[Name] | undefined {
  return name in chatHost ? chatHost[name] : undefined;
}

const never: Subscribe = () => () => {};

export function useChosenKit(project: Folder | null): ChosenKit | null {
  // Kits come and go with the account.
  useAccount(({ account }) => account?.state);
  const kits = neighbour('brandKits');
  return useSyncExternalStore(kits?.subscribe ?? never, () => kits?.chosen(project) ?? null);
}

export function useIsToTeam(project: Folder): boolean {
  const team = neighbour('team');
  return useSyncExternalStore(team?.subscribe ?? never, () => team?.isTarget(project) ?? false);
}
