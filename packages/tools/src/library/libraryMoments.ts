/*
 * Reads the library's rows page by page as the signed-in person, turns the usable ones into
 * `Moment` records and keeps them for one account at a time. The returned function first settles
 * who is asking, then joins the read already kept for that owner or starts `load`. `load` gathers
 * raw rows with `readPages`, converts them one by one with `readMoment` and folds repeated ids
 * together. Fields arrive untyped, so a bad required one drops its row, while a bad optional one
 * is merely left out. The shared state is `kept`, which is cleared after a failure or an empty
 * list.
 */
import type { ReadAccess } from '@vantora/account/access.ts';
import { Offline, signedInRequest, SignedOut } from '@vantora/account/signedInRequest.ts';
import type { Moment, MomentAuthor } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import { momentRoles, type MomentRole } from '@vantora/studio-contracts/moments/momentRoles.data.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { type Fields, fieldsOf, listOf, numberOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { readBody } from '@vantora/system/http/request.ts';
import { momentAsset } from './momentsRoute.ts';

interface MomentSource {
  rows: Fields[];
  /** What the addresses in the rows are relative to. */
  base: string;
}

const pageSize = 500;
/**
 * Bounds the loop in `readPages` even if the service keeps sending tokens: 20 pages asked for at
 * 500 rows each make 10,000 rows.
 */
const mostPages = 20;
const pageMs = 15_000;
const mostPageBytes = 16 * 1024 * 1024;
const authorHosts = new Set(['x.com', 'www.x.com', 'twitter.com', 'www.twitter.com']);

/**
 * Drops `undefined` and empty strings but keeps 0 and false, so a moment with 0 likes still says
 * so.
 */
const given = <Record extends object>(record: Record) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined && value !== '')) as {
    [Key in keyof Record]?: Exclude<Record[Key], undefined>;
  };

/** Only what a page can load: an address of another kind could run something. */
function addressIn(value: unknown, base: string): string | undefined {
  if (!textOf(value) || !URL.canParse(textOf(value), base)) return undefined;
  const { href, protocol } = new URL(textOf(value), base);
  return /^https?:$/.test(protocol) ? href : undefined;
}

function authorOf(row: Fields, base: string): MomentAuthor | undefined {
  // An absolute address ignores this base. A relative one resolves to the host `invalid`, which is
  // not in `authorHosts`, so it is refused below instead of being taken for a profile.
  const address = addressIn(row.x_url ?? row.source_url, 'https://invalid');
  const handle = textOf(row.author_handle);
  if (!address || !handle) return undefined;
  const { hostname, protocol } = new URL(address);
  if (protocol !== 'https:' || !authorHosts.has(hostname)) return undefined;
  const more = given({
    name: (textOf(row.x_author_name) || textOf(row.author_name)).replaceAll(/\s+/g, ' ').trim(),
    avatar: addressIn(row.x_avatar, base),
    followers: numberOf(row.x_followers),
    views: numberOf(row.x_views),
    likes: numberOf(row.x_likes),
  });
  return { url: address, handle, ...more };
}

/** Nothing for a row that lacks what every moment has. */
function readMoment(row: Fields, base: string): Moment | undefined {
  const [id, name, role] = [textOf(row.id), textOf(row.name), textOf(row.role)];
  const [clip, still] = [addressIn(row.clip, base), addressIn(row.still, base)];
  // `Object.hasOwn` keeps inherited names such as `toString` from passing as a role, which the
  // cast below relies on.
  if (!id || !name || !clip || !still || !Object.hasOwn(momentRoles, role)) return undefined;
  const [width, height] = [numberOf(row.width), numberOf(row.height)];
  const added = Date.parse(textOf(row.added));
  // Checked together with the id, because both end up in a download address. If either doesn't fit
  // the schema, the moment stays in the list without a bundle.
  const bundle = momentAsset.safeParse({ id, bundle: row.bundle }).data?.bundle;
  return {
    id,
    name,
    role: role as MomentRole,
    clip,
    still,
    position: textOf(row.position) || 'floating',
    ...given({
      mechanic: textOf(row.mechanic),
      swapSlot: textOf(row.swap_slot),
      tile: addressIn(row.still960, base),
      settled: addressIn(row.settled960, base),
      rank: numberOf(row.rank),
      shown: numberOf(row.shown),
      seen: numberOf(row.seen),
      adds: numberOf(row.adds),
      seconds: numberOf(row.duration_s) || undefined,
      added: Number.isNaN(added) ? undefined : added,
      shape: width && height && width > 0 && height > 0 ? { width, height } : undefined,
      featured: row.featured === true || undefined,
      formatSkill: role === 'a-roll' ? textOf(row.format_skill) : undefined,
      film: textOf(row.film_title),
      why: textOf(row.why),
      x: authorOf(row, base),
      bundle,
    }),
  };
}

