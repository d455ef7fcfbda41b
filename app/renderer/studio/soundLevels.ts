/*
 * Gives a component the sound levels of one file, by way of the shared asset hook. Any status but
 * `ready` reads as undefined, a failed load too.
 */
import { type SoundLevels, projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useMemo } from 'react';
import { projectSwitches } from '../frame/project/projectSession.ts';
import type { AssetRequest } from './media/assetLoader.ts';
import { useFileVersion } from './media/fileVersions.ts';
import { useMediaAsset } from './media/mediaAssets.ts';

/** Decoded once by the app; every clip of the same recording draws from the same numbers. None until they are there. */
export function useSoundLevels(projectId: string, path: ProjectPath): SoundLevels | undefined {
  const version = useFileVersion(path);
  // Without the memo, each render would hand over a new request object.
  const snapshot = useMediaAsset(useMemo(() => levelsRequest(projectId, path, version), [projectId, path, version]));
  return snapshot.status === 'ready' ? snapshot.value : undefined;
}

function levelsRequest(projectId: string, path: ProjectPath, version: number): AssetRequest<SoundLevels> {
  const address = projectAddress(projectId, 'peaks', path);
  // The version is part of the key: going from 1 to 2, `a.mp3 1` becomes `a.mp3 2`, another asset.
  return {
    key: `${path} ${version}`,
    projectId,
    sessionEpoch: projectSwitches(),
    kind: 'waveform',
    priority: 'visible',
    async load(signal) {
      const answer = await fetch(address, { signal, priority: 'low' });
      // `fetch` does not reject on an HTTP error.
      if (!answer.ok) throw new Error(`The sound could not be read (${answer.status}).`);
      const value = (await answer.json()) as SoundLevels;
      // 1,000 bins weigh 8,000.
      return { value, weight: value.bins.length * 8 };
    },
  };
}
