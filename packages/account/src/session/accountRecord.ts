import type { AccountSpace } from '@vantora/studio-contracts/account/accountState.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';

const text = z.string().optional().catch(undefined);
const number = z.number().optional().catch(undefined);

/** A sign-in as it is stored; what else the token service has sent stays with it. */
export const accountRecord = z.looseObject({
  access_token: z.string().trim().min(1),
  refresh_token: text,
  /** Seconds after `received_at`. */
  expires_in: number,
  received_at: number,
  client_id: text,
  token_url: text,
  email: text,
  name: text,
  username: text,
  principal_sub: text,
  staff: z.boolean().optional().catch(undefined),
  bound_space_id: text,
  bound_space_name: text,
  bound_space_kind: text,
  bound_space_vantora: z.boolean().nullish().catch(undefined),
  bound_space_source: text,
});
export type AccountRecord = z.infer<typeof accountRecord>;

/** 0: nobody has said when. */
export function expiryOf({ expires_in: seconds = 0, received_at: at = 0 }: AccountRecord): Epoch {
  return Number.isFinite(seconds) && Number.isFinite(at) && seconds > 0 && at > 0 ? at + seconds * 1000 : 0;
}

/** The workspace that a sign-in is tied to. `local`: the person chose it here. */
export interface BoundSpace {
  gen: number;
  space: AccountSpace | null;
  local: boolean;
}

type SpaceFields = Pick<
  Partial<AccountRecord>,
  'bound_space_id' | 'bound_space_name' | 'bound_space_kind' | 'bound_space_vantora' | 'bound_space_source'
>;

export function boundOf(record: SpaceFields, gen: number): BoundSpace {
  const { bound_space_id, bound_space_kind: kind, bound_space_name: name = '', bound_space_vantora } = record;
  const id = bound_space_id?.trim();
  const space: AccountSpace | null =
    id && (kind === 'personal' || kind === 'team') ? { space_id: id, name, kind } : null;
  if (space && typeof bound_space_vantora === 'boolean') space.vantora_workspace = bound_space_vantora;
  return { gen, space, local: record.bound_space_source === 'local' };
}

export function boundFields(space: AccountSpace | null, local: boolean): SpaceFields {
  return {
    bound_space_id: space?.space_id ?? '',
    bound_space_name: space?.name ?? '',
    bound_space_kind: space?.kind ?? '',
    bound_space_vantora: space?.vantora_workspace ?? null,
    bound_space_source: local ? 'local' : space ? 'server' : '',
  };
}

/** A service that names none does not take away what the person has chosen. */
export const keepsBinding = (space: AccountSpace | null, record: SpaceFields) =>
  space !== null || record.bound_space_source !== 'local';

/** A new name makes no other workspace. */
export const samePlace = (one: AccountSpace | null, other: AccountSpace | null) =>
  one?.space_id === other?.space_id && one?.kind === other?.kind && one?.vantora_workspace === other?.vantora_workspace;
