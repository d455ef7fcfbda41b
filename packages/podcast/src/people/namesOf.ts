import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readCameraRecord } from '../session/cameraRecord.ts';

/** By seat, those whom no camera shows behind the others; empty for who has no name yet. Nothing without a recording. */
export async function namesOf(project: Folder): Promise<string[] | undefined> {
  const cameras = await readCameraRecord(project);
  const { people = [], seats = [], voices } = cameras?.labels ?? {};
  // People off camera were given the seats behind those that were named with them.
  const seen = voices?.offCamera ? people.length : Math.max(people.length, ...seats.map((seat) => seat + 1), 0);
  const named = Array.from({ length: seen }, (_, seat) => people[seat]?.trim() ?? '');
  return cameras && [...named, ...(voices?.offCamera ?? [])];
}
