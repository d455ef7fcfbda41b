import { findSounds } from '@vantora/making/sounds/findSounds.ts';
import { createShutLibraries, openSoundsAddress } from '@vantora/making/sounds/openSounds.ts';
import type { SoundQuery } from '@vantora/making/sounds/searchSounds.ts';
import { soundFolder } from '@vantora/making/sounds/soundCredits.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Host } from '../host.ts';
import { mediaOf } from '../media/mediaService.ts';

/** Sounds of the maker's library and of those that are open to all, for an agent at work. */
export function createSoundSearch(host: Host) {
  // What plays the maker's services plays the open library too.
  const played = host.paths.packaged ? undefined : process.env.VANTORA_SIGNIN_SITE;
  const open = { address: played || openSoundsAddress, shut: createShutLibraries() };
  const account = () => host.joints.ask('account');
  return async (project: Folder, asked: SoundQuery, signal: AbortSignal) =>
    findSounds(
      project,
      asked,
      {
        open,
        access: async (refused) => account()?.readAccess(refused),
        serviceAddress: async () => (await account()?.access())?.address,
        async importSound(file, name) {
          const request = { project, files: [{ file, name }], folder: soundFolder, signal, inTurn: true } as const;
          const { files } = await mediaOf(host).importInto(request);
          return { path: files[0]!.relPath, existing: files[0]!.existing === true };
        },
      },
      signal,
    );
}
