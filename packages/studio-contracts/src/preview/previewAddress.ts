import type { ProjectPath } from '../units.ts';

export interface PreviewOptions {
  /** A scene's file; the film itself without it. */
  composition?: ProjectPath | undefined;
  /** The edit id of the mount in which that scene is meant; without it the first. */
  mount?: string | undefined;
  /** Values for the film's own variables. */
  variables?: Record<string, unknown>;
}

const escapePath = (path: string) => path.split('/').map(encodeURIComponent).join('/');

/** Below it a sealed frame reaches its own project's files, and nothing else. `token` is what `/frame-token` answers. */
export function previewBase(projectId: string, token: string): string {
  return `/api/projects/${encodeURIComponent(projectId)}/preview/~${token}/`;
}

/** Where a sealed frame loads a film or a scene of it. */
export function previewAddress(
  projectId: string,
  token: string,
  { composition, mount, variables }: PreviewOptions = {},
): string {
  const page = composition === undefined ? '' : `comp/${escapePath(composition)}`;
  const query = Object.entries({ mount, variables: variables && JSON.stringify(variables) })
    .flatMap(([name, value]) => (value ? `${name}=${encodeURIComponent(value)}` : []))
    .join('&');
  return previewBase(projectId, token) + page + (query && `?${query}`);
}
