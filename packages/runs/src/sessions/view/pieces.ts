/*
 * Shared helpers that flatten message content into plain text and wrap it, with its source and
 * label, for display. Long texts are shortened for the view while their full length is kept beside
 * them.
 */
import type { ContextPiece, ContextSource, PromptPart } from '@vantora/studio-contracts/runs/sessionView.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

import { type Fields, fieldsOf, listOf, textOf } from '@vantora/agents/parsers/parser.ts';

const longestText = 40_000;

/**
 * A text of 41,000 characters becomes its first 40,000 and an ellipsis. Cutting the result again
 * changes nothing.
 */
export const cutText = (text: string) => (text.length > longestText ? `${text.slice(0, longestText)}…` : text);

export function promptPart(source: ContextSource, label: string, text: string): PromptPart {
  // The length is measured before the cut, so sizes in the view stay true for shortened texts.
  return { source, label, text: cutText(text), chars: text.length };
}

export type MakePiece = (
  source: ContextSource,
  label: string,
  text: string,
  at: Epoch,
  delivered?: boolean,
) => ContextPiece;

/** Each piece of one view has an id of its own. */
export function createPieces(): MakePiece {
  // The count lives in the closure, so ids are unique within one maker. Sharing one maker across a
  // view keeps them distinct.
  let count = 0;
  return (source, label, text, at, delivered = true) => ({
    id: `piece-${++count}`,
    ...promptPart(source, label, text),
    at,
    delivered,
  });
}

/**
 * A missing or unreadable timestamp parses to NaN, which becomes 0 so that comparisons and maxima
 * still work.
 */
export const timeOf = ({ timestamp }: Fields): Epoch => Date.parse(textOf(timestamp)) || 0;

/** A text as it is, or the parts of a message one below the other. */
export function contentText(content: unknown): string {
  if (!Array.isArray(content)) return textOf(content);
  return content
    .flatMap((part: unknown) => {
      if (typeof part === 'string') return [part];
      const { type, text, tool_name: tool, content: inner } = fieldsOf(part) ?? {};
      if (type === 'image') return ['[image]'];
      if (type === 'tool_reference') return [`[tool ${textOf(tool)}]`];
      // A part without a type may wrap further content, which is read recursively. An empty part
      // yields no entry and so adds no blank line.
      return textOf(text) || (type === undefined ? contentText(inner) : '') || [];
    })
    .join('\n');
}

export const partsOf = (record: Fields, type: string): Fields[] =>
  listOf(fieldsOf(record.message)?.content).filter((part) => part.type === type);
