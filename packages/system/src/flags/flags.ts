import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import * as rules from '@vantora/studio-contracts/flags/flags.ts';

import { codeOf } from '../files/retryWhileBusy.ts';
import { dataFolder } from '../paths/appFolders.ts';
import { noteError } from '../reports/noteError.ts';

let fromService: rules.FlagValues = {};
let firstAnswer = async () => {};
let file: { path: string; values: rules.FlagValues } | undefined;

/** The flag as it stands now. */
export function flagNow(name: rules.FlagName): rules.FlagValue {
  return rules.flagNow(name, flagValues());
}

/** The flag once a service that was just asked has answered. */
export async function flagOn(name: rules.FlagName): Promise<boolean> {
  await firstAnswer();
  return rules.flagOn(name, flagValues());
}

/** All that differs from the defaults. `flags.json` in the data folder wins: it is there to try things out. */
export function flagValues(): rules.FlagValues {
  const path = join(dataFolder(), 'flags.json');
  if (file?.path !== path) file = { path, values: readValues(path) };
  return { ...fromService, ...file.values };
}

/** For whoever asks a flag service. */
export function takeFlagValues(values: rules.FlagValues): void {
  fromService = values;
}

/** Settles when the service has answered for the first time, or has taken too long. */
export function waitForFlags(wait: () => Promise<void>): void {
  firstAnswer = wait;
}

function readValues(path: string): rules.FlagValues {
  try {
    const read: unknown = JSON.parse(readFileSync(path, 'utf8'));
    const entries = Object.entries(read ?? {}).filter(
      ([, value]) => typeof value === 'boolean' || typeof value === 'string',
    );
    return Object.fromEntries(entries);
  } catch (failure) {
    if (codeOf(failure) !== 'ENOENT') noteError(failure, 'flagsFile');
    return {};
  }
}
