/*
 * Checks both ways in which a card reaches the chat: as a tool's message, where a bad field is
 * refused by name, and as marked JSON in an agent's words, where the source is cut out and the
 * card read. Both halves use the same chat offer.
 */
import { expect, test } from 'vitest';

import { checkMessage } from './checkMessage.ts';
import { cardsIn, withoutCards } from './markedBlocks.ts';

/**
 * The label doubles as the id, so 'Warm' and 'warm' differ as ids and clash only as labels.
 */
const choices = (...labels: string[]) => labels.map((label) => ({ id: label, label }));
const asks = (more: object) => ({ questions: [{ id: 'look', question: 'Which?', ...more }] });
/**
 * Braces and quotes inside the strings would mislead a search that merely counted braces.
 */
const offer = { title: 'A {short} cut', brief: 'Cut it to "ten" seconds' };
const card = `VANTORA_CHAT ${JSON.stringify(offer)}`;

test.each([
  [{}, 'text: send words'],
  [{ ...asks({}), chat: offer }, 'got questions and chat'],
  [asks({ choices: choices('Warm', 'warm') }), 'questions[0].choices: two choices share a label'],
  [asks({ choices: [...choices('Warm'), { id: 'b', label: 'B', picture: 'b.png' }] }), 'every choice a picture'],
  [asks({ about: { image: '../secret.png' } }), 'not a path inside the project'],
  [asks({ about: { start: 3, end: 2 } }), 'end is before start'],
])('a message that cannot be shown is refused with its field: %j', (input, refusal) => {
  expect(() => checkMessage(input)).toThrow(refusal);
});

// Cutting nine characters ends the card inside its brief, so no closing brace is found and the
// rest of the text is hidden.
test.each([
  { form: 'plain', text: `Before. ${card} After.`, words: 'Before.  After.', found: true },
  { form: 'in a comment', text: `Before.<!-- ${card} -->`, words: 'Before.', found: true },
  {
    form: 'fenced',
    text: `VANTORA_CHAT\n\`\`\`json\n${JSON.stringify(offer)}\n\`\`\`\nAfter.`,
    words: '\nAfter.',
    found: true,
  },
  { form: 'still being written', text: `Before. ${card.slice(0, -9)}`, words: 'Before. ', found: false },
  { form: 'unsound', text: 'VANTORA_CHAT {"title": 5}', words: '', found: false },
  { form: 'only spoken of', text: 'I use VANTORA_CHAT for that.', words: 'I use VANTORA_CHAT for that.', found: false },
])('the source of a card is never shown: $form', ({ found, text, words }) => {
  expect([withoutCards(text), cardsIn(text).chatOffer]).toEqual([words, found ? offer : undefined]);
});
