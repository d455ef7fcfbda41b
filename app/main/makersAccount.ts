import type { Host } from './host.ts';
import type { Account } from './joints.ts';

type Served = Pick<Account, 'access' | 'offersCloudExport'>;

/**
 * The account that pays for the maker's services. A copy that runs from its sources can do without a sign-in: it asks the
 * service that its environment names.
 */
export function makersAccount(
  { joints, paths }: Pick<Host, 'joints' | 'paths'>,
  { VANTORA_CLOUD_URL: address, VANTORA_CLOUD_TOKEN: token } = process.env,
): Served | undefined {
  const signedIn = joints.ask('account');
  if (signedIn || paths.packaged || !address) return signedIn;
  return { offersCloudExport: async () => true, access: async () => (token ? { address, token } : undefined) };
}
