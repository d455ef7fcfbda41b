/*
 * Turns a balance of plan credits into one English sentence, with seconds of video reckoned from
 * the rates of pricePerSecond.
 */
import { creditNumber, creditsFor, planAmount } from '../account/credits.ts';
import { tesselPrices } from './prices.data.ts';
import { pricePerSecond } from './prices.ts';
import { type VideoModelId, videoModels } from './videoModels.data.ts';

const usual = (model: VideoModelId, references?: string[]) =>
  pricePerSecond(model, videoModels[model].defaultResolution, references && { references });

/** What the person's plan has left, and roughly what it buys. It stands in texts for agents, so it speaks of the person. */
export function creditsLeftWords(
  left: number,
  prices = {
    tessel: usual('zentrik-tessel-1'),
    withReferences: usual('zentrik-tessel-1', ['a']),
    seedance: usual('seedance-2.5'),
  },
): string {
  const { seedance, tessel, withReferences } = prices;
  // Rounded down, so that it promises no second the balance cannot pay: 5,000 at 80 a second is
  // 62.5, told as 62.
  const seconds = (price: number) => creditNumber(Math.floor(left / price));
  const picture = planAmount(creditsFor(tesselPrices.moreReferences).amount);
  // Without both Tessel rates the whole clause goes, Seedance's part too; a null Seedance rate
  // drops just its own part.
  const clips =
    tessel && withReferences
      ? `, about ${seconds(tessel)} seconds of Tessel 1 (${seconds(withReferences)} with references, and ${picture} a picture past 2)${
          seedance ? ` or ${seconds(seedance)} of Seedance 2.5 and nothing else` : ''
        }`
      : '';
  return `The person’s plan has ${creditNumber(left)} credits left${clips}.`;
}
