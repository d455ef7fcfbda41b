/*
 * Checks which changes are told between two looks at a small stage: a card that holds a title and
 * a text below it. The table rows each give a changed stage and the expected changes, written as
 * kind and key. Most of them show what must stay untold because it only follows from something
 * else. A last test covers elements that have no edit id.
 */
import type { StageElement } from '@vantora/studio-contracts/stage/stageElement.ts';
import { expect, test } from 'vitest';
import { diffStageElements } from './stageChanges.ts';

/**
 * The key serves as edit id too, so elements with equal keys pair up first, whatever else differs.
 * Overrides come last and win.
 */
const element = (key: string, parent: string | null, more: Partial<StageElement> = {}): StageElement => ({
  key,
  vnaId: key,
  id: null,
  tag: 'div',
  parent,
  text: '',
  box: { x: 0, y: 0, width: 100, height: 20 },
  fontSize: '20px',
  color: 'black',
  background: 'none',
  placed: false,
  ...more,
});
const card = element('card', null);
const title = element('title', 'card', { text: 'One' });
const below = element('below', 'card', { text: 'Two', box: { x: 0, y: 30, width: 100, height: 20 } });
const before = [card, title, below];
const at = (one: StageElement, x: number, y = one.box.y) => ({ ...one, box: { ...one.box, x, y } });

test.each<{ why: string; after: StageElement[]; changes: string[] }>([
  { why: 'nothing', after: before, changes: [] },
  {
    why: 'a group moves, and its children with it',
    after: [at(card, 40), at(title, 40), at(below, 40)],
    changes: ['moved card'],
  },
  {
    why: 'children have the colour of what they lie in',
    after: before.map((one) => ({ ...one, color: 'red' })),
    changes: ['recoloured card'],
  },
  {
    why: 'longer words push what stands below',
    after: [card, { ...title, text: 'One and more', box: { ...title.box, height: 44 } }, at(below, 0, 54)],
    changes: ['retexted title'],
  },
  {
    why: 'what is new pushes what stands below',
    after: [card, title, element('new', 'card'), at(below, 0, 54)],
    changes: ['added new'],
  },
  {
    why: 'what has its own place is never pushed',
    after: [card, { ...title, text: 'One and more', box: { ...title.box, height: 44 } }, at(below, 0, 54)],
    changes: ['retexted title', 'moved below'],
  },
  {
    why: 'of a new card only the card is told, and of one that went too',
    after: [element('new', null), element('inside', 'new', { text: 'Words' })],
    changes: ['added new', 'removed card'],
  },
  {
    why: 'an edit id tells who somebody is, whatever else has changed',
    after: [card, { ...title, tag: 'h1', id: 'x', text: 'Other', fontSize: '30px' }, below],
    changes: ['resized title', 'retexted title'],
  },
])('$why', ({ after, changes, why }) => {
  // Chosen by the row's title, so renaming that row drops the flag. Its stage equals that of the
  // longer words: the title grows by 24 and the text below goes from 30 to 54, told as moved only
  // when placed.
  const placed = why.startsWith('what has its own') ? { placed: true } : {};
  const told = diffStageElements(
    before.map((one) => ({ ...one, ...placed })),
    after.map((one) => ({ ...one, ...placed })),
  );
  // Order counts: changes follow the new stage, and removals, which have no after, come last.
  expect(told.map((change) => `${change.kind} ${'after' in change ? change.after.key : change.before.key}`)).toEqual(
    changes,
  );
});

test('without edit ids, elements are known by their id, their words and their place', () => {
  const nameless = (key: string, more: Partial<StageElement>) => element(key, null, { vnaId: null, ...more });
  const old = [nameless('0', { id: 'a' }), nameless('1', { text: 'Hello' }), nameless('2', {})];
  // The first two trade places and are found by id and by words. The third keeps its key, which
  // counts because three siblings stand there both times.
  const swapped = [nameless('0', { text: 'Hello' }), nameless('1', { id: 'a' }), nameless('2', { color: 'red' })];
  expect(diffStageElements(old, swapped)).toMatchObject([{ kind: 'recoloured', after: { key: '2' } }]);
});
