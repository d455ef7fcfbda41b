import type { FlagAnswer } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import * as flagRules from '@vantora/studio-contracts/flags/flags.ts';
import type { FlagName } from '@vantora/studio-contracts/flags/flags.ts';
import { create } from 'zustand';
import { noteError } from './reports.ts';

const useFlags = create<FlagAnswer>(() => ({
  flags: {},
  launchBanners: [],
  bannerHosts: [],
  referenceExamples: [],
  experiments: {},
}));

/** Read at the moment of use; components take `useFlag`. */
export function flagOn(name: FlagName): boolean {
  return flagRules.flagOn(name, useFlags.getState().flags);
}

export function useFlag(name: FlagName): boolean {
  return useFlags(({ flags }) => flagRules.flagOn(name, flags));
}

/** Launch banners, reference examples and the arms of experiments come with the flags. */
export function useFlagAnswer(): FlagAnswer {
  return useFlags();
}

/** The same at the moment of use. */
export const flagAnswer = (): FlagAnswer => useFlags.getState();

export function startFlags(): () => void {
  const keep = (answer: FlagAnswer) => useFlags.setState(answer);
  const stop = desktop.flags.onChanged(keep);
  desktop.flags.read().then(keep, (failure: unknown) => noteError(failure, 'flags'));
  return stop;
}
