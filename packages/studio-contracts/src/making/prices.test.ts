/*
 * Checks the price lines of pictures, clips and voices, and the sentence about the credits left,
 * against the real price tables. A changed rate in the tables therefore changes the numbers
 * expected here.
 */
import { expect, test } from 'vitest';
import { creditsLeftWords } from './creditsLeftWords.ts';
import { imagePrice, pricePerSecond, type PriceLine, videoPrice, voicePrice, wishPrice } from './prices.ts';

// The Seedance rows, traced: 5 s are 121 frames of 900 tokens, 108,900 tokens at 10.7 a million,
// so 1,165 credits. With a reference video, 10/3 s round up to 4 more, and 217 frames at 6.4 a
// million give 1,250.
test.each<{ why: string; price: PriceLine | null; label?: string; detail?: string }>([
  {
    why: 'a picture',
    price: imagePrice({ model: 'zentrik-image-1' }),
    label: 'Estimated 30 credits / image',
    detail: '30 credits / image. Final',
  },
  {
    why: 'pictures that follow others, at a vendor’s price',
    price: imagePrice({ model: 'gpt-image-2', num_images: 3, references: ['a', 'b'] }),
    label: 'Estimated 188 credits / 3 images',
    detail: '60 credits / image + 8 credits reference estimate. Charged from the vendor’s reported cost',
  },
  { why: 'a model without a price', price: imagePrice({ model: 'toString' }) },
  {
    why: 'a clip',
    price: videoPrice({}),
    label: 'Estimated 400 credits / video',
    detail: '80 credits / output second · current',
  },
  {
    why: 'a long take costs more on all its seconds',
    price: videoPrice({ duration: 20 }),
    label: 'Estimated 1,800 credits / video',
    detail: 'the rate of a take over 15 s',
  },
  {
    why: 'a long one is its pieces, of which only the first follows pictures',
    price: wishPrice({
      ...{ kind: 'video', prompt: 'A boat', references: ['a'] },
      segments: [5, 5].map((duration) => ({ prompt: 'On', duration })),
    }),
    label: 'Estimated 1,100 credits / video',
    detail: '2 pieces',
  },
  {
    why: 'a clip that follows pictures and a video',
    price: videoPrice({ references: ['a', 'b', 'c'], reference_videos: ['d'] }),
    label: 'Estimated 1,020 credits / video',
    detail:
      '100 credits / output second, and the same for the guide’s first 5 s + 20 credits for references after the first two',
  },
  {
    why: 'references that are counted at their most',
    price: videoPrice({ model: 'minimax-h3-max', references: ['a', 'b'] }),
    label: 'Up to 420 credits / video',
    detail: '+ up to 20.48 credits reference usage',
  },
  {
    why: 'the same model without any',
    price: videoPrice({ model: 'minimax-h3-max' }),
    label: 'Estimated 400',
    detail: '80 credits / output second.',
  },
  {
    why: 'tokens of whole frames',
    price: videoPrice({ model: 'seedance-2.5' }),
    label: 'Estimated 1,165 credits / video',
    detail: 'the final frame',
  },
  {
    why: 'a reference video adds at least its own',
    price: videoPrice({ model: 'seedance-2.5', reference_videos: ['a'] }),
    label: 'From 1,250 credits / video',
    detail: 'longer references add',
  },
  { why: 'a resolution without a price', price: videoPrice({ resolution: '8k' }) },
  {
    why: 'a voice that is not chosen',
    price: voicePrice({ prompt: 'a' }),
    label: 'Choose a voice',
    detail: 'Instant voices',
  },
])('$why', ({ detail = '', label = '', price }) => {
  // A row without a label expects null, no price at all. Label and detail are matched as parts of
  // the text, so a detail left out matches whatever is there.
  expect(price).toEqual(
    label
      ? expect.objectContaining({ label: expect.stringContaining(label), detail: expect.stringContaining(detail) })
      : null,
  );
});

test('a character outside the basic plane is one', () => {
  // The trimmed text has five code points but six UTF-16 units, so counting by `length` would
  // charge one too many.
  expect(voicePrice({ prompt: ' film🎬 ', voice_mode: 'instant' }).exact).toBeCloseTo(5 * 0.015);
});

test('credits are told in seconds of video, where prices are known', () => {
  expect(pricePerSecond('zentrik-tessel-1', '768p')).toBe(80);
  expect(pricePerSecond('zentrik-tessel-1', '9k')).toBeNull();
  // 5,000 divided by 80, by 100 and by 231.12 gives 62.5, 50 and 21.6, each rounded down.
  expect(creditsLeftWords(5000)).toBe(
    'The person’s plan has 5,000 credits left, about 62 seconds of Tessel 1 (50 with references, and 20 credits a picture past 2) or 21 of Seedance 2.5 and nothing else.',
  );
  // Seedance has a rate here, yet nothing is said of clips, because the clause hangs on both
  // Tessel rates.
  expect(creditsLeftWords(0, { tessel: null, withReferences: 1, seedance: 1 })).toBe(
    'The person’s plan has 0 credits left.',
  );
});
