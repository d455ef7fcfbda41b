/*
 * Tests the composition session on one small film: operations go in, and the tests look at the
 * text, the patches, the overrides and the events that come out. Two measures are used. Where the
 * text itself must survive, as after undo, strings are compared exactly; where two ways only have
 * to lead to the same page, stateOf compares elements and variables. The tests share FILM and a
 * few builders of operations, while each opens sessions of its own, so none depends on another's
 * changes.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { createCompositionSession, editComposition } from './compositionSession.ts';
import { domEditToSessionOps } from './domEdits.ts';
import { setCompositionLook } from './look.ts';
import type { SessionOperation } from './operations.ts';
import { overrideKeyOf, pathOfOverrideKey, type SessionPatch } from './patchPaths.ts';

/** Odd but legal, so that whatever is written anew shows. */
const FILM = `<!doctype html>
<style>/* it's */ .x { top: 0 }</style>
<div data-vna-id=r data-composition-id=film data-width=640  data-duration="9"
  data-composition-variables='[{"id":"look","type":"enum","default":"day","options":[{"value":"night"}]},{"id":"accent","type":"color","default":"red"}]'><!-- it's "one" -->
  <p data-vna-id=a id=a class='x' data-start=1 data-duration=2>One &amp; two</p>
  <img data-vna-id=b id="b" src="a?x=1&y=2" style="color:red;;top : 1px">
  <video data-vna-id=v src=t.mp4 data-start=2 data-duration=4 data-link=l data-sync-origin=l></video>
  <audio data-vna-id=s src=t.mp4 data-start=3 data-duration=3 data-link=l data-sync-origin=l></audio>
  <div data-vna-id=h data-composition-id=intro><i data-vna-id=a id=star-1 data-var-text=name style="top:var(--accent)">Hi</i></div>
</div>
<script>
  const tl = gsap.timeline(); // stays
  tl.addLabel('go', 2);
  tl.to('#a', { x: 1, duration: 2 }, 1)
  for (const n of [1]) document.querySelector('#star-' + n).hidden = false;
  window.__timelines = { film: tl };
</script>`;

const style = (target: string, name: string, value: string | null): SessionOperation => ({
  type: 'setStyle',
  target,
  styles: { [name]: value },
});
/**
 * The id is made of what the tween in FILM says: target #a, method to, position 1. Changing that
 * line of FILM means changing the id here and in the tables below.
 */
const animate = (x: number): SessionOperation => ({
  type: 'setGsapTween',
  animationId: '#a-to-1',
  properties: { properties: { x } },
});
/**
 * Reads the text through a fresh session, so differences in spacing or quoting do not count.
 */
const stateOf = (html: string) => {
  const session = createCompositionSession(html);
  return { elements: session.getElements(), variables: session.getVariableDeclarations() };
};

test('200 operations are undone to the first letter and redone to the last; their overrides give the same page', () => {
  // A fixed seed makes each run of the test draw the same operations, so a failure can be
  // repeated.
  let seed = 7;
  // The kind is drawn before its number. The seed first becomes 7 * 16807 = 117649, which picks
  // kind 9 of the ten; the next draw is 1977326743, so the first operation sets the width to 743 +
  // 1 = 744.
  const next = (below: number) => (seed = (seed * 16807) % 2147483647) % below;
  const kinds: ((at: number) => SessionOperation)[] = [
    (at) => style('a', ['left', 'top', 'backgroundColor'][at % 3]!, `${at}px`),
    (at) => style('b', ['top', 'color'][at % 2]!, at % 4 ? null : 'blue'),
    animate,
    (at) => ({ type: 'setTiming', target: ['a', 'v'], start: at }),
    (at) => ({ type: 'setText', target: 'h/a', value: `<${at}>` }),
    (at) => ({ type: 'moveElement', target: 'b', x: at, y: 1 }),
    (at) => ({ type: 'addGsapTween', target: 'b', tween: { method: 'to', position: at, properties: { y: at } } }),
    (at) => ({ type: 'setVariableValue', id: 'accent', value: `#${at}` }),
    (at) => ({ type: 'setClassStyle', selector: '.x', styles: { left: `${at}px` } }),
    (at) => ({ type: 'setCompositionMetadata', width: at + 1 }),
  ];
  // The limit equals the number of operations, so history has room for a step of each and undo can
  // lead back to the very start.
  const session = createCompositionSession(FILM, { limit: 200 });
  for (let count = 0; count < 200; count += 1) session.dispatch(kinds[next(kinds.length)]!(next(1000)));
  const last = session.serialize();
  // Starts from the untouched film and gets nothing but the overrides, so they alone must carry
  // the result of all operations.
  const replayed = createCompositionSession(FILM, { overrides: session.getOverrides() });
  expect(stateOf(replayed.serialize())).toEqual(stateOf(last));
  // A session that is opened with overrides has no history.
  expect(replayed.history).toBeUndefined();
  // The loop has no body: undo is called until it answers that nothing was left to undo.
  while (session.history!.undo());
  expect(session.serialize()).toBe(FILM);
  while (session.history!.redo());
  expect(session.serialize()).toBe(last);
});

