/** Exact https origins, separated by commas. */
function configuredOrigins(text: string): string[] {
  const entries = text
    .split(',')
    .map((entry) => entry.trim())
    .filter(Boolean);
  for (const entry of entries) {
    const url = URL.canParse(entry) ? new URL(entry) : undefined;
    if (url?.protocol !== 'https:' || url.origin !== entry || url.hostname.includes('*'))
      throw new Error('Review storage must be configured as an exact HTTPS origin.');
  }
  return entries;
}

/** Where films may be put. `local`: also on this computer, for a copy that runs from its sources. */
export function createOriginCheck(configured: string, { local }: { local: boolean }): (address: string) => boolean {
  const allowed = new Set(configuredOrigins(configured));
  return (address) => {
    if (!URL.canParse(address)) return false;
    const { hostname, origin, password, protocol, username } = new URL(address);
    if (username || password) return false;
    return allowed.has(origin) || (local && protocol === 'http:' && hostname === '127.0.0.1');
  };
}
