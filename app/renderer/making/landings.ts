import type { DropPlace } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { type NotStarted, startCreation } from './startCreation.ts';

/** Where in the film a thing will stand that is being made. */
export interface Landing extends DropPlace {
  id: string;
  project: Folder;
  ask: CreationRequest;
  seconds: Seconds;
}

/** They last as long as the page: what comes later is among the project's media. */
export const useLandings = create<{ landings: readonly Landing[] }>(() => ({ landings: [] }));

export const removeLanding = (id: string) =>
  useLandings.setState(({ landings }) => ({ landings: landings.filter((landing) => landing.id !== id) }));

/** Has a thing made for a place. Its place is marked at once, and free again when it is not begun. */
export async function makeInSlot(
  project: Folder,
  ask: CreationRequest,
  place: DropPlace & Pick<Landing, 'id' | 'seconds'>,
): Promise<NotStarted | null> {
  const { id } = place;
  useLandings.setState(({ landings }) => ({ landings: [...landings, { ...place, project, ask }] }));
  const failure = await startCreation(project, ask, id);
  if (failure) removeLanding(id);
  return failure;
}
