import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';

/** As hard to guess as the token, and spelt as host names are. */
export const pageHostOf = (token: string) => createHash('sha256').update(token).digest('hex').slice(0, 40);

/**
 * A sealed frame has no origin and carries no cookie: what it may load stands in its addresses. One token for each
 * project, for as long as the app runs.
 */
export function createFrameTokens() {
  const tokens = new Map<string, string>();
  return {
    tokenOf(projectId: string): string {
      const token = tokens.get(projectId) ?? randomBytes(32).toString('base64url');
      tokens.set(projectId, token);
      return token;
    },
    /** Nothing as long as nobody has asked for one. */
    currentOf: (projectId: string) => tokens.get(projectId),
    all: () => Object.fromEntries(tokens),
    /** The project whose own pages lie on a host. */
    projectOfHost: (host: string) => [...tokens].find(([, token]) => pageHostOf(token) === host)?.[0],
    matches(projectId: string, token: string): boolean {
      const current = tokens.get(projectId);
      return current?.length === token.length && timingSafeEqual(Buffer.from(current), Buffer.from(token));
    },
  };
}

export type FrameTokens = ReturnType<typeof createFrameTokens>;
