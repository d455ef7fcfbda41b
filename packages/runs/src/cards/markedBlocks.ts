/*
 * Finds cards that stand as marked JSON in an agent's words. One search gives the stretch of text
 * that each block takes up; cardsIn reads the JSON in it, and withoutCards cuts the stretch out. A
 * block is hidden even when its JSON is unfinished or unsound, but then it yields no card.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';

import { parseObject } from '@vantora/agents/parsers/parser.ts';
import { readChatOffer, readMotionCard, readPlan } from './cards.ts';

// An agent without the app's tools writes its cards into its words: a marker, then the card as JSON.

const cards = [
  { field: 'motion', marker: 'VANTORA_MOTIONS', read: readMotionCard },
  { field: 'plan', marker: 'VANTORA_PROJECTS', read: readPlan },
  { field: 'chatOffer', marker: 'VANTORA_CHAT', read: readChatOffer },
] as const;

const mayHoldCards = (text: string) => text.includes('VANTORA_');

/**
 * `from` is the start of the marker or of the comment around it; `to` is the first character after
 * the block, with its closing fence or comment mark.
 */
interface Block {
  from: number;
  to: number;
  /** Empty while the agent is still writing it. */
  json: string;
}

function findBlocks(text: string, marker: string): Block[] {
  const blocks: Block[] = [];
  // The brace must follow the marker, with at most blanks and an opening fence between, so a
  // marker that is only spoken of is no block. The pattern is built per call because it carries
  // its own position.
  const opening = new RegExp(String.raw`(?:<!--\s*)?${marker}\s*(\`{3}[a-z]*\s*)?(?=\{)`, 'g');
  for (let found = opening.exec(text); found; found = opening.exec(text)) {
    const start = opening.lastIndex;
    const end = endOfObject(text, start);
    // The object has no end yet, so everything up to the end of the text counts as part of it.
    if (end < 0) return [...blocks, { from: found.index, to: text.length, json: '' }];
    // A closing fence is taken only if the block opened with one; otherwise it belongs to the
    // words around it.
    const closing = found[1] ? /^(?:\s*`{3}(?![a-z]))?(?:\s*-->)?/i : /^(?:\s*-->)?/;
    // Moves the search past the block, so that a marker inside the card's own strings is not found
    // as another card.
    opening.lastIndex = end + closing.exec(text.slice(end))![0].length;
    blocks.push({ from: found.index, to: opening.lastIndex, json: text.slice(start, end) });
  }
  return blocks;
}

function endOfObject(text: string, start: number): number {
  // A whole string is one token, so the braces in "A {short} cut" do not change the depth. A lone
  // quote matches only when its string never closes; that ends the loop and gives -1.
  const token = /"(?:[^"\\]|\\.)*"|["{}]/gs;
  token.lastIndex = start;
  let depth = 0;
  for (let found = token.exec(text); found && found[0] !== '"'; found = token.exec(text)) {
    if (found[0] === '{') depth += 1;
    else if (found[0] === '}' && --depth === 0) return token.lastIndex;
  }
  return -1;
}

/** The last sound card of each kind. */
export function cardsIn(text: string): Pick<AgentJob, 'motion' | 'plan' | 'chatOffer'> {
  if (!mayHoldCards(text)) return {};
  const found = cards.flatMap(({ field, marker, read }) =>
    findBlocks(text, marker).flatMap(({ json }) => {
      const card = read(parseObject(json));
      return card ? [[field, card] as const] : [];
    }),
  );
  // Later entries replace earlier ones of the same field. Unsound cards were dropped before, so
  // they cannot displace a sound one.
  return Object.fromEntries(found);
}

/** The person sees the card, never its source. */
export function withoutCards(text: string): string {
  if (!mayHoldCards(text)) return text;
  let words = text;
  for (const { marker } of cards) {
    // Cuts from the back, since removing an earlier block first would shift the positions of the
    // later ones. Each marker searches the words as the one before left them.
    for (const { from, to } of findBlocks(words, marker).toReversed()) words = words.slice(0, from) + words.slice(to);
  }
  return words;
}
