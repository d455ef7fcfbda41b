import { setTimeout } from 'node:timers/promises';
import type { Hands } from './handEdits.testkit.ts';

/** Start, length and the number of its row, as the file has them; by the id in the file. */
type Clips = Record<string, string>;
/** What an edit has done to clips: as they were, and as they are. */
type Done = Record<string, [before: string | undefined, after: string | undefined]>;

interface Place {
  id: string;
  x: number;
  y: number;
  left: number;
  right: number;
}

const WEIGHTS = { drag: 5, changeRow: 3, trim: 4, split: 3, remove: 3, duplicate: 2, moveTitle: 5, undo: 3, redo: 1 };
type Kind = keyof typeof WEIGHTS;

/** Edits between two looks at everything. */
const STRETCH = 25;
/** Milliseconds that the film may take to show what was done, on a machine that is busy with other things. */
const LONGEST_ANSWER = 30_000;

/**
 * Edits a film by mouse and keys, each as soon as the last one is done with the hand, and tells what was not true in the
 * end: what the timeline has shown of each edit, against the file, the film that runs, the film loaded anew, its length and
 * the history.
 */
export async function editQuickly(hands: Hands, { seed, count }: { seed: number; count: number }): Promise<string[]> {
  const { page, run } = hands;
  const { keyboard, mouse } = page;
  let state = seed;
  /** From 0 to below 1; always the same for a seed. */
  const random = () => {
    state = (state * 1_664_525 + 1_013_904_223) % 2 ** 32;
    return state / 2 ** 32;
  };
  const oneOf = <One>(all: readonly One[]) => all[Math.floor(random() * all.length)]!;

  const log: string[] = [];
  const wrong: string[] = [];
  const clips = () =>
    run<Clips>(
      `Object.fromEntries(studio().elements.map((one) =>
        [one.domId, [one.start.toFixed(2), one.duration.toFixed(2), one.authoredTrack].join(' ')]))`,
    );
  const places = () =>
    page.evaluate<Place[]>(`[...document.querySelectorAll('[data-clip]')].flatMap((clip) => {
      const { left, right, top, height, width } = clip.getBoundingClientRect();
      const [x, y] = [left + width / 2, top + height / 2];
      const isSeen = width > 24 && clip.contains(document.elementFromPoint(x, y));
      return isSeen ? [{ id: clip.dataset.timelineFocusId.split('#')[1], x, y, left, right }] : [];
    })`);
  /** Of the film on the screen, also where another takes its place while it is asked. */
  async function inPicture<Answer>(expression: string): Promise<Answer> {
    const shown = page.frameLocator('[data-film-box] iframe').first().locator('html');
    for (;;) {
      try {
        return await shown.evaluate(expression);
      } catch (failure) {
        if (!/context was destroyed|detached/i.test(String(failure))) throw failure;
      }
    }
  }
  const steps = () =>
    run<number>('desktop.agent.historySteps(film.path).then((all) => all.filter(({ undone }) => !undone).length)');

  const textBefore = await hands.read();
  let wanted = await clips();
  const stepsBefore = await steps();
  const done: Done[] = [];
  const undone: Done[] = [];

  /** Whatever the hand changes on the timeline is to be so in the end. */
  async function edit(name: string, act: () => Promise<unknown>) {
    const before = await clips();
    await act();
    const after = await clips();
    const ids = Object.keys({ ...before, ...after }).filter((id) => !isNear(before[id], after[id]));
    log.push(`${name}: ${ids.map((id) => `${id} ${before[id]} > ${after[id]}`).join(', ') || 'nothing'}`);
    if (ids.length === 0) return;
    done.push(Object.fromEntries(ids.map((id) => [id, [wanted[id], after[id]]])));
    undone.length = 0;
    wanted = apply(wanted, done.at(-1)!, 1);
  }
  async function pull([x, y]: [number, number], [right, down]: [number, number]) {
    await mouse.move(x, y);
    await mouse.down();
    await mouse.move(x + right / 2, y + down / 2, { steps: 2 });
    await mouse.move(x + right, y + down, { steps: 2 });
    await mouse.up();
  }
  /** The person looks at what has come back before they go on. */
  async function step(name: string, keys: string, from: Done[], to: Done[], side: 0 | 1) {
    const last = from.pop();
    if (!last) return;
    to.push(last);
    wanted = apply(wanted, last, side);
    log.push(name);
    await keyboard.press(keys);
    await see(async () => isSame(await clips(), wanted));
  }
  /** What is never seen is told by the next look at everything. */
  async function see(isSo: () => Promise<boolean>) {
    const until = Date.now() + LONGEST_ANSWER;
    while (!(await isSo()) && Date.now() < until) await setTimeout(20);
  }

  const acts: Record<Kind, () => Promise<unknown>> = {
    async drag() {
      const { id, x, y } = oneOf(await places());
      const by = Math.round((random() - 0.5) * 300);
      await edit(`drag ${id} by ${by}`, () => pull([x, y], [by, 0]));
    },
    async changeRow() {
      const { id, x, y } = oneOf(await places());
      const by = oneOf([-60, -30, 30, 60]);
      await edit(`drag ${id} down by ${by}`, () => pull([x, y], [3, by]));
    },
    async trim() {
      const { id, left, right, y } = oneOf(await places());
      const by = Math.round((random() - 0.5) * 120);
      const x = random() < 0.6 ? right - 3 : left + 3;
      await edit(`trim ${id} by ${by}`, () => pull([x, y], [by, 0]));
    },
    async split() {
      const { id, x, y } = oneOf(await places());
      const [start, length] = (await clips())[id]!.split(' ').map(Number);
      await mouse.click(x, y);
      // A film that has just changed its length has moved what is under the hand.
      if (length! < 1 || !(await run<boolean>(`studio().selectedElementId === 'index.html#${id}'`))) return;
      await run(`film.player.seek(${start! + length! * 0.4})`);
      await edit(`split ${id}`, () => keyboard.press('s'));
    },
    async remove() {
      const all = await places();
      if (all.length < 7) return;
      const { id, x, y } = oneOf(all);
      await mouse.click(x, y);
      await edit(`delete ${id}`, () => keyboard.press('Backspace'));
    },
    async duplicate() {
      const all = await places();
      if (all.length > 18) return;
      const { id, x, y } = oneOf(all);
      await mouse.click(x, y);
      await edit(`duplicate ${id}`, () => keyboard.press('Control+d'));
    },
    async moveTitle() {
      // The person waits for the picture of what they have done before they reach for something in it.
      await run('film.caughtUp()');
      await run(`film.player.seek(${oneOf([3, 8, 18])})`);
      await hands.painted();
      const title = await inPicture<{ id: string; x: number; y: number } | undefined>(`(() => {
        const seen = [...document.querySelectorAll('h1, h2')].filter((one) =>
          one.checkVisibility({ opacityProperty: true, visibilityProperty: true }));
        const { x, y, width, height } = seen[0]?.getBoundingClientRect() ?? {};
        return seen[0] && { x: x + width / 2, y: y + height / 2, id: seen[0].id };
      })()`);
      const { id, x = 0, y = 0 } = title ?? {};
      const film = (await page.locator('[data-film-box]').boundingBox())!;
      if (id === undefined || x < 100 || x > 1800 || y < 50 || y > 1000) return;
      await pull([film.x + (x / 1920) * film.width, film.y + (y / 1080) * film.height], [40 + random() * 30, -20]);
      log.push(`move title ${id}`);
      await see(() => run(`studio().stageSelection?.id === '${id}'`));
      done.push({});
      undone.length = 0;
    },
    undo: () => step('undo', 'Control+z', done, undone, 0),
    redo: () => step('redo', 'Control+Shift+z', undone, done, 1),
  };

  const bag = Object.entries(WEIGHTS).flatMap(([kind, weight]) => Array<Kind>(weight).fill(kind as Kind));
  for (let number = 1; number <= count; number += 1) {
    await acts[oneOf(bag)]();
    await setTimeout(random() * 60);
    if (number % STRETCH === 0 || number === count) await check();
  }

  // All of it can be taken back, as fast as the key is pressed.
  const number = done.length;
  for (let left = number; left > 0; left -= 1) await keyboard.press('Control+z');
  let left = number;
  while (left > 0) {
    const before = left;
    await see(async () => (left = (await steps()) - stepsBefore) < before);
    if (left === before) break;
  }
  await hands.rest();
  if ((await hands.read()) !== textBefore) wrong.push(`${number} steps were taken back, and the file is another one`);
  return wrong;

  async function check() {
    const tell = (what: string, is: Clips, isWanted: Clips) => {
      for (const id of Object.keys({ ...is, ...isWanted }))
        if (!isNear(is[id], isWanted[id])) wrong.push(`${what}, ${id}: ${is[id]} instead of ${isWanted[id]}`);
    };
    const before = wrong.length;
    await hands.rest();
    tell('on the timeline', await clips(), wanted);
    const [isSteps, isRunning] = [await steps(), await pictureOf()];
    if (isSteps - stepsBefore !== done.length)
      wrong.push(`${isSteps - stepsBefore} steps in the history instead of ${done.length}`);

    // What the file says is what a film shows that is loaded anew.
    await run('film.picture.reload()');
    await hands.rest();
    tell('in the file', await clips(), wanted);
    tell('in the running film', isRunning, await pictureOf());
    const notices = await page.locator('[data-notice] [role=alert]').allInnerTexts();
    wrong.push(...notices.map((words) => `told: ${words}`));
    if (wrong.length > before) wrong.push(...log);
    log.length = 0;
  }

  /** How long the film is, where each part of it is on the screen, and what that says. */
  async function pictureOf(): Promise<Clips> {
    const parts = await inPicture<Clips>(`Object.fromEntries(
      [...document.querySelectorAll('[data-vna-id]')]
        .filter((one) => one.checkVisibility({ visibilityProperty: true }))
        .map((one) => {
          const { x, y, width, height } = one.getBoundingClientRect();
          const words = one.children.length > 0 ? '' : one.textContent.trim();
          return [one.id || one.dataset.vnaId, [x, y, width, height].map(Math.round).join(' ') + words];
        }),
    )`);
    return { ...parts, length: await run<string>('film.player.store.getState().duration.toFixed(2)') };
  }
}

const isSame = (one: Clips, other: Clips) =>
  Object.keys({ ...one, ...other }).every((id) => isNear(one[id], other[id]));

/** Hundredths may be rounded another way. */
function isNear(one: string | undefined, other: string | undefined): boolean {
  if (one === undefined || other === undefined) return one === other;
  const [parts, others] = [one.split(' '), other.split(' ')];
  return parts.every((part, at) => part === others[at] || Math.abs(Number(part) - Number(others[at])) < 0.015);
}

function apply(clips: Clips, done: Done, side: 0 | 1): Clips {
  const now = Object.entries({
    ...clips,
    ...Object.fromEntries(Object.entries(done).map(([id, to]) => [id, to[side]])),
  });
  return Object.fromEntries(now.flatMap(([id, one]) => (one === undefined ? [] : [[id, one]])));
}
