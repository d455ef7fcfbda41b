import { previewAddress, previewBase } from '@vantora/studio-contracts/preview/previewAddress.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useCallback, useLayoutEffect, useState } from 'react';
import { arrivedFrameToken, frameToken } from '../frame/project/frameTokens.ts';
import type { EnteredScene } from './filmState.ts';

type TokenState = { token?: string; failed?: true };

/** Another `attempt` asks again for one that did not come. */
function useFrameToken(projectId: string, attempt = 0): TokenState {
  const [state, setState] = useState<TokenState>({});
  const token = arrivedFrameToken(projectId)?.token;
  useLayoutEffect(() => {
    if (token) return;
    let late = false;
    const settle = (next: TokenState) => !late && setState(next);
    frameToken(projectId).then(
      ({ token }) => settle({ token }),
      (failure: unknown) => {
        console.error('[film]', failure);
        settle({ failed: true });
      },
    );
    return () => {
      late = true;
    };
  }, [projectId, token, attempt]);
  return token ? { token } : state;
}

/** Where the sealed frame loads the film, or one scene of it. */
export function useFilmAddress(
  projectId: string,
  scene?: Pick<EnteredScene, 'path' | 'mount'> | null,
  attempt?: number,
  variables?: Readonly<Record<string, unknown>>,
): { src?: string; failed?: true } {
  const { token, failed } = useFrameToken(projectId, attempt);
  const src =
    token &&
    previewAddress(projectId, token, {
      composition: scene?.path,
      mount: scene?.mount,
      ...(variables && Object.keys(variables).length > 0 && { variables }),
    });
  return { ...(src && { src }), ...(failed && { failed }) };
}

/** Addresses of the project's files for pictures, sounds and videos; none until the token is there. */
export function useFileAddress(projectId: string): (path: ProjectPath) => string | undefined {
  const { token } = useFrameToken(projectId);
  return useCallback(
    (path) => token && previewBase(projectId, token) + path.split('/').map(encodeURIComponent).join('/'),
    [projectId, token],
  );
}

/** Where a page of the project is shown as it is, on an origin that holds nothing else. */
export function usePageAddress(projectId: string, path: ProjectPath): string | undefined {
  const origin = useFrameToken(projectId).token && arrivedFrameToken(projectId)?.pageOrigin;
  return origin && `${origin}/${path.split('/').map(encodeURIComponent).join('/')}`;
}

/** The project file behind an address below a preview, or a relative one; undefined for one from elsewhere. */
export function pathOfFile(address: string): ProjectPath | undefined {
  const below = /^(?!blob:|data:).*?\/preview\/(?:~[\w-]+\/)?(?:comp\/)?([^?#]+)/i.exec(address)?.[1];
  const path = below ?? (/^(?:[a-z][\w+.-]*:|\/\/)/i.test(address) ? '' : address.replace(/^\.?\/+|[?#].*$/g, ''));
  try {
    return decodeURIComponent(path) || undefined;
  } catch {
    return path;
  }
}
