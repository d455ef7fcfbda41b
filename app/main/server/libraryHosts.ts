import { accountHosts } from '@vantora/account/wire/accountHosts.ts';

/** Where the pictures and clips of the maker's library lie: the app's pages and its banners show what comes from there. */
export function libraryHosts(packaged: boolean | undefined, env = process.env): string[] {
  const hosts = accountHosts(packaged ? {} : env);
  return hosts ? [new URL(hosts.snipfoldApi).origin] : [];
}
