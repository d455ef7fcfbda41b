const onSite = /^(?:https?:\/\/)?(?:www\.|m\.)?twitch\.tv\/(?:popout\/|moderator\/)?([^/?#]+)/i;
/** Pages of the site itself. */
const noChannels = new Set(['videos', 'directory', 'settings', 'search', 'activate']);

/** A channel's name from whatever people type for it: "@Holm", "twitch.tv/holm", the address of one of its pages. */
export function channelName(typed: string): string | undefined {
  const [, name = ''] = onSite.exec(typed.trim()) ?? /^[@#]?(\w+)$/.exec(typed.trim()) ?? [];
  const lower = name.toLowerCase();
  return /^[a-z\d]\w{2,24}$/.test(lower) && !noChannels.has(lower) ? lower : undefined;
}
