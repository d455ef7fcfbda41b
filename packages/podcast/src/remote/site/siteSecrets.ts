import type { SecretFile } from '@vantora/account/secrets/secretFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { OAuthClientInformationFull, OAuthTokens } from '@modelcontextprotocol/sdk/shared/auth.js';

interface Kept {
  /** As the site knows this app. */
  clientInformation?: OAuthClientInformationFull | undefined;
  tokens?: OAuthTokens | undefined;
}

/** The sign-in to the site. One that cannot be read counts as none. */
export function createSiteSecrets(file: SecretFile) {
  async function read(): Promise<Kept> {
    try {
      return (JSON.parse((await file.read()) ?? '{}') ?? {}) as Kept;
    } catch {
      return {};
    }
  }
  // What cannot be stored holds until the app ends.
  const write = (text: string | null) =>
    file.write(text).catch((failure: unknown) => noteError(failure, 'siteSecrets'));
  return {
    read,
    change: async (change: Kept): Promise<void> => write(JSON.stringify({ ...(await read()), ...change })),
    clear: (): Promise<void> => write(null),
  };
}

export type SiteSecrets = ReturnType<typeof createSiteSecrets>;
