import type { ReadyExport } from '@vantora/sharing/versions/exportSource.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';

/** The person's yes to some posts that they are not asked about one by one. The record itself is the key: a copy grants nothing. */
export interface PostGrant {
  readonly channelTitle: string;
  readonly cap: number;
  readonly expiresAt: Epoch;
}

/** A project's newest export. `key`: another text for another one. */
interface GrantedFilm {
  film: ReadyExport;
  key: string;
}

type GrantRefusal = 'auto_publish_not_granted' | 'auto_publish_cap_reached' | 'auto_publish_not_allowed';

interface GrantState {
  used: number;
  allowed: Map<string, GrantedFilm>;
  /** Each film goes out once, whatever becomes of it. */
  posted: Set<string>;
  posting: Set<string>;
}

interface GrantParts {
  exportOf: (project: Folder) => Promise<GrantedFilm | undefined>;
  now?: () => Epoch;
}

const mostPosts = 20;

export function createGrants({ exportOf, now = Date.now }: GrantParts) {
  const states = new WeakMap<PostGrant, GrantState>();
  const filmKey = (project: Folder, key: string) => `${pathKey(project)}\n${key}`;

  return {
    mint({ cap, channelTitle, expiresAt }: PostGrant): PostGrant {
      if (typeof channelTitle !== 'string' || !channelTitle.trim()) throw new TypeError('channelTitle');
      if (!Number.isInteger(cap) || cap < 1 || cap > mostPosts) throw new TypeError('cap');
      if (!Number.isFinite(expiresAt) || expiresAt <= now()) throw new TypeError('expiresAt');
      const grant = Object.freeze({ channelTitle, cap, expiresAt });
      states.set(grant, { used: 0, allowed: new Map(), posted: new Set(), posting: new Set() });
      return grant;
    },

    /** Binds the film that was looked at: no other one goes out for this project. `key`: what it had when that began. */
    async allow(grant: PostGrant, project: Folder, file: string, key?: string): Promise<boolean> {
      const state = states.get(grant);
      const id = pathKey(project);
      if (!state || state.posting.has(id)) return false;
      const found = await exportOf(project);
      if (!found || pathKey(found.film.file) !== pathKey(file) || !states.has(grant)) return false;
      if (key !== undefined && key !== found.key) return false;
      if (state.posted.has(filmKey(project, found.key)) || state.posting.has(id)) return false;
      state.allowed.set(id, found);
      return true;
    },

    /** One post of the grant. Call `over` when it has ended. */
    async take(
      grant: PostGrant,
      project: Folder,
    ): Promise<{ film: ReadyExport; over: () => void } | { refusal: GrantRefusal }> {
      const id = pathKey(project);
      const latest = await exportOf(project);
      const state = states.get(grant);
      if (!state || grant.expiresAt <= now()) return { refusal: 'auto_publish_not_granted' };
      if (state.used >= grant.cap) return { refusal: 'auto_publish_cap_reached' };
      const bound = state.allowed.get(id);
      const isSame = bound !== undefined && bound.key === latest?.key && !state.posted.has(filmKey(project, bound.key));
      if (!isSame || state.posting.has(id)) return { refusal: 'auto_publish_not_allowed' };
      state.used += 1;
      state.allowed.delete(id);
      state.posting.add(id);
      state.posted.add(filmKey(project, bound.key));
      return { film: bound.film, over: () => void state.posting.delete(id) };
    },

    revoke: (grant: PostGrant): void => void states.delete(grant),
  };
}
