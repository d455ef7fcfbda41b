import { expect, test } from 'vitest';
import { createCompositionSession } from './compositionSession.ts';
import type { SessionOperation } from './operations.ts';

/** Odd but legal, so that whatever is written anew shows. */
const FILM = `<!doctype html>
<div data-composition-id=film  data-duration="9" ><!-- it's "one" -->
  <p id=a class='x' data-start=1>One &amp; two<br></p>
  <img id="b" src="a?x=1&y=2" style="color:red;;top : 1px">
</div>
<script>
  const tl = gsap.timeline(); // stays
  tl.to('#a', { x: 1, duration: 2 }, 1)
  window.__timelines = { film: tl };
</script>`;

const style = (id: string, property: string, value: string | null): SessionOperation => ({
  type: 'change-elements',
  changes: [{ target: { id }, operations: [{ type: 'inline-style', property, value }] }],
});
const animate = (x: number): SessionOperation => ({
  type: 'change-animations',
  mutations: [{ type: 'update-property', animationId: '#a-to-1', property: 'x', value: x }],
});

test('all operations can be undone to the first letter and redone to the last', () => {
  let seed = 7;
  const next = (below: number) => (seed = (seed * 16807) % 2147483647) % below;
  const kinds: ((at: number) => SessionOperation)[] = [
    (at) => style('a', ['left', 'top', 'color'][at % 3]!, `${at}px`),
    (at) => style('b', ['top', 'color'][at % 2]!, at % 4 ? null : 'blue'),
    animate,
    (at) => ({ type: 'change-elements', changes: [{ target: { id: 'a' }, operations: [], timing: { start: at } }] }),
    (at) => ({
      type: 'change-animations',
      mutations: [{ type: 'add', targetSelector: '#b', method: 'to', position: at, properties: { y: at } }],
    }),
  ];
  const session = createCompositionSession(FILM);
  expect(session.serialize()).toBe(FILM);
  for (let count = 0; count < 90; count += 1) session.dispatch(kinds[next(kinds.length)]!(next(1000)));
  const last = session.serialize();
  while (session.undo());
  expect(session.serialize()).toBe(FILM);
  while (session.redo());
  expect(session.serialize()).toBe(last);
});

test('a batch is one change; one that fails has never been', () => {
  const session = createCompositionSession(FILM);
  const heard: string[][] = [];
  session.onChange(({ operations }) => heard.push([...operations]));
  session.batch(() => {
    session.dispatch(style('a', 'top', '1px'));
    session.dispatch(animate(5));
  });
  const after = session.serialize();
  expect(() =>
    session.batch(() => {
      session.dispatch(style('a', 'top', '2px'));
      session.dispatch(animate(6));
      session.dispatch(style('nobody', 'top', '2px'));
    }),
  ).toThrow('made by the film’s script');
  expect(session.serialize()).toBe(after);
  expect(heard).toEqual([['change-elements', 'change-animations']]);
  session.undo();
  expect(session.serialize()).toBe(FILM);
});

test('a value that is drawn is one step, however often it was set; what comes later is another', () => {
  let time = 0;
  const session = createCompositionSession(FILM, { now: () => time });
  for (const [at, top] of [0, 200, 400, 900].entries()) {
    time = top;
    session.dispatch(style('a', 'top', `${at}px`), { key: 'top' });
  }
  session.undo();
  expect(session.serialize()).toContain('top: 2px');
  session.undo();
  expect(session.serialize()).toBe(FILM);
});
