import { create } from 'zustand';
import { track } from '../../frame/reports.ts';
import { useLibrary } from '../feed/momentsStore.ts';
import { startBarActions } from '../start/startBarActions.ts';
import { useStart } from '../start/startStore.ts';
import { takeBackLaunch } from './launchWith.ts';
import { products, type Product } from './products.data.ts';

/** The list of what a launch video can move like is open. */
export const useLaunchList = create(() => ({ isOpen: false }));

/** Without the maker's library there is nothing that a launch could move like. */
export function useProducts(): readonly Product[] {
  const hasMotions = useLibrary(({ moments, templates }) => moments.length + templates.length > 0);
  return hasMotions ? products : products.filter(({ begins }) => !('list' in begins) || begins.list !== 'motions');
}

export function openProduct({ begins, id }: Product, from: 'tab' | 'card'): void {
  track(`new_home_opened:${id}:${from}`);
  if ('request' in begins) {
    takeBackLaunch();
    startBarActions.prefillBanner(begins.request);
  } else if ('way' in begins) useStart.setState({ way: begins.way });
  else if (begins.list === 'skills') startBarActions.showSkills();
  else useLaunchList.setState({ isOpen: true });
}
