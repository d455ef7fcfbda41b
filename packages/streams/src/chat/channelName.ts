/** A channel's name from whatever people type for it: "@Holm", "twitch.tv/holm", the address of a page. */
export function channelName(typed: string): string | undefined {
  const [, name = ''] =
    /^(?:(?:https?:\/\/)?(?:www\.|m\.)?twitch\.tv\/|[@#])?([^/?#]+)\/?(?:[?#].*)?$/i.exec(typed.trim()) ?? [];
  const lower = name.toLowerCase();
  return /^[a-z\d]\w{2,24}$/.test(lower) ? lower : undefined;
}