test.each(['launch/index.html', 'launch/compositions/timetable.html', 'talk/index.html'])(
  '%s keeps its bytes',
  (file) => {
    // The path is relative, so the test has to run from the directory that holds dev.
    const html = readFileSync(`dev/films/${file}`, 'utf8');
    // The operation aims at an element that does not exist, so any difference would come from
    // reading and writing alone.
    expect(editComposition(html, (session) => session.dispatch(style('nobody', 'top', '0')))).toBe(html);
  },
);

// Each row gives the patch paths in their exact order and a piece of the text that results. Moving
// v from 2–6 to 3–8 takes its linked audio along: s moves from 3–6 to 4–8, hence start 4 and
// duration 4. Slipping s leaves it at 3, one second after v begins, and so starts its media at 1.
test.each<{ operation: SessionOperation; paths: string[]; holds: string | RegExp }>([
  { operation: style('h/a', 'color', 'red'), paths: ['/elements/h~1a/inlineStyles/color'], holds: 'color: red">Hi' },
  { operation: { type: 'removeElement', target: 'a' }, paths: ['/elements/a', '/script/gsap'], holds: /^(?![^]*#a')/ },
  {
    operation: { type: 'removeElement', target: 'h' },
    paths: ['/elements/h'],
    holds: '<div style="display: none" data-hidden=""><i id="star-1"',
  },
  {
    operation: { type: 'setTiming', target: 'v', start: 3, end: 8 },
    paths: ['v/timing/start', 'v/timing/duration', 's/timing/start', 's/timing/duration'].map(
      (one) => `/elements/${one}`,
    ),
    holds: /data-vna-id=s src=t.mp4 data-start="4" data-duration="4"/,
  },
  {
    operation: { type: 'syncElement', target: 's', mode: 'slip' },
    paths: ['/elements/s/attributes/data-media-start'],
    holds: 'data-media-start="1"',
  },
  {
    operation: { type: 'reorderElements', entries: [{ target: 'b', index: 0 }] },
    paths: ['b', 'a', 'b', 'a'].map((id) => `/elements/${id}`),
    holds: /<img[^>]*>\n {2}<p/,
  },
  {
    operation: { type: 'setHold', target: 'b', hold: { start: 1, end: 2, fill: 'loop' } },
    paths: ['start', 'end', 'fill'].map((field) => `/elements/b/hold/${field}`),
    holds: 'data-hold-fill="loop"',
  },
  {
    operation: { type: 'setCompositionMetadata', duration: 4 },
    paths: ['/metadata/duration'],
    holds: 'data-width=640  data-duration="4"',
  },
  {
    operation: { type: 'declareVariable', declaration: { id: 'name', type: 'string', label: 'Name', default: 'Ada' } },
    paths: ['/elements/r/inlineStyles/--name', '/variableDeclarations/name', '/variables/name'],
    holds: '--name: Ada',
  },
  {
    operation: { type: 'setVariableValue', id: 'accent', value: "It's :(" },
    paths: ['/elements/r/inlineStyles/--accent', '/variableDeclarations/accent', '/variables/accent'],
    holds: `style="--accent: &quot;It's :(&quot;"`,
  },
  {
    operation: { type: 'setGsapTween', animationId: '#a-to-1', properties: { yoyo: true } },
    paths: ['/script/gsap'],
    holds: 'yoyo: true',
  },
])('$operation.type tells what it did, and its patches lead there and back', ({ operation, paths, holds }) => {
  const session = createCompositionSession(FILM);
  const { forward, inverse } = session.dispatch(operation);
  expect(forward.map(({ path }) => path)).toEqual(paths);
  expect(session.serialize()).toMatch(holds);
  // The forward patches, applied to a second copy of the film, have to give the same page as the
  // operation itself.
  expect(stateOf(editComposition(FILM, (other) => other.applyPatches(forward)))).toEqual(stateOf(session.serialize()));
  // The last patch is taken back first, since a later one may build on an earlier one.
  session.applyPatches(inverse.toReversed());
  expect(stateOf(session.serialize())).toEqual(stateOf(FILM));
});

// The third operation of each batch fails after two good ones, so there is something to take back.
// Shortening v to 0.5 would end it at 2.5, before its audio starts at 3. The type constructor is a
// name that plain objects inherit, so a bare lookup in a table of operations would find something
// under it.
test.each<[SessionOperation, string]>([
  [{ type: 'setAttribute', target: 'a', name: 'ONCLICK', value: 'x' }, 'event-handler attributes ("ONCLICK")'],
  [{ type: 'setAttribute', target: 'a', name: 'data-start', value: '1' }, 'is a reserved composition attribute'],
  [{ type: 'setAttribute', target: 'b', name: 'src', value: ' java\tscript:x' }, 'unsafe URI value for "src"'],
  [{ type: 'setAttribute', target: 'b', name: 'x onload', value: 'x' }, 'is no name of an attribute'],
  [{ type: 'setTiming', target: 'v', duration: 0.5 }, 'Linked audio would start after the new end.'],
  [{ type: 'syncElement', target: 'a', mode: 'move' }, 'a has no source partner (data-sync-origin)'],
  [{ type: 'updateArcSegment', animationId: '#a-to-1', segmentIndex: 0, update: {} }, 'has no enabled arc path.'],
  [
    { type: 'addGsapKeyframe', animationId: '#a-to-1', position: 5, value: { x: NaN } },
    'unsafe values: add-keyframe.properties.x',
  ],
  [{ type: 'constructor' } as never, 'Unknown operation'],
])('a batch with %j has never been', (third, sentence) => {
  const session = createCompositionSession(FILM);
  const heard: string[] = [];
  for (const name of ['patch', 'change'] as const) session.on(name, () => heard.push(name));
  const operations = [style('a', 'top', '2px'), animate(6), third];
  // Here dispatch is passed on without its session, so it has to work unbound.
  expect(() => session.batch(() => operations.map(session.dispatch))).toThrow(sentence);
  // Text, events and overrides are checked together: a batch that fails must leave no trace in any
  // of them.
  expect([session.serialize(), heard, session.getOverrides().size]).toEqual([FILM, [], 0]);
});

test('a batch is one event of its outermost origin; what changes nothing is no patch', () => {
  const session = createCompositionSession(FILM);
  const heard: unknown[] = [];
  session.on('patch', ({ origin, opTypes }) => heard.push([origin, ...opTypes]));
  session.on('change', () => heard.push('change'));
  // The tween is changed twice around a style, yet each type is expected once, in the order of
  // first use. This inner batch names no origin, so stage from the outer one holds.
  const inner = () => session.batch(() => [animate(5), style('a', 'top', '1px'), animate(6)].map(session.dispatch));
  session.batch(inner, { origin: 'stage' });
  // The parent does not exist, so no second patch event is expected; change is heard twice in all.
  session.dispatch({ type: 'addElement', parent: 'nobody', index: 0, html: '<p></p>' });
  expect(heard).toEqual([['stage', 'setGsapTween', 'setStyle'], 'change', 'change']);
});

// The two elements stand between pieces of text, so counting elements alone would not find their
// places again.
test('what is taken out from among words comes back to its place there', () => {
  const line = '<p data-vna-id=p>One <b data-vna-id=b>two</b> three <i data-vna-id=i>four</i> five</p>';
  const session = createCompositionSession(line);
  const back: SessionPatch[] = [];
  session.on('patch', ({ inversePatches }) => back.push(...inversePatches));
  // Taken out from back to front, in one batch.
  session.batch(() => ['i', 'b'].map((id) => session.removeElement(id)));
  expect(session.serialize()).toBe('<p data-vna-id=p>One  three  five</p>');
  // These patches are applied in the order in which the event gave them, unlike the inverse ones
  // of a single dispatch, which are reversed above.
  session.applyPatches(back);
  expect(session.serialize()).toBe(line);
});

test('an added element runs no code; a removed one takes its overrides along', () => {
  const session = createCompositionSession(FILM);
  const { meta } = session.dispatch({ type: 'addElement', parent: 'h', index: 0, html: '<b onclick="x()">New</b>' });
  // The new id is local to its composition, so h/ is put before it. Empty attributes show that
  // onclick was dropped.
  expect(session.getElement(`h/${meta!.newId}`)).toMatchObject({ text: 'New', attributes: {} });
  session.select(['h', 'h/a']);
  // Gives both h and h/a an override; after the removal only the null for h may remain, and
  // nothing for the element inside it.
  session.selection().setStyle({ color: 'red' });
  session.removeElement('h');
  expect([...session.getOverrides()]).toEqual([['h', null]]);
});

test('of two things with one id the meant one goes, and the other goes on moving', () => {
  // The image now shares the id a with the paragraph, and only data-vna-id tells them apart.
  const session = createCompositionSession(FILM.replace('id="b"', 'id="a"'));
  session.dispatch({ type: 'removeElement', target: { id: 'a', vnaId: 'b' } });
  // The tween must stay because the paragraph still answers to #a.
  expect(session.serialize()).toMatch(/One &amp; two[^]*tl\.to\('#a'/);
  expect(session.getElement('b')).toBeNull();
});

test('like changes close together are one step; an untracked change between steps stays', () => {
  // The session reads this variable as its clock, so the test sets the time without waiting.
  let time = 0;
  const session = createCompositionSession(FILM, { now: () => time, trackedOrigins: ['local'] });
  // Here at is the position in the list and becomes the value, while top is the time. The values
  // 0px, 1px and 2px come 200 ms apart and merge into one step; 3px comes 500 ms later and starts
  // a second.
  for (const [at, top] of [0, 200, 400, 900].entries()) {
    time = top;
    session.dispatch(style('a', 'top', `${at}px`));
  }
  // Takes back only the step made at 900, so 2px is left.
  session.history!.undo();
  expect(session.serialize()).toContain('top: 2px');
  // The origin agent is not among the tracked ones, so this makes no step of its own.
  session.batch(() => session.element('a').setText('Theirs'), { origin: 'agent' });
  // Takes back the three merged changes at once and must leave the foreign text in place.
  session.history!.undo();
  expect(session.getElement('a')).toMatchObject({ text: 'Theirs', inlineStyles: {} });
  expect(session.history!.canUndo()).toBe(false);
});

test('changes of one turn are one guarded write; a failed one is told, and the next goes on from the disk', async () => {
  const writes: [string, boolean][] = [];
  const errors: string[] = [];
  const write = async (path: string, _html: string, expected: string) => {
    // The length after push is 1 for the first write only, so that one fails and the second
    // succeeds.
    if (writes.push([path, expected === FILM]) === 1) throw new Error('full');
  };
  const session = createCompositionSession(FILM, { persist: { write, flush: async () => {} } });
  session.on('persist:error', ({ error }) => errors.push(error.message));
  // Three changes without an await between them belong to one turn and are expected as one write.
  for (const x of [2, 3, 4]) session.dispatch(animate(x));
  await session.flush();
  session.dispatch(animate(5));
  await session.flush();
  // Both writes expect FILM on the disk: the first one failed, so its text never became the basis
  // of the second.
  expect([writes, errors]).toEqual([Array(2).fill(['composition.html', true]), ['full']]);
});

test('a session tells times, labels, animations and which variables are used', () => {
  const session = createCompositionSession(FILM);
  // The element lasts from 1 to 1 + 2 = 3, and the label go at 2 falls inside that span.
  expect(session.getElementTimings().get('a')).toEqual({ enterAt: 1, exitAt: 3, labels: ['go'] });
  expect(session.getElement('a')).toMatchObject({ start: 1, duration: null, animationIds: ['#a-to-1'] });
  // FILM reads name through data-var-text without declaring it, so it is both used and undeclared.
  // It declares look but reads it nowhere, while accent, read through var(--accent), is not listed
  // as unused.
  expect(session.getVariableUsage()).toEqual({
    usedIds: ['name'],
    unusedDeclarations: ['look'],
    undeclaredReads: ['name'],
    scanIncomplete: false,
  });
});

// In a path, ~1 stands for a slash inside one part, so the id a/b becomes a~1b. An attribute name
// keeps its ~1 as written. Keys with an unknown field, or with a dot in the element's id, have no
// path.
test.each([
  ['a/b.attr.x~1y', '/elements/a~1b/attributes/x~1y'],
  ['a/b', '/elements/a~1b'],
  ['a.text', '/elements/a/text'],
  ['varDecl.a.b', '/variableDeclarations/a.b'],
  ['style.css', '/style/css'],
  ['a.timing.speed', null],
  ['a.b.style.top', null],
])('the key %s is the path %s', (key, path) => {
  expect(pathOfOverrideKey(key)).toBe(path);
  // Only keys that have a path can be turned back, and each must come back letter for letter.
  if (path) expect(overrideKeyOf(path)).toBe(key);
});

test('changes of one element become one restyle, then the rest in order', () => {
  const operations = domEditToSessionOps('a', [
    { type: 'text-content', property: '', value: null },
    { type: 'inline-style', property: 'rotate', value: '1deg' },
    { type: 'attribute', property: 'track-index', value: '3' },
    { type: 'inline-style', property: 'rotate', value: '2deg' },
    { type: 'html-attribute', property: 'alt', value: 'x' },
  ]);
  // Five edits give four operations: the two rotations become one with the last value and move to
  // the front, ahead of the text that came first. The track index arrives as the string 3 and
  // leaves as a number.
  expect(operations).toMatchObject([{ styles: { rotate: '2deg' } }, { value: '' }, { trackIndex: 3 }, { name: 'alt' }]);
});

test('a look is one that the composition offers, and brings its own accent', () => {
  expect(stateOf(setCompositionLook(FILM, 'night')).variables.map((one) => one.default)).toEqual(['night', '']);
  // In FILM the options of look list night alone, so noon is refused.
  expect(() => setCompositionLook(FILM, 'noon')).toThrow('That look is not available in this composition.');
});
