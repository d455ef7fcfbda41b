/*
 * Compiles small films in which two hosts mount the same scene, runs the result in jsdom with the
 * real GSAP, and looks at what the scripts did. play does the compiling and running, while host
 * and scene write the markup. Film and scene use the same class and id on purpose, so a lookup
 * that leaves its mount finds a wrong element. The tests read the timelines the scripts
 * registered, the values they noted down and the errors they raised.
 */
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { JSDOM, VirtualConsole } from 'jsdom';
import { expect, onTestFinished, test } from 'vitest';
import { compilePage } from './compilePage.ts';

const library = await readFile(createRequire(import.meta.url).resolve('gsap/dist/gsap.min.js'), 'utf8');

/** Runs a compiled film and answers its window, and what its scripts complained of. */
async function play(scene: string, hosts: string) {
  // The paragraph outside the composition is the bait: an unscoped ".t" or "#t" would reach it
  // first.
  const film = `<head><script>${library}</script></head><p class="t" id="t">film</p>
    <div data-composition-id="main">${hosts}</div><script>window.__timelines.main = gsap.timeline({ paused: true })</script>`;
  // Whatever path is asked for, the answer is the one scene.
  const { html } = await compilePage(film, { readText: async () => scene }, { runtimeScript: '' });
  const complaints: string[] = [];
  const virtualConsole = new VirtualConsole();
  // An error that a mount catches is logged through console.error and arrives here; one that
  // nothing catches arrives as a jsdomError.
  virtualConsole.on('error', (...parts) => complaints.push(parts.join(' ')));
  virtualConsole.on('jsdomError', ({ message }) => complaints.push(message));
  const { window } = new JSDOM(html, {
    url: 'http://localhost/',
    runScripts: 'dangerously',
    pretendToBeVisual: true,
    virtualConsole,
    // The mount script calls CSS.escape, so it has to exist before the first script runs.
    // Returning the text as it is will do, as the ids in these films need no escaping.
    beforeParse: (page) => void Object.assign(page, { CSS: { escape: (text: string) => text } }),
  });
  // Closing the window stops its timers, which would otherwise go on after the test.
  onTestFinished(() => window.close());
  return { window: window as unknown as ScenePage, complaints };
}

interface Timeline {
  getChildren: () => { targets: () => Element[]; vars: Record<string, unknown> }[];
}
type ScenePage = Window & { __timelines: Record<string, Timeline>; notes?: unknown[] };

/**
 * Both hosts ask for the same composition id, which forces the numbering, and differ only in their
 * own id and the name they pass.
 */
const host = (id: string, name: string) =>
  `<div id="${id}" data-composition-src="a.html" data-composition-id="card" data-variable-values='{"name":"${name}"}'></div>`;
/**
 * The default "?" would show up in the notes if a host's value did not arrive.
 */
const scene = (script: string, type = '') => `
  <div data-composition-id="card" data-composition-variables='[{"id":"name","type":"string","label":"","default":"?"}]'>
    <i class="t" id="t">scene</i></div><script ${type}>${script}</script>`;

// Each row puts exactly two targets into the timeline, which the count below relies on. The
// gsap.set in the first row goes to the library and is not among them.
test.each([
  ['a selector', 'tl.to(".t", { x: 1 }); tl.from(["#t"], { y: 1 }); gsap.set("i", {})'],
  ['elements', 'tl.to(document.querySelectorAll(".t"), {}); tl.to(document.getElementById("t"), {})'],
  ['its own id', `tl.to('[data-composition-id="card"] .t', {}).to("[data-composition-id=card] i", {})`],
  ['the library', 'gsap.utils.toArray(".t").forEach((one) => tl.to(one, {})); tl.to(gsap.utils.toArray(".t"), {})'],
  ['what is the page to it', 'tl.to("body .t", {}); tl.to(document.body.querySelector(".t"), {})'],
  ['a timeline that comes later', 'Promise.resolve().then(() => { tl.to(".t", {}); tl.to("#t", {}); })'],
])('scripts of a mount reach it alone by %s', async (_, body) => {
  const { window, complaints } = await play(
    scene(
      `window.__timelines = window.__timelines || {}; const tl = gsap.timeline({ paused: true }); ${body}; window.__timelines["card"] = tl;`,
    ),
    host('one', 'Ada') + host('two', 'Bob'),
  );
  // One row adds its tweens in a promise callback, which has to run before the timelines are read.
  await Promise.resolve();
  expect(complaints).toEqual([]);
  expect(Object.keys(window.__timelines).toSorted()).toEqual(['card-1', 'card-2', 'main']);
  // Mounts are numbered in page order, so card-1 belongs to host "one" and card-2 to host "two".
  for (const [number, id] of ['one', 'two'].entries()) {
    const targets = window.__timelines[`card-${number + 1}`]!.getChildren().flatMap((tween) => tween.targets());
    expect(targets).toHaveLength(2);
    for (const target of targets) expect(target.closest(`#${id}`)).not.toBeNull();
  }
});

test('what moves along a way follows that of its own mount', async () => {
  const { window } = await play(
    scene(`window.__timelines.card = gsap.timeline({ paused: true }).to(".t", { motionPath: { path: "#t", align: "#t" } })
      .to(".t", { motionPath: "#t" }).to(".t", { motionPath: "M0 0 L9 9" })`),
    host('one', 'Ada') + host('two', 'Bob'),
  );
  const ways = (name: string) => window.__timelines[name]!.getChildren().map((tween) => tween.vars.motionPath);
  // The film's own ".t" is a paragraph, so the second "i.t" is the one in the second mount.
  const [, own] = [...window.document.querySelectorAll('i.t')];
  // Selectors have become elements of the mount, while path data, which starts with neither "#"
  // nor ".", is passed on as written.
  expect(ways('card-2')).toEqual([{ path: own, align: own }, own, 'M0 0 L9 9']);
});

test('a scene may write all its timelines at once, and its defaults are its own', async () => {
  const { window } = await play(
    scene(
      'gsap.defaults({ duration: 9 }); window.__timelines = { card: gsap.timeline({ paused: true }).to(".t", {}) }',
    ),
    host('one', 'Ada') + host('two', 'Bob'),
  );
  // Assigning a whole new object must merge into the shared timelines; if it replaced them, "main"
  // and the first mount's entry would be gone.
  expect(Object.keys(window.__timelines).toSorted()).toEqual(['card-1', 'card-2', 'main']);
  // 0.5 is GSAP's own default duration, back in place after each mount had set 9.
  expect((window as unknown as { gsap: { defaults: () => object } }).gsap.defaults()).toMatchObject({ duration: 0.5 });
});

test('each mount has its own variables, and one that fails does not stop the others', async () => {
  // The name top is not among those a mount is given, so it leads to the real window, where both
  // mounts can leave notes. Ada's mount runs first and throws, so Bob's notes show that the loop
  // went on.
  const { window, complaints } = await play(
    scene(
      'top.notes = [...(top.notes ?? []), getVariables().name, __vnaVariables.name]; if (getVariables().name === "Ada") nowhere();',
    ),
    host('one', 'Ada') + host('two', 'Bob'),
  );
  expect(window.notes).toEqual(['Ada', 'Ada', 'Bob', 'Bob']);
  expect(complaints).toHaveLength(1);
  // The message names the scene's id as its author wrote it, not the numbered one.
  expect(complaints[0]).toContain('[Vantora] composition script error: card ReferenceError');
});
