import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';

export interface SoundLevels {
  binSeconds: Seconds;
  /** The loudest sample of each bin, 0 to 1. */
  bins: number[];
}

const known = new Map<string, Promise<SoundLevels>>();

/** Decoded once by the app; every clip of the same recording draws from the same numbers. */
export function readSoundLevels(projectId: string, path: ProjectPath): Promise<SoundLevels> {
  const address = `/api/projects/${encodeURIComponent(projectId)}/peaks/${path.split('/').map(encodeURIComponent).join('/')}`;
  const reading = known.get(address) ?? read(address);
  known.set(address, reading);
  reading.catch(() => known.delete(address));
  return reading;
}

async function read(address: string): Promise<SoundLevels> {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`The sound could not be read (${answer.status}).`);
  return (await answer.json()) as SoundLevels;
}
