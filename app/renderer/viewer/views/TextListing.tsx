/*
 * Shows a Markdown or JSON text as numbered source lines. Markdown is styled by whole lines, after
 * a pass that tracks code fences, while each JSON line is cut into coloured tokens on its own, so
 * broken JSON can be shown too.
 */
import { useMemo } from 'react';
import { tokenizeJsonLine, type JsonToken } from './readText.ts';

/**
 * Strings have no class and so keep the colour of the text around them.
 */
const looks: Record<JsonToken['kind'], string | undefined> = {
  key: 'text-ink-2',
  string: undefined,
  literal: 'text-clip-sound-ink',
  plain: 'text-ink-3',
};

interface ListedLine {
  text: string;
  look: 'fence' | 'heading' | 'plain';
}

/** What begins with "#" is a heading, but for what stands between fences. */
function listLines(text: string, kind: 'markdown' | 'json'): ListedLine[] {
  // Carried from line to line, so the lines must be mapped in order. A fence that is never closed
  // leaves the rest without headings.
  let isFenced = false;
  return text
    .replace(/\r?\n$/, '')
    .split(/\r?\n/)
    .map((line) => {
      // Opening and closing fences look alike here: each line that starts with three backticks
      // flips the state. Given "```", "# a", "```", "# b", only "# b" becomes a heading.
      const isFence = kind === 'markdown' && line.startsWith('```');
      if (isFence) isFenced = !isFenced;
      const isHeading = kind === 'markdown' && !isFenced && line.startsWith('#');
      return { text: line, look: isFence ? 'fence' : isHeading ? 'heading' : 'plain' };
    });
}

const lineLooks = { fence: 'text-ink-3', heading: 'font-title', plain: '' };

/** The text as it is written, line by line. */
export function TextListing({ kind, text }: { kind: 'markdown' | 'json'; text: string }) {
  // One line break at the very end is dropped first, so "a\nb\n" lists two lines and not an empty
  // third.
  const lines = useMemo(() => listLines(text, kind), [kind, text]);
  return (
    <ol data-viewer-code className="font-mono text-tool leading-[21px]">
      {lines.map(({ look, text: line }, at) => (
        <li key={at} className="flex gap-4">
          <span aria-hidden className="figures w-10 flex-none text-right text-ink-3 select-none">
            {at + 1}
          </span>
          <span className={`min-w-0 wrap-anywhere whitespace-pre-wrap ${lineLooks[look]}`}>
            {kind === 'json' && line
              ? tokenizeJsonLine(line).map((token, place) => (
                  <span key={place} className={looks[token.kind]}>
                    {token.text}
                  </span>
                ))
              : line || ' '}
          </span>
        </li>
      ))}
    </ol>
  );
}
