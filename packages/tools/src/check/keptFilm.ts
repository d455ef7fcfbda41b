/*
 * Reduces a film to its words and its timed media, and tells in words what a later reading of it
 * lacks. `readKeptFilm` turns the pages of a project into two lists of plain strings, and
 * `lostByRestyle` compares two such readings. Styles and markup do not enter the lists, so a
 * change of look alone yields nothing.
 */
import { timedElementsOf } from '@vantora/core/timing/timedElements.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { elementsIn } from '@vantora/parsers/html/document.ts';
import { quote } from '@vantora/runs/prompt/quote.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { pagesOf } from '../film/elementMap.ts';

/** What of a film stays when its look changes. */
export interface KeptFilm {
  words: string[];
  /** Media and scenes with their times. */
  clips: string[];
}

const unseen = new Set(['script', 'style', 'title']);
/**
 * Words come before clips in the list: with 13 losses, 12 are quoted and "- and more" follows.
 */
const mostListed = 12;

export async function readKeptFilm(project: Folder): Promise<KeptFilm> {
  const read = (path: ProjectPath) => readInside(project, path).then(String, () => null);
  const pages = [...(await pagesOf(read)).values()].map((html) => parseComposition(html));
  const words = pages.flatMap(({ documentElement: whole }) => {
    // `textContent` would include code, styles and the page title, so these are emptied first.
    // This touches the parsed page, not the file.
    for (const element of elementsIn(whole)) if (unseen.has(element.tagName)) element.textContent = '';
    return whole.textContent.split(/\s+/).filter(Boolean);
  });
  const clips = pages.flatMap((page) =>
    timedElementsOf(page).flatMap(({ duration, element, mediaStart, start }) => {
      const source = element.getAttribute('src') ?? element.getAttribute('data-composition-src');
      const length = duration === null ? '' : ` for ${time(duration)}`;
      // A timed element without a source, such as a heading, gives no clip; its text is among the
      // words. A `mediaStart` of 0 adds nothing to the line.
      return source
        ? [`${source} at ${time(start)}${length}${mediaStart ? `, from its ${time(mediaStart)}` : ''}`]
        : [];
    }),
  );
  return { words, clips };
}

/**
 * `Number` drops the zeros that `toFixed` leaves: 1.5 gives "1.5 s", not "1.50 s". Clips are
 * compared as these strings, so times that round to the same hundredth are equal.
 */
const time = (seconds: Seconds) => `${Number(seconds.toFixed(2))} s`;

/** For an agent whose new look has cost the film more than its old one; nothing where all is still there. */
export function lostByRestyle(before: KeptFilm, after: KeptFilm): string | undefined {
  const [old, now] = [before, after].map(({ words }) => words.join('').toLowerCase());
  // A word may stand in letters of their own now, and in capitals.
  const timesIn = (text: string, word: string) => text.split(word.toLowerCase()).length;
  // Splitting gives one piece more than there are matches, on both sides alike: "boat" said twice
  // gives 3, said once gives 2, so it is lost. The Set names a repeated word once.
  const words = [...new Set(before.words)].filter((word) => timesIn(old!, word) > timesIn(now!, word));
  const clips = before.clips.filter((clip) => !after.clips.includes(clip));
  if (!words.length && !clips.length) return undefined;
  return [
    'The person agreed to a new look with the words, the timing and the media as they were. These are missing or different now (quoted from the film before):',
    ...[...words, ...clips].slice(0, mostListed).map((lost) => `- ${quote(lost)}`),
    ...(words.length + clips.length > mostListed ? ['- and more'] : []),
    'Put them back as they were, and keep the new look.',
  ].join('\n');
}
