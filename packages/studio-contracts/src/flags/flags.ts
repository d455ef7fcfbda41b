import { flagDefaults } from './flagDefaults.data.ts';

export type FlagName = keyof typeof flagDefaults;

/** Text: the arm of an experiment. */
export type FlagValue = boolean | string;

/** What a flag service, a developer or a test says beside the defaults. */
export type FlagValues = Partial<Record<FlagName, FlagValue>>;

export function flagNow(name: FlagName, values: FlagValues = {}): FlagValue {
  return values[name] ?? flagDefaults[name];
}

export function flagOn(name: FlagName, values: FlagValues = {}): boolean {
  return Boolean(flagNow(name, values));
}
