import { randomBytes } from 'node:crypto';

export interface Account {
  id: string;
  email: string;
  name: string;
  username: string;
  space: { space_id: string; name: string; kind: 'personal' | 'team'; vantora_workspace: boolean };
}

const accessSeconds = 3600;

const people: Account[] = [
  {
    id: 'ada',
    email: 'ada@example.com',
    name: 'Ada Holm',
    username: 'ada',
    space: { space_id: 'space-ada', name: 'Ada Holm', kind: 'personal', vantora_workspace: false },
  },
  {
    id: 'studio',
    email: 'studio@example.com',
    name: 'Studio Holm',
    username: 'studio-holm',
    space: { space_id: 'space-studio', name: 'Studio Holm', kind: 'team', vantora_workspace: true },
  },
];

/** Who may sign in, and the tokens that are out. */
export function createAccounts() {
  const access = new Map<string, { account: Account; endsAt: number }>();
  const refresh = new Map<string, Account>();

  return {
    people,
    find: (id: string) => people.find((one) => one.id === id),
    grant(account: Account) {
      const tokens = { access_token: secret(), refresh_token: secret(), expires_in: accessSeconds };
      access.set(tokens.access_token, { account, endsAt: Date.now() + accessSeconds * 1000 });
      refresh.set(tokens.refresh_token, account);
      return { ...tokens, token_type: 'Bearer' };
    },
    /** A refresh token serves once. */
    spend(token: string): Account | undefined {
      const account = refresh.get(token);
      refresh.delete(token);
      return account;
    },
    revoke(token: string) {
      access.delete(token);
      refresh.delete(token);
    },
    /** By the "authorization" header. */
    signedIn(header: string | undefined): Account | undefined {
      const grant = access.get(header?.replace(/^Bearer /i, '') ?? '');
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
