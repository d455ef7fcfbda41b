/** Lines and excerpts of a text. */

const LONGEST_SNIPPET = 160;

/** One space for every run of blanks, and no more than fits a message. */
export function snippetOf(text: string): string {
  // A start tag can hold megabytes of embedded data.
  const plain = text.slice(0, LONGEST_SNIPPET * 10).replaceAll(/\s+/g, ' ');
  return plain.length > LONGEST_SNIPPET ? `${plain.slice(0, LONGEST_SNIPPET)}...` : plain;
}

export interface Place {
  /** Line and column count from 1. */
  line: number;
  column: number;
}

export function createLineIndex(text: string): (offset: number) => Place {
  let starts: number[] | undefined;
  return (offset) => {
    starts ??= lineStarts(text);
    let low = 0;
    let high = starts.length - 1;
    while (low < high) {
      const middle = Math.ceil((low + high) / 2);
      if (starts[middle]! <= offset) low = middle;
      else high = middle - 1;
    }
    return { line: low + 1, column: offset - starts[low]! + 1 };
  };
}

function lineStarts(text: string): number[] {
  return [0, ...Array.from(text.matchAll(/\r\n|\r|\n/g), (end) => end.index + end[0].length)];
}
