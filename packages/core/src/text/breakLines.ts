/** Breaks a text into lines where a browser would, without laying it out: measured once, then walked for any width. */
import { engineProfileOf, graphemeAdvances, type EngineProfile, type MeasureText } from './measureText.ts';
import { chunksOf, graphemesOf, segmentsOf, type Chunk, type Segment, type WhiteSpace } from './segments.ts';

export interface PreparedText {
  segments: (Segment & { width: number; advances: () => number[] | null })[];
  chunks: Chunk[];
  discretionaryHyphenWidth: number;
  tabStopAdvance: number;
  profile: EngineProfile;
}

const SPACES_IN_A_TAB = 8;

export function prepareText(
  text: string,
  measure: MeasureText,
  whiteSpace: WhiteSpace = {},
  profile = engineProfileOf(typeof document === 'undefined' ? {} : navigator),
): PreparedText {
  const mode = profile.preferPrefixWidthsForBreakableRuns ? 'prefixes' : 'pair-context';
  const segments = segmentsOf(text, whiteSpace, profile.carryCJKAfterClosingQuote).map((segment) => {
    // A run of ordinary blanks is measured as one blank. Tabs, breaks and soft hyphens get width 0
    // here, since the width of a tab depends on where it stands and a hyphen shows only at a
    // line's end.
    const shown =
      segment.kind === 'space' ? ' ' : ['text', 'glue', 'preserved-space'].includes(segment.kind) ? segment.text : '';
    let advances: number[] | null | undefined;
    return {
      ...segment,
      width: shown === '' ? 0 : measure(shown),
      // Measured at the first request, because only a segment wider than its line needs it.
      advances: () => (advances ??= graphemeAdvances(segment.text, measure, mode)),
    };
  });
  return {
    segments,
    chunks: chunksOf(segments),
    discretionaryHyphenWidth: measure('-'),
    tabStopAdvance: measure(' ') * SPACES_IN_A_TAB,
    profile,
  };
}

/** A word that is wider than a line is broken between its letters. Blanks at the end of a line take no room. */
export function breakLines({ segments, chunks, profile, ...widths }: PreparedText, width: number): string[] {
  const room = width + profile.lineFitEpsilon;
  return chunks.flatMap(({ startSegmentIndex, endSegmentIndex }) => {
    const lines: string[] = [];
    let line = { text: '', width: 0 };
    // Blanks and soft hyphens wait here until the next word is placed. If the line ends first,
    // they are dropped.
    let gap = { text: '', width: 0, isHyphen: false };
    const end = (hyphen: boolean) => {
      lines.push(hyphen ? `${line.text}-` : line.text);
      line = { text: '', width: 0 };
    };
    for (let at = startSegmentIndex; at < endSegmentIndex; at += 1) {
      const segment = segments[at]!;
      const { kind, text } = segment;
      if (kind === 'soft-hyphen') gap.isHyphen = true;
      else if (kind === 'tab') {
        // A tab reaches to the next stop: with stops every 64 and 70 reached, it adds 64 - 6 = 58.
        // Exactly on a stop it adds a full 64.
        const reached = line.width + gap.width;
        gap = {
          ...gap,
          text: gap.text + text,
          width: gap.width + widths.tabStopAdvance - (reached % widths.tabStopAdvance),
        };
      } else if (kind === 'preserved-space' || (kind === 'space' && line.text !== '')) {
        gap = { ...gap, text: gap.text + (kind === 'space' ? ' ' : text), width: gap.width + segment.width };
      }
      if (kind !== 'text' && kind !== 'glue') continue;

      // If a soft hyphen follows, the word must leave room for the hyphen that a break there would
      // show.
      const hyphen = segments[at + 1]?.kind === 'soft-hyphen' ? widths.discretionaryHyphenWidth : 0;
      // Most engines go on into a word that no line could hold; one would rather take the hyphen that is offered.
      const fillsUp = gap.isHyphen && segment.width > room && !profile.preferEarlySoftHyphenBreak;
      // With room for 100, a line of 60, a gap of 5 and a word of 30 make 95 and fit; a hyphen of
      // 8 makes 103, and the line ends before the word.
      if (line.text !== '' && !fillsUp && line.width + gap.width + segment.width + hyphen > room) end(gap.isHyphen);
      else line = { text: line.text + gap.text, width: line.width + gap.width };
      gap = { text: '', width: 0, isHyphen: false };

      // Null also for a single letter, which is then placed whole even if it sticks out.
      const advances = segment.width > room ? segment.advances() : null;
      const parts = advances ? graphemesOf(text) : [text];
      for (const [index, part] of parts.entries()) {
        const advance = advances?.[index] ?? segment.width;
        // An empty line takes its letter however wide it is, so the loop leaves no empty lines in
        // a narrow box.
        if (advances && line.text !== '' && line.width + advance > room) end(false);
        line = { text: line.text + part, width: line.width + advance };
      }
    }
    // Runs for a chunk without words too, so a blank line between two hard breaks comes out as an
    // empty string.
    end(false);
    return lines;
  });
}
