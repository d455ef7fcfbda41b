import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { CUT_ATTR, recordsOf } from '@vantora/studio-contracts/words/cutRecords.ts';
import type { CutRecord } from '@vantora/studio-contracts/words/transcript.ts';
import { SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';
import { COMPOSITION_ATTRIBUTES } from '../contract/names.ts';
import { openSource } from '../source/openSource.ts';
import { mediaClipsOf, playingClips } from './playingClips.ts';

export interface WordCut extends Omit<CutRecord, 'a' | 'b'> {
  src: ProjectPath;
  /** What each family of clips has really lost, in seconds of the recording. */
  ranges: ReadonlyMap<string, { a: Seconds; b: Seconds }>;
  /** Where the film was joined. */
  times: readonly Seconds[];
}

const sameStretch: Seconds = 0.005;

/** Notes a cut on the pieces behind it, or where it took their end, on those before it: so its words can be put back. */
export function markWordCuts(html: string, { src, ranges, times, c, w, m, ...cut }: WordCut): string {
  const source = openSource(html);
  if (!source.page.querySelector(`[${COMPOSITION_ATTRIBUTES.compositionId}]`)) return html;
  const pieces = playingClips(mediaClipsOf(source.page), (clip) => clip.src === src && ranges.has(clip.family));
  const isJoin = (at: Seconds) => times.some((time) => Math.abs(time - at) <= SAME_MOMENT);
  const behind = pieces.filter(({ start }) => isJoin(start));
  const marked = behind.length ? behind : pieces.filter(({ start, duration }) => isJoin(start + duration));
  const lists = { ...(c?.length && { c }), ...(w?.length && { w }), ...(m?.length && { m }) };

  for (const { element, family } of marked) {
    const range = ranges.get(family)!;
    const differs = Math.abs(range.a - cut.from) >= sameStretch || Math.abs(range.b - cut.to) >= sameStretch;
    const records = [...recordsOf(element.getAttribute(CUT_ATTR)), { ...cut, ...(differs && range), ...lists }];
    source.setAttribute(element, CUT_ATTR, JSON.stringify(records));
  }
  return source.text();
}
