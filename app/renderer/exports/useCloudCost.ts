import { useWhoPays } from '../account/whoPays.ts';

/** Who pays for a render in the cloud, as a sentence. */
export function useCloudCost(): string {
  const paying = useWhoPays('cloudRender');
  if (paying === undefined) return 'Included in your plan.';
  if (!('payer' in paying)) return '';
  return paying.payer === 'key' ? 'Paid with your Zentrik API key.' : 'Included in your plan.';
}
