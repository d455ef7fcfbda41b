import type { Page } from '@vantora/browser/page.ts';

import { wordBlocks, wordPlaces } from '../page/answers.ts';
import type { WordBlock } from '../page/readWords.ts';
import { type WordFault, judgeWords } from './judgeWords.ts';
import { measureInk, readPixels } from './measureInk.ts';

/** Pictures are what this costs: two for each moment. */
const mostMoments = 24;
const mostTold = 12;

/** What has been read before may go under something, or out of the frame. */
const mayFollow = ['words_unseen', 'words_outside'];

/** Looks at each of the film's words once it has arrived: is it in the frame, can it be seen, is there time to read it? */
export async function checkWords(page: Page, frame: { width: number; height: number }): Promise<WordFault[]> {
  const blocks = await page.ask(wordBlocks, '__vnaCapture.words()');
  const verdicts = blocks.map((): (WordFault | undefined)[] => []);
  for (const [moment, shown] of momentsOf(blocks)) {
    await page.run(`__vnaCapture.seek(${moment})`);
    const places = await page.ask(wordPlaces, `__vnaCapture.wordPlaces(${JSON.stringify(shown)})`);
    const inked = await readPixels(await page.capture());
    const without = async (block?: number) => {
      await page.run(`__vnaCapture.showInk(false, ${block})`);
      return readPixels(await page.capture());
    };
    const bare = await without();
    for (const [at, index] of shown.entries()) {
      const { meetsOthers, words } = places[at] ?? { meetsOthers: false, words: [] };
      const behind = meetsOthers ? await without(index) : bare;
      const ink = words.map((word) => measureInk(word, inked, behind));
      verdicts[index]!.push(judgeWords(blocks[index]!, { ink, moment, words }, frame));
    }
    await page.run('__vnaCapture.showInk(true)');
  }
  const faults = verdicts.flatMap((all) => {
    const isSeen = all.includes(undefined);
    return all.find((fault) => fault && !(isSeen && mayFollow.includes(fault.code))) ?? [];
  });
  return faults.toSorted((a, b) => a.time - b.time).slice(0, mostTold);
}

/**
 * The fewest moments at which every block stands still, each with the blocks that it is for. Near the ends of its time a
 * block may still be arriving, or have the next scene over it already. Where there are too many, each block is looked at
 * once before any is looked at again.
 */
function momentsOf(blocks: readonly WordBlock[]): [number, number[]][] {
  const moments: [number, number[]][] = [];
  const times = blocks.flatMap(({ still }, index) =>
    still.map(({ from, to }, turn) => ({ index, turn, from: from + (to - from) / 4, to: to - (to - from) / 4 })),
  );
  for (const { from, index, to } of times.toSorted(
    (a, b) => Math.min(a.turn, 1) - Math.min(b.turn, 1) || a.to - b.to,
  )) {
    const fitting = moments.find(([moment]) => moment >= from && moment <= to);
    if (fitting) fitting[1].push(index);
    else if (moments.length < mostMoments) moments.push([to, [index]]);
  }
  return moments.toSorted(([a], [b]) => a - b);
}
