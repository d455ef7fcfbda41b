import { useEffect } from 'react';
import { create } from 'zustand';
import { useAccount } from '../../account/accountStore.ts';
import { downloadImageModels, type ImageStatus } from './downloadModels.ts';

const useStatus = create<{ status: ImageStatus | null }>(() => ({ status: null }));

async function readStatus(): Promise<ImageStatus> {
  const status = await desktop.image.status();
  useStatus.setState({ status });
  return status;
}

/** Whether pictures, and things in recordings, can be worked on with this computer; null until that is known. */
export function usePictureTools(): Pick<ImageStatus, 'supported' | 'video'> | null {
  const status = useStatus((state) => state.status);
  useEffect(() => {
    if (!status) readStatus().catch((failure: unknown) => console.warn('[pictures]', failure));
  }, [status]);
  return status;
}

/** A service takes the background off videos, also where this computer cannot. */
export function useCanRemoveBackground(kind: 'image' | 'video' | undefined): boolean {
  const tools = usePictureTools();
  const hasService = useAccount(({ account }) => account !== null);
  return kind !== undefined && (tools?.supported === true || (kind === 'video' && hasService));
}

/** Fetches what is not there yet. It is needed once, and says how it goes (`DownloadLine`). */
export async function readyPictureTools(): Promise<void> {
  const status = await readStatus();
  if (!status.supported) throw new Error('The picture tools are not available for this computer.');
  const missing = Object.keys(status.models).filter((id) => status.models[id]! > 0);
  if (missing.length === 0 && status.runtimeBytes === 0) return;
  if (!(await downloadImageModels(status, missing)))
    throw new Error('The picture tools have to be downloaded first, and that has not ended.');
  void readStatus();
}
