import { PREVIEW_PROXY_PARAM } from '@vantora/core/marks.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { useFileAddress } from '../../studio/frameToken.ts';

/** For a video element: the file itself, and where this browser cannot play that, the copy that the app makes of it. */
export function usePlayableAddress(path: ProjectPath) {
  const address = useFileAddress(useFilm().id)(path);
  const [failed, setFailed] = useState<string[]>([]);
  const src = address && [address, `${address}?${PREVIEW_PROXY_PARAM}=auto`].find((one) => !failed.includes(one));
  return { src, hasFailed: address !== undefined && !src, onError: () => src && setFailed([...failed, src]) };
}
