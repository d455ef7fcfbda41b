/** The maker's services, by the word that calls name them with. */
export type HostKey = 'zentrik' | 'zentrikApi' | 'snipfoldApi';

/** Everything that a signed-in call needs. Addresses end without a slash. */
export interface Access extends Record<HostKey, string> {
  token: string;
  /** Who the account belongs to, for what is kept for each account. Null while the service has not said. */
  owner: string | null;
  /** The same by the e-mail address. */
  named: string | null;
}

/** Given the token that was just refused, renews it. Nothing: nobody is signed in. Fails with `AccountUnreachable`. */
export type ReadAccess = (refused?: string) => Promise<Access | undefined>;

/** Somebody is signed in, and the service that would say as whom does not answer. */
export class AccountUnreachable extends Error {
  override name = 'AccountUnreachable';
}
