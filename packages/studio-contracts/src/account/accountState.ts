import type { Epoch } from '../units.ts';

export interface AccountSpace {
  space_id: string;
  name: string;
  kind: 'personal' | 'team';
  vantora_workspace?: boolean;
}

export type AccountState = { dev?: boolean } & (
  | {
      state: 'signed-in';
      /** As others' work in the cloud names its makers. */
      id?: string;
      email: string | null;
      name: string | null;
      ownerName?: string;
      space?: AccountSpace;
      registeredAt?: Epoch;
      /** One of the makers. */
      staff?: true;
      /** Kept for this run alone: it could not be stored. */
      sessionOnly?: boolean;
      /** This desktop has no keyring at all. */
      noKeyring?: boolean;
      /** The service cannot be reached to renew the sign-in, which holds all the same. */
      offline?: boolean;
      /** A sign-in to another workspace waits there; only when no browser could be opened. */
      link?: string;
    }
  /** `link`: only when no browser could be opened. */
  | { state: 'signing-in'; finishing?: boolean; link?: string }
  | { state: 'signed-out' }
  /** A sign-in is stored and cannot be read. */
  | { state: 'unreadable' }
  | { state: 'error'; reason: string; detail?: { code?: string; host?: string } }
);

/** What signing out would end, by its number. */
export interface SignOutStops {
  runs: number;
  exports: number;
  /** The only run, in words that follow "this stops". */
  run?: string;
}

export type WorkspaceSwitch = { to: string; failed?: boolean } | null;

/** What a paid call lacks. */
export type PayNeed = 'key' | 'new_key' | 'credits' | 'vna_usage' | 'vna_plan';
