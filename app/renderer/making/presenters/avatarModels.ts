import { costWords } from '@vantora/studio-contracts/account/credits.ts';
import { avatarEngineIds, avatarEngines, isOrrery6 } from '@vantora/studio-contracts/making/avatarWish.ts';
import { presenterPrice } from '@vantora/studio-contracts/making/prices.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useFlag } from '../../frame/flags.ts';

/** What presenters can be made to speak with, with the price of a video of that length. */
export function useAvatarModels() {
  const hasOrrery6 = useFlag('desktop-orrery-6');
  return avatarEngineIds
    .filter((id) => hasOrrery6 || !isOrrery6(id))
    .map((id) => ({
      ...{ id, name: avatarEngines[id] },
      price: (seconds: Seconds) => costWords(presenterPrice(seconds, id).amount!, 'plan'),
    }));
}
