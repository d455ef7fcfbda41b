import type { Page } from '@vantora/browser/page.ts';

import { wordBlocks } from '../page/answers.ts';
import type { WordBlock } from '../page/readWords.ts';
import { type WordFault, judgeWords } from './judgeWords.ts';
import { measureInk, readPixels } from './measureInk.ts';

/** Pictures are what this costs: two for each moment. */
const mostMoments = 24;
const mostTold = 12;

/** Looks at each of the film's words once it has arrived: is it in the frame, can it be seen, is there time to read it? */
export async function checkWords(page: Page, frame: { width: number; height: number }): Promise<WordFault[]> {
  const blocks = await page.ask(wordBlocks, '__vnaCapture.words()');
  const faults: WordFault[] = [];
  for (const [moment, shown] of momentsOf(blocks).slice(0, mostMoments)) {
    await page.run(`__vnaCapture.seek(${moment})`);
    const inked = await readPixels(await page.capture());
    await page.run('__vnaCapture.showInk(false)');
    const bare = await readPixels(await page.capture());
    await page.run('__vnaCapture.showInk(true)');
    for (const block of shown) {
      const fault = judgeWords(
        block,
        block.words.map((word) => measureInk(word, inked, bare)),
        frame,
      );
      if (fault) faults.push(fault);
    }
  }
  return faults.toSorted((a, b) => a.time - b.time).slice(0, mostTold);
}

/**
 * The fewest moments at which every block stands still once, each with the blocks that it is for. Near the ends of its
 * time a block may still be arriving, or have the next scene over it already.
 */
function momentsOf(blocks: readonly WordBlock[]): [number, WordBlock[]][] {
  const middles = blocks.map((block) => {
    const { from, to } = block.still;
    return { block, from: from + (to - from) / 4, to: to - (to - from) / 4 };
  });
  const moments: [number, WordBlock[]][] = [];
  for (const { block, from, to } of middles.toSorted((a, b) => a.to - b.to)) {
    const last = moments.at(-1);
    if (last && from <= last[0]) last[1].push(block);
    else moments.push([to, [block]]);
  }
  return moments;
}
