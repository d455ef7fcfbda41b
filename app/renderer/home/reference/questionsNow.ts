import { costWords } from '@vantora/studio-contracts/account/credits.ts';
import { imagePrice } from '@vantora/studio-contracts/making/prices.ts';
import { defaultImageModel } from '@vantora/studio-contracts/making/prices.data.ts';
import { accountNow } from '../../account/accountStore.ts';
import { useWhoPays, whoPaysNow, type WhoPays } from '../../account/whoPays.ts';
import { typedWords } from '../../composer/references/promptReference.ts';
import { flagOn } from '../../frame/flags.ts';
import { chosenOption, recreateQuestions, type RecreateQuestion } from './recreate.ts';
import { laneOf, needsCamera, type Setup, type SourceFacts } from './setup.ts';
import type { VideoFacts } from './grabFrames.ts';

/** Until the head of the reference is read. */
const usualVideo: VideoFacts = { shape: 'landscape', seconds: 30 };

const creditsOfImage = imagePrice({ model: defaultImageModel })?.amount ?? 0;

type Payer = 'plan' | 'key';
const unitOf = (paying: WhoPays | undefined): Payer => (paying && 'payer' in paying ? paying.payer : 'plan');

/** Whose money prices are told in. */
export const usePriceUnit = (): Payer => unitOf(useWhoPays('omniRef'));
export const priceUnitNow = (): Payer => unitOf(whoPaysNow('omniRef'));

/** What one made picture costs, in a few words. */
export const imageCost = (payer: Payer): string => costWords(creditsOfImage, payer);

/** What this film leaves open, beside who is seen in it. */
export function questionsFor(setup: Setup, facts: SourceFacts, video: VideoFacts | null): RecreateQuestion[] {
  const lane = laneOf(setup, facts);
  const camera = needsCamera(lane, facts) ? (setup.camera ?? 'copy') : null;
  return recreateQuestions(
    {
      camera,
      hasPresenter: setup.presenter !== null || setup.avatarFrom !== 'photo' || flagOn('desktop-orrery-6'),
      isSeries: facts.series !== undefined,
      hasWords: typedWords(setup.idea) !== '',
      hasServices: accountNow() !== null,
      hasOrrery6: flagOn('desktop-orrery-6'),
      voice: setup.voice,
      ...(video ?? usualVideo),
    },
    setup.answers,
  );
}

/** In plan credits: what is made for the film as it is settled now. */
export function costOf(setup: Setup, questions: readonly RecreateQuestion[]): { model: number; images: number } {
  const model = questions.find(({ id }) => id === 'model');
  const made = Object.values(setup.swaps).filter(({ how }) => how === 'generate').length;
  return { model: (model && chosenOption(model, setup.answers).credits) ?? 0, images: made * creditsOfImage };
}
