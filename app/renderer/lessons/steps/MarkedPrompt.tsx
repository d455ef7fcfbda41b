import { Fragment } from 'react';

/** The pieces of a prompt at every place where one of the marks stands, taken letter by letter. */
export function markedPieces(prompt: string, marks: readonly string[]): { text: string; isMarked: boolean }[] {
  const found = marks.filter((mark) => mark !== '' && prompt.includes(mark));
  if (found.length === 0) return [{ text: prompt, isMarked: false }];
  const pattern = found.map((mark) => mark.replaceAll(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`)).join('|');
  return prompt
    .split(new RegExp(`(${pattern})`))
    .filter((text) => text !== '')
    .map((text) => ({ text, isMarked: found.includes(text) }));
}

/** The request that a clip was made by, with the words that matter in it. */
export function MarkedPrompt({ marks, prompt }: { prompt: string; marks: readonly string[] }) {
  return (
    <p className="text-tool">
      “
      {markedPieces(prompt, marks).map(({ isMarked, text }, place) =>
        isMarked ? (
          <mark key={place} className="rounded-[3px] bg-accent-soft px-0.5 text-ink">
            {text}
          </mark>
        ) : (
          <Fragment key={place}>{text}</Fragment>
        ),
      )}
      ”
    </p>
  );
}
