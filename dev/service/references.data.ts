/*
 * Builds the examples and templates that are offered for a given library address. The table holds
 * names and piece numbers; `referencePayload` turns the numbers into addresses of clips and
 * stills, and asks `shapeOf`, which `drawPiece` uses too, for the ratio. The packed template is
 * exported by itself, and the payload carries only its address and hash.
 */
import { shapeOf } from './pieces.ts';

/** Parts of a composition that the agent can build on: an opening of two words, packed by `tar` and `gzip`. */
export const movingType = {
  sha256: '6b36386c6c5ff75df8ddad5d161c827c940296a78be65298f34dba8f5ebf6579',
  archive: Buffer.from(
    'H4sIAAAAAAACA+3UUW+bMBAAYJ75FSf6mhIgpK0IqdSqfezL9gfq2Ae2Smxkm6TVtP8+40Tb1Kc9bJ0q3fdijtydgej85fHu4ekx34vk3ymC' +
      'q7qOa/B+LVZVnZTrslqvVnU93y+LdXmdQJF8gMl5ZsOj/I2X/P3lPokLeDIHpXvwbyOm6bNXfsBc+v3wDMqBlwhmRD1nmC6GFju0qDk2sFM9' +
      'HI0Vcx7zME5OAjIuwYREGwpOFaPifrKYp/eTGgQYDco3wCXTPcaE2GMRL7kZzGQdMC1OtYzjIkYviCNIcwz1pwoIDcLW5hC28iZma3z1eZqQ' +
      'P/br//5/81+X7+e/rGqa/w/RCnUAPjDnttk8vxkI5tnl/FH8NivOoZgs88robbbKblOAVpa3XwdzbJfh4hwLc9SnuF2GpmFx/m3A+ec8ngzf' +
      'YDROzW0aYDtnhsnjBpR2GE6DYhMHuQtNG5BKCNQb2DH+0lszadHABd6sryq+iSeEDXHXdTVW8P1nf1mGLfbM9krHfp3RofF1UUB5U4yvyxLu' +
      'LJfqYBbgmHaXDq3qQn27PD8onQaEEEIIIYQQQgghhBBCCCGEEEII+Yx+AKHJhPEAKAAA',
    'base64',
  ),
};

/**
 * The examples that list this share one object, so a change here reaches all of them. `from_s` is
 * where the first span in `times` begins.
 */
const people = { label: 'Presenter', replaces: 'Who speaks', kind: 'person', from_s: 1, times: [[1, 3]] };
const words = { label: 'Headline', replaces: 'The words on the picture', kind: 'words', from_s: 0, times: [[0, 2]] };

/** Each by the pictures that its reference and its result show. */
const followed = [
  {
    id: 'moving-type',
    name: 'Two words, one breath',
    handle: 'mara',
    kind: 'motion',
    pieces: [2, 12],
    inputs: [words],
  },
  { id: 'first-light', name: 'First light', handle: 'sund', kind: 'aroll', pieces: [3, 13], inputs: [people, words] },
  { id: 'by-the-fjord', name: 'By the fjord', handle: 'vik', kind: 'aroll', pieces: [18, 28], inputs: [people] },
  { id: 'climb', name: 'A number that climbs', handle: 'nes', kind: 'motion', pieces: [5, 15], inputs: [words] },
  { id: 'side-b', name: 'Side B', handle: 'holm', kind: 'motion', pieces: [9, 19], inputs: [words] },
  { id: 'route', name: 'Route on a map', handle: 'skerry', kind: 'motion', pieces: [1, 11], inputs: [words] },
  {
    id: 'harbour-stories',
    name: 'Harbour stories',
    handle: 'mara',
    kind: 'series',
    pieces: [23, 33],
    inputs: [people],
  },
] as const;

/** What the flags offer to follow; `library`: where the pictures lie, with "/" at its end. */
export function referencePayload(library: string) {
  // Nothing is put between the two parts, hence the "/" that `library` must end with: "/library/"
  // and piece 2 give "/library/pieces/2.webm".
  const clip = (piece: number) => ({
    clip: `${library}pieces/${piece}.webm`,
    still: `${library}pieces/${piece}.webp`,
  });
  const examples = followed.map(({ id, inputs, kind, name, pieces: [from, to], ...rest }) => {
    const [reference, result] = [clip(from), clip(to)];
    // The ratio is that of the reference alone: piece 3 of first-light is square and gives 1,
    // while its result, piece 13, is 360 by 480.
    const { height, width } = shapeOf(from);
    // `reading` knows two kinds, so a series is read as aroll: harbour-stories has "series"
    // outside and "aroll" inside.
    return {
      ...{ id, name, kind, ...rest, ratio: width / height, seconds: 4, from: 1, until: 3.5 },
      ...{ reference: reference.clip, referencePoster: reference.still, referenceName: `${name}.webm` },
      ...{ result: result.clip, resultPoster: result.still },
      reading: { kind: kind === 'motion' ? 'motion' : 'aroll', title: name, inputs },
    };
  });
  // Written out by hand and not worked out from `archive`, so the two have to be changed together.
  const { sha256 } = movingType;
  // The footage example stands first and has `source` and `result` but no reference, ratio or
  // reading, so whoever reads the list must cope with both forms.
  return {
    examples: [{ id: 'footage', name: 'A walk by the water', source: clip(18), result: clip(12) }, ...examples],
    templates: { 'moving-type': { url: `${library}templates/moving-type.tgz`, sha256, slug: 'moving-type' } },
  };
}
