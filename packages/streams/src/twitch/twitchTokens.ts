/*
 * Turns Twitch's token answer into the record that is kept, and reads that record back from the
 * secret file. Each way is checked by a schema.
 */
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';
import type { SecretFile } from '@vantora/account/secrets/secretFile.ts';

const tokens = z.object({
  accessToken: z.string().min(1),
  refreshToken: z.string().min(1),
  login: z.string().min(1),
  expiresAt: z.number(),
  refreshedAt: z.number(),
});
export type TwitchTokens = z.infer<typeof tokens>;

const granted = z.object({
  access_token: z.string().min(1),
  refresh_token: z.string().min(1),
  expires_in: z.number().positive(),
});

/**
 * Twitch gives a lifetime in seconds, the record an end in milliseconds: 14,400 seconds become now
 * + 14,400,000. A missing or empty token gives undefined.
 */
export const tokensFrom = (body: unknown, login: string, now: Epoch): TwitchTokens | undefined => {
  const { data } = granted.safeParse(body);
  return (
    data && {
      accessToken: data.access_token,
      refreshToken: data.refresh_token,
      login,
      expiresAt: now + data.expires_in * 1000,
      refreshedAt: now,
    }
  );
};

export async function readTokens(secrets: SecretFile): Promise<TwitchTokens | null> {
  const text = await secrets.read();
  // Nothing stored is quietly null; text that does not parse or fit is noted first.
  try {
    return text === null ? null : tokens.parse(JSON.parse(text));
  } catch (failure) {
    noteError(failure, 'twitchAuth');
    return null;
  }
}
