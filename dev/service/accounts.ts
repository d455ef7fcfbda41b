import { randomBytes } from 'node:crypto';

export interface Account {
  id: string;
  email: string;
  name: string;
  username: string;
  /** One of the makers. */
  staff?: true;
  /** The workspace that they are signed in to. */
  space: Space;
  /** All that they belong to. */
  spaces: Space[];
}

interface Space {
  space_id: string;
  name: string;
  kind: 'personal' | 'team';
  vantora_workspace: boolean;
}

const accessSeconds = 3600;

const own: Space = { space_id: 'space-ada', name: 'Ada Holm', kind: 'personal', vantora_workspace: false };
const team: Space = { space_id: 'space-studio', name: 'Studio Holm', kind: 'team', vantora_workspace: true };

const people: Account[] = [
  {
    id: 'ada',
    email: 'ada@example.com',
    name: 'Ada Holm',
    username: 'ada',
    space: own,
    spaces: [own, team],
  },
  {
    id: 'studio',
    email: 'studio@example.com',
    name: 'Studio Holm',
    username: 'studio-holm',
    staff: true,
    space: team,
    spaces: [team],
  },
];

/** Who may sign in, and the tokens that are out. */
export function createAccounts() {
  const access = new Map<string, { account: Account; endsAt: number }>();
  const refresh = new Map<string, { account: Account; accessToken: string }>();

  return {
    people,
    find: (id: string) => people.find((one) => one.id === id),
    grant(account: Account) {
      const tokens = { access_token: secret(), refresh_token: secret(), expires_in: accessSeconds };
      access.set(tokens.access_token, { account, endsAt: Date.now() + accessSeconds * 1000 });
      refresh.set(tokens.refresh_token, { account, accessToken: tokens.access_token });
      return { ...tokens, token_type: 'Bearer' };
    },
    /** A refresh token serves once. */
    spend(token: string): Account | undefined {
      const grant = refresh.get(token);
      refresh.delete(token);
      return grant?.account;
    },
    /** With a refresh token goes the access that it would have renewed. */
    revoke(token: string) {
      access.delete(refresh.get(token)?.accessToken ?? token);
      refresh.delete(token);
    },
    /** How many sign-ins go on. */
    signIns: () => refresh.size,
    /** All access tokens that are out; those that renew them still serve. */
    expire: () => access.clear(),
    /** By the "authorization" header. The token "test" is the first person's: an app can name it instead of signing in. */
    signedIn(header: string | undefined): Account | undefined {
      const token = header?.replace(/^Bearer /i, '') ?? '';
      if (token === 'test') return people[0];
      const grant = access.get(token);
      return grant && grant.endsAt > Date.now() ? grant.account : undefined;
    },
    clear() {
      access.clear();
      refresh.clear();
    },
  };
}

export function secret(): string {
  return randomBytes(24).toString('base64url');
}
