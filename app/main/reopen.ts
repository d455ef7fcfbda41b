import { startOutliving } from '@vantora/system/process/startChild.ts';
import { ownAppImage } from '@vantora/updates/linux/ownAppImage.ts';
import { reopenArguments } from './launchArguments.ts';

/**
 * Starts the app once more, without what this launch was asked to open. It waits for one of its data folder that closes.
 * `more`: arguments for that launch alone.
 */
export function reopen(env = process.env, more: readonly string[] = []): Promise<void> {
  const args = [...reopenArguments(process.argv.slice(2)), ...more];
  // What a single-file copy has unpacked goes with it, and the file may be a newer build by now.
  const image = ownAppImage();
  if (image) return startOutliving(image, args, { env });
  return startOutliving(process.execPath, [...process.execArgv, process.argv[1]!, ...args], { env });
}
