import { useAccount } from '../../account/accountStore.ts';

/** What a voice of the person's own is called until they say otherwise. */
export function useOwnVoiceName(): string {
  const name = useAccount(({ account }) => (account?.state === 'signed-in' ? account.name : null));
  const first = name?.trim().split(/\s+/)[0];
  return first ? `${first}'s voice` : '';
}
