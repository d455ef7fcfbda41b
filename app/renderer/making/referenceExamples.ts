/*
 * Turns the examples from the flag answer into offers, and brings a chosen one into a project. The
 * values are checked field by field at run time: without a usable address for the reference the
 * whole example is dropped, while other unusable details are left out or replaced by a default.
 * The chat gets a shorter form of the same offers.
 */
import type { ReferenceExample } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import type { ReferenceOffer, ReferenceReading } from '@vantora/studio-contracts/making/references.ts';
import type { ChatHost } from '../frame/hosts/hosts.ts';
import { flagAnswer } from '../frame/flags.ts';

/** Which hosts it may name is the page's own rule. */
const addressOf = (value: unknown) => (typeof value === 'string' && /^https?:/.test(value) ? value : undefined);
/**
 * Zero counts as not given, and so do negative numbers and NaN.
 */
const numberOf = (value: unknown) => (typeof value === 'number' && value > 0 ? value : undefined);

/**
 * Gives a list of one or none, so that `flatMap` drops unusable examples.
 */
function readOffer(example: ReferenceExample): ReferenceOffer[] {
  const { handle, id, kind, name, reading } = example;
  const reference = addressOf(example.reference);
  if (!reference) return [];
  const referencePoster = addressOf(example.referencePoster);
  const [result, resultPoster] = [addressOf(example.result), addressOf(example.resultPoster)];
  const seconds = numberOf(example.seconds);
  // A `from` of 0 becomes undefined here and 0 again in `shows`: 0 and 5 give `{ from: 0, until: 5
  // }`. With neither bound there is no `shows`.
  const from = numberOf(example.from);
  const until = numberOf(example.until);
  // An `inputs` list is what makes it a reading; without one the offer has none.
  const isRead = Array.isArray((reading as Partial<ReferenceReading> | undefined)?.inputs);
  return [
    {
      ...{ id, name, reference, isSeries: kind === 'series', ratio: numberOf(example.ratio) ?? 16 / 9 },
      ...(typeof handle === 'string' && { handle }),
      ...(seconds && { seconds }),
      ...((from ?? until) && { shows: { from: from ?? 0, until } }),
      ...(referencePoster && { referencePoster }),
      ...(result && { result }),
      ...(resultPoster && { resultPoster }),
      ...(isRead && { reading: reading as ReferenceReading }),
    },
  ];
}

/** The videos that the maker offers to follow just now. */
export const referenceOffers = (): ReferenceOffer[] => flagAnswer().referenceExamples.flatMap(readOffer);

/** For prompts: a new film can follow one of them. */
export const referenceExamples: ChatHost['referenceExamples'] = {
  list: () =>
    referenceOffers().map(({ id, name, reference: clip, referencePoster: still }) => ({
      ...{ id, name, clip },
      ...(still && { still }),
    })),
  async bring(project, id) {
    const { name, template } = await desktop.assets.importViralReference(project, id);
    return { video: name, ...(template && { template: `templates/${template}` }) };
  },
};
