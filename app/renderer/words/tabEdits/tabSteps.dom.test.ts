/*
 * Undoes two decided cuts with three presses, against a `restore` that answers from a fixed list.
 * It shows that a cut which fails twice is given up, and that the one before it then gets its
 * turn.
 */
import { FIRST_RULES } from '@vantora/core/words/script/planCuts.ts';
import type { PlannedCut } from '@vantora/studio-contracts/words/script.ts';
import { expect, test } from 'vitest';
import type { Film } from '../../studio/film.ts';
import { createTabSteps } from './tabSteps.ts';
import { trailOf } from './tabTrail.ts';

test('a cut that could not be put back can be tried once more, and holds up no other', async () => {
  const path = '/films/tab-steps';
  const cutAt = (start: number, press: number) => ({
    kind: 'cut' as const,
    cut: { id: `${start}`, start, end: start + 1, stretch: { text: `${start}` } } as PlannedCut,
    press,
  });
  // Must stand before `createTabSteps`, which takes its press count from the highest press found
  // here; `back` reaches only decisions up to that count.
  trailOf(path).setState({ decisions: [cutAt(1, 1), cutAt(5, 2)], rules: FIRST_RULES });
  const answers = ['failed', 'refused', 'saved'];
  const tried: string[] = [];
  const words = {
    async restore({ text }: { text: string }) {
      tried.push(text);
      return { status: answers.shift() };
    },
  };
  const film = { path, player: { seek() {} }, edits: { words } } as unknown as Film;
  const steps = createTabSteps({ film, plan: () => [], decided() {} });
  // '5' fails and stays, so 2 are left; it is refused again and is dropped, leaving 1; then '1' is
  // saved, leaving 0.
  for (const left of [2, 1, 0]) {
    steps.back();
    await expect.poll(() => trailOf(path).getState().decisions.length).toBe(left);
  }
  expect(tried).toEqual(['5', '5', '1']);
});
