/** Without a sign-in whoever knows such an address may read or write: it travels encrypted, or not at all. */
export function isStorageAddress(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { hostname, protocol } = new URL(address);
  return protocol === 'https:' || (protocol === 'http:' && hostname === '127.0.0.1');
}