async function readPages(ask: ReturnType<typeof signedInRequest>): Promise<MomentSource> {
  const source: MomentSource = { rows: [], base: '' };
  let next = '';
  // The first page has no token yet, hence `page === 0`; after it, an empty `next` ends the loop.
  for (let page = 0; page < mostPages && (page === 0 || next); page++) {
    const query = new URLSearchParams({ limit: String(pageSize), ...(next && { token: next }) });
    const { response } = await ask('GET', `/v1/inspirations/moments?${query}`);
    if (!response.ok) {
      await response.body?.cancel();
      // A service that has no library is none that fails.
      if (response.status === 404) break;
      throw new Error(`Moments: HTTP ${response.status}`);
    }
    const read = fieldsOf(JSON.parse(String(await readBody(response, mostPageBytes))));
    if (!Array.isArray(read?.moments) || typeof read.base !== 'string') throw new Error('Moments: not a list');
    source.base = read.base;
    source.rows.push(...listOf(read.moments));
    next = textOf(read.next_token);
  }
  return source;
}

/** The maker's library of moments, read once for an account. A failure is told, so that it does not pass for "none". */
export function libraryMomentsReader({ access }: { access: ReadAccess }) {
  const headers = { 'cache-control': 'no-store' };
  const ask = signedInRequest({ access, host: 'snipfoldApi', timeoutMs: pageMs, tag: 'moments', headers });
  let kept: { owner: string; read: Promise<Moment[]> } | undefined;

  async function load(): Promise<Moment[]> {
    try {
      const { base, rows } = await readPages(ask);
      const moments = rows.flatMap((row) => readMoment(row, base) ?? []);
      // A `Map` keeps the place of the first entry with an id but the value of the last, so for
      // rows A, B, A the result is the second A, then B.
      return [...new Map(moments.map((moment) => [moment.id, moment])).values()];
    } catch (failure) {
      // Being signed out counts as having no moments. The empty list is not kept by the caller, so
      // the next call asks again.
      if (failure instanceof SignedOut) return [];
      const isUnreachable = failure instanceof Offline;
      throw new Refusal(isUnreachable ? "Can't reach the template library." : "Couldn't load the videos.", {
        cause: failure,
      });
    }
  }

  return async (): Promise<Moment[]> => {
    const account = await access().catch(() => undefined);
    if (!account) return [];
    // Names the service as well as the person, so another account or another server never gets the
    // list kept here. Without an owner the token stands in, and a new token then means a new read.
    const owner = `${account.snipfoldApi} ${account.owner ?? account.token}`;
    // The promise is stored before it settles, so calls that come in meanwhile share one read.
    if (kept?.owner !== owner) kept = { owner, read: load() };
    // `kept` may be replaced by another account's read during the wait. Comparing with `mine` lets
    // a call clear its own entry and no newer one.
    const mine = kept;
    const moments = await mine.read.catch((failure: unknown) => {
      if (kept === mine) kept = undefined;
      throw failure;
    });
    if (moments.length === 0 && kept === mine) kept = undefined;
    return moments;
  };
}
