import { startOutliving } from '@vantora/system/process/startChild.ts';
import { reopenArguments } from './launchArguments.ts';

/** Starts the app once more, without what this launch was asked to open. It waits for one of its data folder that closes. */
export const reopen = (env = process.env): Promise<void> =>
  startOutliving(process.execPath, [...process.execArgv, process.argv[1]!, ...reopenArguments(process.argv.slice(2))], {
    env,
  });
