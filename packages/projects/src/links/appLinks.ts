/*
 * Sorts the text of a link into one of four outcomes without touching the network or the disk.
 * `readAppLink` looks at scheme and host first, then at the bare shape, and hands the query to the
 * reader for that host. Each reader checks the parameter names before the values, so a refusal
 * carries a one-word reason for the first check that failed.
 */
import { isBareLink } from '@vantora/account/signIn/callbackOutcome.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';

import { folderNameFrom } from '../projectNames.ts';

/** A project's archive, somewhere on the web. */
export interface ProjectLink {
  url: string;
  sha256: string;
  /**
   * From 1 up to `largestArchive`; the download must come to exactly this number.
   */
  bytes: number;
  name: string;
}

/** Somebody's shared project. */
export interface ShareLink {
  token: string;
  versionId: string | null;
  /** The same for all that the web page has handed over with one press. */
  handoffId: string | null;
}

/** `app`: it only asks for the window, or is the account's. A refusal never holds the link: a token may be in it. */
export type AppLink =
  | { kind: 'app' }
  | { kind: 'refused'; reason: string }
  | { kind: 'project'; link: ProjectLink }
  | { kind: 'share'; share: ShareLink };

/** 2 GiB. */
export const largestArchive = 2 ** 31;

const refused = (reason: string): AppLink => ({ kind: 'refused', reason });

/** `archiveSites`: the origins from which projects may come. */
export function readAppLink(text: string, archiveSites: readonly string[] = CHANNEL.archiveSites ?? []): AppLink {
  const url = URL.canParse(text) ? new URL(text) : undefined;
  const isOurs = url && CHANNEL.linkSchemes.includes(url.protocol.slice(0, -1));
  // Text that can't be parsed and foreign schemes end here too, so they are ignored and not
  // refused.
  if (!isOurs || (url.host !== 'open' && url.host !== 'share')) return { kind: 'app' };
  if (!isBareLink(url)) return refused('shape');
  return url.host === 'open' ? readOpenLink(url.searchParams, archiveSites) : readShareLink(url.searchParams);
}

function readOpenLink(query: URLSearchParams, archiveSites: readonly string[]): AppLink {
  // Sorting keeps repeats: a second `name` gives `bytes,name,name,sha256,url` and fails, so
  // `fromEntries` below drops no value.
  if ([...query.keys()].toSorted().join() !== 'bytes,name,sha256,url') return refused('params');
  const { url, sha256, bytes, name } = Object.fromEntries(query) as Record<keyof ProjectLink, string>;
  if (!isArchiveAddress(url, archiveSites)) return refused('host');
  if (!/^[\da-f]{64}$/.test(sha256)) return refused('sha256');
  if (!/^[1-9]\d{0,15}$/.test(bytes)) return refused('bytes');
  if (Number(bytes) > largestArchive) return refused('too-large');
  return { kind: 'project', link: { url, sha256, bytes: Number(bytes), name: folderNameFrom(name) || 'Untitled' } };
}

export function isArchiveAddress(address: string, archiveSites: readonly string[]): boolean {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  // An origin leaves out user and password, so they need their own check; a port belongs to it, so
  // `:8443` is another site.
  return url !== undefined && !url.username && !url.password && !url.hash && archiveSites.includes(url.origin);
}

const shareValues: Record<string, RegExp> = {
  token: /^[\w-]{8,200}$/,
  version: /^[\w-]{1,100}$/,
  handoff: /^[\da-f-]{8,64}$/i,
};

function readShareLink(query: URLSearchParams): AppLink {
  const keys = [...query.keys()];
  // `hasOwn` matters: `constructor` would otherwise be found on the prototype and pass as a known
  // key.
  if (new Set(keys).size < keys.length || keys.some((key) => !Object.hasOwn(shareValues, key)))
    return refused('params');
  const wrong = keys.find((key) => !shareValues[key]!.test(query.get(key)!));
  const token = query.get('token');
  if (wrong || !token) return refused(wrong ?? 'token');
  const [versionId, handoffId] = [query.get('version'), query.get('handoff')?.toLowerCase() ?? null];
  return { kind: 'share', share: { token, versionId, handoffId } };
}
