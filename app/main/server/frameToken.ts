import { sameSecret } from './readKey.ts';

const framePath = /^\/api\/projects\/([^/]+)\/preview\/~([A-Za-z0-9_-]{43})(?:\/|$)/;

/**
 * Sealed frames and hidden capture pages carry no cookie; the project's current token stands in their path instead.
 * `expected` answers nothing for an unknown project.
 */
export async function frameTokenAdmits(
  request: Request,
  expected: (projectId: string) => Promise<string | undefined>,
): Promise<boolean> {
  const [, id, token] = framePath.exec(new URL(request.url).pathname) ?? [];
  if (id === undefined || !['GET', 'HEAD', 'OPTIONS'].includes(request.method)) return false;
  try {
    const current = await expected(decodeURIComponent(id));
    return current !== undefined && sameSecret(token, current);
  } catch {
    return false;
  }
}
