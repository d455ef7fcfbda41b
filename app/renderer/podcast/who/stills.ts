import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import type { DoneStatus } from '../podcastStore.ts';

interface Stills {
  /** By camera. */
  pictures: Readonly<Record<string, string>>;
  /** Where people sit in the picture of everybody, as shares of it. */
  discs: readonly { seat: Seat; x: number; y?: number }[];
}

const none: Stills = { pictures: {}, discs: [] };

const useAll = create<Record<Folder, Stills | undefined>>(() => ({}));

export const useStills = (project: Folder): Stills => useAll((all) => all[project]) ?? none;

/** Another recording has other pictures, and another wide camera shows the faces elsewhere. */
export const picturesOf = ({ folder, rows }: DoneStatus): string =>
  `${folder}\n${rows.find(({ wide }) => wide)?.camera}`;

/** What was asked for last, by project: several parts of the page want the same pictures. */
const asked = new Map<Folder, string>();

/** Faces are found some seconds after the pictures. Milliseconds. */
const FACES_LATER = [2_000, 4_000, 8_000, 16_000];

/** Reads a picture of each camera, whenever `recording` is another one. Without them everything works as well. */
export function useReadStills(project: Folder, recording: string | undefined): void {
  useEffect(() => {
    if (recording === undefined || asked.get(project) === recording) return;
    asked.set(project, recording);
    void read(project, recording, FACES_LATER);
  }, [project, recording]);
}

async function read(project: Folder, recording: string, [next, ...later]: readonly number[]): Promise<void> {
  const stills = await desktop.podcast.stills(project).catch((failure: unknown) => {
    console.warn('[podcast] no pictures of the cameras:', failure);
    asked.delete(project);
    return [];
  });
  if (asked.get(project) !== recording) return;
  const discs = stills.find((still) => still.discs)?.discs;
  const pictures = Object.fromEntries(stills.map(({ camera, still }) => [camera, still]));
  if (stills.length > 0) useAll.setState({ [project]: { pictures, discs: discs ?? [] } });
  if (stills.length > 1 && !discs && next !== undefined) setTimeout(() => void read(project, recording, later), next);
}
