/** An address that may be opened or read: https, or the service's own origin where that runs on this computer. */
export function isWebPage(address: string, service: string | undefined): boolean {
  if (!URL.canParse(address)) return false;
  const { origin, password, protocol, username } = new URL(address);
  return !username && !password && (protocol === 'https:' || origin === service);
}
