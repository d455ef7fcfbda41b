/*
 * Runs readElement against a hand-made link that answers each request by its name, so no page is
 * needed. The first table hands the selection on to whyImmovable and compares the reason it gives.
 * The second looks at which element readElement settles on, and which clip it finds for it.
 */
import type { Box } from '@vantora/studio-contracts/units.ts';
import { expect, test } from 'vitest';
import type { PreviewLink } from '../../player/previewLink.ts';
import { clips } from '../tracks/clips.testkit.ts';
import { whyImmovable } from './dragVerdict.ts';
import { readElement } from './selectElement.ts';

const film = { x: 0, y: 0, width: 1920, height: 1080 };

const describe = (handle: string, tag: string, box: Box, all: Record<string, string>) => ({
  ...{ handle, selector: tag, tag, rect: box, text: '', children: [], matchesBefore: null, truncated: false },
  attributes: Object.entries(all),
});

/** An element in a film's body. */
function linkTo(attributes: Record<string, string>, rect: Box, position: string): PreviewLink {
  // The answers are the same whatever handle is asked about. 'own' stands before 'body' because
  // readElement takes the first description as the element itself and the others as its ancestors,
  // nearest first.
  const answers: Record<string, unknown> = {
    ancestors: [['body']],
    describe: [
      describe('own', 'div', rect, { 'data-vna-id': 'a', id: 'stage', ...attributes }),
      describe('body', 'body', film, { 'data-composition-id': 'film' }),
    ],
    'computed-styles': { position },
    query: { matches: [{ handle: 'own', source: 'index.html' }] },
  };
  return { request: async (name: string) => answers[name] } as unknown as PreviewLink;
}

interface Row {
  why: string;
  attributes?: Record<string, string>;
  rect?: Box;
  position?: string;
  refused?: string;
}

// Fields left out fall back to a static element with the film's own rect, which counts as its
// frame. A height of 500 is 580 short of 1080, far over the one pixel that isFrame allows. The
// locked case needs that height too, or the frame could be what refuses it.
test.each<Row>([
  { why: 'the film’s own frame stays', refused: 'the video’s own frame' },
  { why: 'unless its author lets it go', attributes: { 'data-vna-allow-root-edit': '' } },
  { why: 'a picture that lies over all of it moves', position: 'absolute' },
  { why: 'a part of the film moves', rect: { ...film, height: 500 } },
  {
    why: 'what is locked itself stays',
    rect: { ...film, height: 500 },
    attributes: { 'data-timeline-locked': '' },
    refused: 'sits in a locked composition',
  },
])('$why', async ({ attributes = {}, rect = film, position = 'static', refused }) => {
  const found = await readElement(linkTo(attributes, rect, position), 'own', []);
  // The expected words have a curly apostrophe, so a straight one in the reason is turned first.
  // No reason becomes null, which a case without `refused` expects.
  const reason = whyImmovable([found!.selection])?.replace("'", '’') ?? null;
  expect(reason).toEqual(refused ? expect.stringContaining(refused) : null);
});

test.each([
  ['that fills the film is itself', 1920, 'ground'],
  ['that is a thing in the film is its clip', 600, 'host'],
])('the ground of a scene %s', async (_what, width, chosen) => {
  // Ground and host share this width. At 600 they cover about 31% of the film, under the 90% below
  // which readElement goes on to the mount; at 1920 they cover all of it and the ground is kept.
  const box = { ...film, width };
  const chain = [
    describe('ground', 'div', box, {
      'data-composition-id': 's',
      'data-composition-file': 's.html',
      'data-vna-id': 'a',
    }),
    describe('host', 'div', box, { 'data-composition-src': 's.html', 'data-vna-id': 'b' }),
    describe('film', 'div', film, { 'data-composition-id': 'film' }),
  ];
  const answers: Record<string, (given: string[]) => unknown> = {
    // The chain runs from the inside out, so what follows a handle is its ancestors: host and film
    // for 'ground', film alone for 'host', which is read in a second round.
    ancestors: ([of]) => [chain.slice(chain.findIndex(({ handle }) => handle === of) + 1).map(({ handle }) => handle)],
    describe: (given) => chain.filter(({ handle }) => given.includes(handle)),
  };
  const link = { request: async (name: string, given: string[]) => answers[name]?.(given) ?? null };
  const found = await readElement(link as unknown as PreviewLink, 'ground', clips(['card', 1, 0, 5, { vnaId: 'b' }]));
  // The clip is 'card' both times: the ground's own id belongs to no clip, so it is found through
  // the host around it.
  expect([found?.selection.handle, found?.clip?.id]).toEqual([chosen, 'card']);
});
