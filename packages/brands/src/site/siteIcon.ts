/*
 * Finds the icon of a site. lookUpSiteIcon loads the home page, iconCandidates collects the icons
 * that its link tags declare, and pickIcon chooses the one to fetch. When the page doesn't load or
 * declares none, /favicon.ico is asked for. Failed requests give undefined within and null at the
 * end, not an exception.
 */
import { scanHtmlTags } from '@vantora/parsers/html/scanTags.ts';
import { type RequestOptions, readBody, request } from '@vantora/system/http/request.ts';
import { siteAddress } from './siteAddress.ts';

const most = { page: 2 * 2 ** 20, icon: 512 * 1024 };
const timeoutMs = 8000;

interface Candidate {
  /**
   * The largest declared width; 0 when none is declared, Infinity for a drawing that fits any
   * size.
   */
  size: number;
  /**
   * 2 for a plain icon, 1 for an apple-touch-icon; the higher one wins between equal sizes.
   */
  kind: 1 | 2;
  url: string;
}

interface SiteIcon {
  bytes: Uint8Array;
  contentType: string;
}

type Ask = (address: string, options: RequestOptions) => ReturnType<typeof request>;
/**
 * publicOnly comes after the spread, so the options passed in can't switch it off.
 */
const askPublic: Ask = (address, options) => request(address, { ...options, publicOnly: true });

/** As much of an answer as may be; undefined for none. */
async function fetchBytes(ask: Ask, address: string, accept: string, largest: number) {
  try {
    const answer = await ask(address, { headers: { accept }, timeoutMs });
    if (answer.ok)
      return {
        bytes: await readBody(answer, largest),
        url: answer.url || address,
        type: (answer.headers.get('content-type') ?? '').split(';')[0]!.trim().toLowerCase(),
      };
    // The body of a refused answer is not read, so it is cancelled to let go of the connection.
    await answer.body?.cancel();
  } catch {
    // A site that is down, or no site at all: nobody waits for its icon.
  }
  return undefined;
}

export function iconCandidates(page: string, base: string): Candidate[] {
  return scanHtmlTags(page)
    .filter(({ name }) => name === 'link')
    .flatMap(({ attributes }): Candidate[] => {
      const valueOf = (wanted: string) =>
        (attributes.find(({ name }) => name === wanted)?.value ?? '').replaceAll('&amp;', '&').trim();
      const rel = valueOf('rel').toLowerCase().split(/\s+/);
      const kind = rel.includes('icon') ? 2 : rel.some((one) => one.startsWith('apple-touch-icon')) ? 1 : 0;
      const href = valueOf('href');
      if (!kind || !href || !URL.canParse(href, base)) return [];
      const url = new URL(href, base);
      // Leaves out icons written into the page as data: addresses, which can't be requested over
      // http.
      if (!/^https?:$/.test(url.protocol)) return [];
      // "16x16 32x32" gives 16 and 32, and so a size of 32.
      const sizes = [...valueOf('sizes').matchAll(/(\d+)x\d+/gi)].map(([, width]) => Number(width));
      const isDrawn = valueOf('type').includes('svg') || valueOf('sizes').toLowerCase() === 'any';
      // The 0 keeps an icon without sizes from getting -Infinity, which Math.max gives for an
      // empty list.
      return [{ kind, url: url.href, size: isDrawn ? Infinity : Math.max(0, ...sizes) }];
    });
}

/** The largest; of two alike the one that is meant for tabs. */
export function pickIcon(candidates: readonly Candidate[]): Candidate | undefined {
  // An apple-touch-icon of 180 beats an icon of 32; at 180 each, the icon wins. An empty list
  // gives undefined.
  return candidates.toSorted((a, b) => (a.size === b.size ? b.kind - a.kind : a.size < b.size ? 1 : -1))[0];
}

/** What browsers show for a site. Null for a site that has none, or cannot be asked. */
export async function lookUpSiteIcon(site: string, ask: Ask = askPublic): Promise<SiteIcon | null> {
  const host = siteAddress(site)?.host;
  if (!host) return null;
  const home = `https://${host}/`;
  const page = await fetchBytes(ask, home, 'text/html', most.page);
  // The address that answered, perhaps after a redirect, is what relative links are resolved
  // against.
  const base = page?.url ?? home;
  const declared = page && pickIcon(iconCandidates(String(page.bytes), base));
  const icon = await fetchBytes(ask, declared?.url ?? new URL('/favicon.ico', base).href, 'image/*', most.icon);
  if (!icon?.bytes.length || !icon.type.startsWith('image/')) return null;
  return { bytes: icon.bytes, contentType: icon.type };
}
