import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { create } from 'zustand';

interface Stills {
  /** By camera. */
  pictures: Readonly<Record<string, string>>;
  /** Where people sit in the picture of everybody, as shares of it. */
  discs: readonly { seat: Seat; x: number; y?: number }[];
}

const none: Stills = { pictures: {}, discs: [] };

const useAll = create<Record<Folder, Stills | undefined>>(() => ({}));

export const useStills = (project: Folder): Stills => useAll((all) => all[project]) ?? none;

/** Reads a picture of each camera, whenever the recording is another one. Without them everything works as well. */
export function useReadStills(project: Folder, recording: string | undefined): void {
  useEffect(() => {
    if (recording === undefined) return;
    let isGone = false;
    desktop.podcast.stills(project).then(
      (stills) => {
        if (isGone) return;
        const pictures = Object.fromEntries(stills.map(({ camera, still }) => [camera, still]));
        useAll.setState({ [project]: { pictures, discs: stills.find(({ discs }) => discs)?.discs ?? [] } });
      },
      (failure: unknown) => console.warn('[podcast] no pictures of the cameras:', failure),
    );
    return () => {
      isGone = true;
    };
  }, [project, recording]);
}
