/*
 * Asks Twitch's Helix API which clips viewers made of a channel within a stretch of time. The
 * channel's login is turned into a broadcaster id first, and clips are then asked for by that id.
 * Both requests go through one function that fetches a token each time and answers null without
 * one or when the request fails, so callers end up with an empty list.
 */
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { request } from '@vantora/system/http/request.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { TwitchSite } from './twitchSite.ts';

/** What viewers have made of a moment. */
export interface ViewerClip {
  createdAt: Epoch;
  views: number;
}

interface HelixParts {
  site: Pick<TwitchSite, 'clientId' | 'helix'>;
  accessToken: () => Promise<string | null>;
}

const minuteMs = 60_000;
const requestMs = 15_000;
/** Viewers are still at it when the stream has ended. */
const afterMs = 5 * minuteMs;

/** What Twitch tells a signed-in account. Nothing that fails here reaches the person: there is only less to go by. */
export function createHelix({ accessToken, site }: HelixParts) {
  // Broadcaster ids by login, kept as long as this object. Only an id that was found is stored, so
  // an unknown login or a failed request is asked about again next time.
  const ids = new Map<string, string>();

  async function ask(path: string, fields: Record<string, string>): Promise<Record<string, unknown>[] | null> {
    const token = await accessToken();
    if (!token) return null;
    try {
      const answer = await request(`${site.helix}/${path}?${new URLSearchParams(fields)}`, {
        headers: { 'Client-Id': site.clientId, Authorization: `Bearer ${token}` },
        timeoutMs: requestMs,
      });
      if (!answer.ok) throw new Error(`Twitch ${path} answered ${answer.status}`);
      const { data } = (await answer.json()) as { data?: unknown };
      return Array.isArray(data) ? (data as Record<string, unknown>[]) : [];
    } catch (failure) {
      noteError(failure, 'twitchHelix');
      return null;
    }
  }

  async function idOf(login: string): Promise<string | null> {
    const known = ids.get(login);
    if (known !== undefined) return known;
    const id = (await ask('users', { login }))?.[0]?.id;
    if (typeof id !== 'string') return null;
    ids.set(login, id);
    return id;
  }

  return {
    /** The clips that viewers made between two times, the oldest first. */
    async clips(channel: string, startedAt: Epoch, stoppedAt: Epoch): Promise<ViewerClip[]> {
      const id = await idOf(channel);
      if (id === null) return [];
      // Both ends are widened to whole minutes: a start at 12:00:30 is asked for as 12:00:00.
      const found = await ask('clips', {
        broadcaster_id: id,
        started_at: new Date(Math.floor(startedAt / minuteMs) * minuteMs).toISOString(),
        ended_at: new Date(Math.ceil((stoppedAt + afterMs) / minuteMs) * minuteMs).toISOString(),
        first: '100',
      });
      // The window asked for is wider than the stretch, so clips outside it are dropped here. A
      // date that cannot be parsed becomes NaN, fails both comparisons and drops out too.
      return (found ?? [])
        .map(({ created_at: at, view_count: views }) => ({
          createdAt: Date.parse(String(at)),
          views: Number.isFinite(Number(views)) ? Math.trunc(Number(views)) : 0,
        }))
        .filter(({ createdAt }) => createdAt >= startedAt && createdAt <= stoppedAt)
        .toSorted((one, other) => one.createdAt - other.createdAt);
    },
  };
}

export type Helix = ReturnType<typeof createHelix>;
