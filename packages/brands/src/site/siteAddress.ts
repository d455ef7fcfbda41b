import { isPrivateHost } from '@vantora/system/http/privateAddress.ts';

/** "holm.example/times" as an address; undefined for what cannot be a site that others can open. */
export function siteAddress(typed: string): URL | undefined {
  const text = typed.trim();
  const address = /^https?:\/\//i.test(text) ? text : `https://${text}`;
  if (!text || /\s/.test(text) || !URL.canParse(address)) return undefined;
  const url = new URL(address);
  return isPrivateHost(url.hostname) || url.username ? undefined : url;
}

/** "www.holm-ferries.example" gives "Holm ferries". */
export function brandNameOf({ hostname }: URL): string {
  const [label = hostname] = hostname.replace(/^www\./, '').split('.');
  const words = label.replaceAll('-', ' ').trim() || hostname;
  return words.charAt(0).toUpperCase() + words.slice(1);
}
