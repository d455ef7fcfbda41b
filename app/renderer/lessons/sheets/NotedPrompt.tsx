/*
 * Cuts a prompt into plain and noted pieces and draws the noted ones underlined, with a tooltip on
 * a span that the keyboard can reach too. `notedPieces` does the cutting without React, so it can
 * be tested alone.
 */
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { LessonLayer } from '@vantora/studio-contracts/lessons/lesson.ts';
import { Fragment } from 'react';

type Notes = LessonLayer['notes'];

/** A prompt in pieces, each note at the first place of its words. What a note does not find stays plain. */
export function notedPieces(prompt: string, notes: Notes): { text: string; means?: string }[] {
  // Sorting by start lets the loop below walk the prompt once. Of two notes that start together
  // the one listed first wins, as the sort is stable. An empty text has to go because `indexOf`
  // finds it at 0.
  const found = notes
    .map(({ means, text }) => ({ text, means, from: prompt.indexOf(text) }))
    .filter(({ from, text }) => from >= 0 && text !== '')
    .toSorted((one, other) => one.from - other.from);
  const pieces: { text: string; means?: string }[] = [];
  // The end of what is already cut; joined together, the pieces give the prompt back.
  let at = 0;
  for (const { from, means, text } of found) {
    if (from < at) continue; // inside another note
    if (from > at) pieces.push({ text: prompt.slice(at, from) });
    pieces.push({ text, means });
    at = from + text.length;
  }
  return at < prompt.length ? [...pieces, { text: prompt.slice(at) }] : pieces;
}

export function NotedPrompt({ notes, prompt }: { prompt: string; notes: Notes }) {
  return (
    <p className="text-body leading-[23px]! whitespace-pre-line text-ink select-text">
      {notedPieces(prompt, notes).map(({ means, text }, place) =>
        means ? (
          <Tooltip key={place} label={means} lines={4} delay={200} glance>
            <span
              tabIndex={0}
              data-note
              className="cursor-help rounded-[3px] underline decoration-line-control decoration-dotted underline-offset-4 hover:bg-hover"
            >
              {text}
            </span>
          </Tooltip>
        ) : (
          <Fragment key={place}>{text}</Fragment>
        ),
      )}
    </p>
  );
}
