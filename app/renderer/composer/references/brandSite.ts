/*
 * Reduces an address to its host, tells whether a text resembles one, and checks the shape of a
 * brand that was read from a pill token.
 */
import type { BrandReference } from '@vantora/studio-contracts/chat/promptReferences.ts';

/** "https://www.holm.example/times" is "holm.example"; what is no address stays as it is. */
export function siteHost(text: string): string {
  // Without a scheme "holm.example/times" would not parse and would come back whole.
  const address = /^https?:\/\//i.test(text) ? text : `https://${text}`;
  return URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, '') : text;
}

export const looksLikeSite = (text: string): boolean => /^(?:https?:\/\/)?[\w-]+(?:\.[\w-]+)+(?:\/\S*)?$/i.test(text);

export function isBrand(value: unknown): value is BrandReference {
  const { accent, fonts, id, key, name, section, site } = (value ?? {}) as Record<string, unknown>;
  if (typeof id !== 'string' || typeof name !== 'string') return false;
  if (![accent, fonts, site, section, key].every((text) => text === undefined || typeof text === 'string'))
    return false;
  // Only the id "custom" asks for more: "#1a2b3c" passes as its accent, "#abc" or empty fonts do
  // not.
  return id !== 'custom' || (name === 'Custom' && /^#[\da-f]{6}$/i.test(String(accent)) && Boolean(fonts));
}
