import { useAccount } from '../account/accountStore.ts';
import { useFlag } from '../frame/flags.ts';

/** Without the services for it, nothing of it shows. */
export function useCanPublish(): boolean {
  const hasServices = useAccount(({ account }) => account !== null);
  return useFlag('desktop-youtube-publish') && hasServices;
}
