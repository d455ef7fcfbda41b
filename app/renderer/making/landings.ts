import type { DropPlace } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { type NotStarted, startCreation } from './startCreation.ts';

/** Where in the film a thing will stand that is being asked for just now. */
interface Beginning {
  id: string;
  project: Folder;
  input: CreationRequest;
  place: DropPlace;
}

/** From when it is under way, its row tells its place, also to the next launch. */
export const useBeginnings = create<{ beginnings: readonly Beginning[] }>(() => ({ beginnings: [] }));

/** Has a thing made for a place. Its place is marked at once, and free again when it is not begun. */
export async function makeInSlot(
  project: Folder,
  input: CreationRequest,
  { id, ...place }: DropPlace & { id: string },
): Promise<NotStarted | null> {
  useBeginnings.setState(({ beginnings }) => ({ beginnings: [...beginnings, { id, project, input, place }] }));
  const failure = await startCreation(project, input, id, { place });
  if (failure) await desktop.assetCreation.takePlace(project, id).catch(() => false);
  useBeginnings.setState(({ beginnings }) => ({ beginnings: beginnings.filter((one) => one.id !== id) }));
  return failure;
}
