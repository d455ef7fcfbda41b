/*
 * Turns a request into a visitor with an id, a name and a role, or throws the refusal that the
 * page shows. signedIn finds the account, and admit then checks the project in a fixed order:
 * state of the link first, then ownership, then access mode and grants. People without an account
 * are told apart by a cookie with a random id.
 */
import { randomUUID } from 'node:crypto';
import type { Context } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import type { Account } from '../accounts.ts';
import type { House } from '../house.ts';
import type { ReviewProject, Role } from './reviewRecords.ts';
import { refuse } from './reviewStore.ts';

export interface Visitor {
  id: string;
  name: string | null;
  role: 'owner' | Role;
  account: Account | undefined;
}

const yearSeconds = 365 * 24 * 3600;

/** Who opens a review page, and what the link lets them do. An app shows its token, a browser its cookie. */
export function createVisitors({ accounts }: Pick<House, 'accounts'>) {
  const signedIn = (context: Context) => {
    // The header wins over the cookie. The cookie is put in the same Bearer form, so that one
    // check serves both.
    const proof = context.req.header('authorization') ?? `Bearer ${getCookie(context, 'vantora_account')}`;
    return accounts.signedIn(proof);
  };

  function guestId(context: Context): string {
    const known = getCookie(context, 'vantora_guest');
    const id = known ?? randomUUID();
    // Set only once: a returning guest keeps the id, and with it stays the author of their earlier
    // notes.
    if (!known)
      setCookie(context, 'vantora_guest', id, { httpOnly: true, maxAge: yearSeconds, sameSite: 'Lax', path: '/' });
    return id;
  }

  return {
    signIn(context: Context, account: Account) {
      const { access_token } = accounts.grant(account);
      setCookie(context, 'vantora_account', access_token, { httpOnly: true, sameSite: 'Lax', path: '/' });
    },
    signedIn,
    /** Fails when the link is not for them. */
    admit(context: Context, project: ReviewProject | undefined): Visitor {
      const account = signedIn(context);
      const owner = project?.owner.name;
      if (!project) throw refuse(404, 'link_off');
      const isOwner = account?.id === project.owner.id;
      // Comes before the owner is let in, so a page that was taken down is closed to them too. A
      // held one stays open to its owner.
      if (project.takenDown) throw refuse(410, 'taken_down', { owner });
      if (project.held && !isOwner) throw refuse(410, 'paused', { owner });
      // guestId runs only without an account, so people who are signed in get no guest cookie.
      const visitor = { id: account?.id ?? guestId(context), name: account?.name ?? null, account };
      if (isOwner) return { ...visitor, role: 'owner' };
      const { access_mode, default_role } = project.settings;
      if (access_mode === 'private') throw refuse(404, 'link_off', { owner });
      // A guest has no email to match and so finds no grant. A revoked grant counts as none.
      const grant = project.grants.find(({ email, revoked_at }) => email === account?.email && !revoked_at);
      // Whoever was invited keeps what they may do, also where the link is open to others.
      if (access_mode === 'public') return { ...visitor, role: grant?.role ?? default_role };
      if (!account) throw refuse(401, access_mode === 'team' ? 'members_only' : 'invited_only', { owner });
      if (access_mode === 'team') {
        if (account.spaces.some(({ space_id }) => space_id === project.spaceId))
          return { ...visitor, role: grant?.role ?? default_role };
        throw refuse(403, 'members_only', { owner });
      }
      // Being signed in is not enough in this mode, and default_role is not used: the role comes
      // from the grant alone.
      if (!grant) throw refuse(403, 'invited_only', { owner });
      return { ...visitor, role: grant.role };
    },
  };
}
