/** Where people record, far apart from each other. */
export interface RemoteSite {
  /** Its pages lie there, and on hosts below it. */
  host: string;
  /** Tells programs what somebody has recorded, once they have signed in. */
  tools: string;
}

/** `VANTORA_ZOZIRIRUD_TOOLS` names a stand-in for the server of tools; an installed copy takes none. */
export function remoteSite(env: NodeJS.ProcessEnv, packaged = false): RemoteSite {
  const standIn = packaged ? undefined : env.VANTORA_ZOZIRIRUD_TOOLS;
  return { host: 'zozirirud.com', tools: standIn || 'https://mcp.zozirirud.com/mcp' };
}

/** The address of one of the site's pages, from what somebody has pasted; nothing for any other. */
export function pageOfSite({ host }: Pick<RemoteSite, 'host'>, typed: unknown): string | undefined {
  const text = typeof typed === 'string' ? typed.trim() : '';
  const address = /^[a-z][a-z\d+.-]*:/i.test(text) ? text : `https://${text}`;
  if (!URL.canParse(address)) return undefined;
  const { hostname, href, password, port, protocol, username } = new URL(address);
  const isTheirs = hostname === host || hostname.endsWith(`.${host}`);
  return isTheirs && protocol === 'https:' && !port && !username && !password ? href : undefined;
}
