/*
 * Compiles small films held in strings and checks the page that comes out, mostly on its parsed
 * elements and otherwise on its raw text, where escapes and order count. A body goes through the
 * `compile` helper, which wraps it in the film's root, serves scene files from a record and parses
 * the compiled HTML again. Tests that need other options or their own lookup of files call
 * `compilePage` directly, and some check a neighbouring function such as `pinRootSizes` or
 * `isolateSubComposition`. The shared scene and the mount helper are plain strings, and each call
 * of `compile` gets its own budget, so no test depends on another's order.
 */
import { expect, test } from 'vitest';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { parseScript } from '../gsap/locateTweens.ts';
import { selectorInPage } from '../contract/idSelector.ts';
import { cutElement } from '../source/cutElement.ts';
import { filesAndFolders } from '../references/projectPaths.ts';
import { createRuntimeStartTimeResolver } from '../timing/startTimeResolver.ts';
import { compilePage } from './compilePage.ts';
import { isolateSubComposition } from './isolateScene.ts';
import { resolveTimelineLibraryRoot } from './libraryAddress.ts';
import { createRenderBudget } from './renderBudget.ts';
import { pinRootSizes } from './repairPage.ts';

/**
 * Several tests match parts of this scene literally, so an edit here reaches far. The class `card`
 * stands on the root itself and in a descendant selector, the gradient is reached only through its
 * id, the picture's address is relative to `scenes/`, and the title starts one second into the
 * scene. Another test inserts markup before the first `<img`.
 */
const CARD = `<head><style>body { color: red } body::before { top: 0 } .card, .card .title { color: blue } #glow { opacity: 1 }</style></head>
<div class="card" data-composition-id="card" data-start="0" data-duration="3"
  data-composition-variables='[{"id":"name","type":"string","label":"Name","default":"nobody"}]'>
  <p class="title" data-var-text="name" data-start="1"></p><img src="../pictures/a.png">
  <svg><linearGradient id="glow"></linearGradient><rect fill="url(#glow)"></rect></svg>
</div><script>window.__timelines["card"] = gsap.timeline();</script>`;

/**
 * All mounts share the composition id `card` and differ only in their own id and start, which is
 * what forces the compiler to tell them apart. `more` goes into the tag unescaped, so JSON values
 * must be wrapped in single quotes by the caller.
 */
const mount = (id: string, start: number, more = '') =>
  `<div id="${id}" data-composition-id="card" data-composition-src="scenes/card.html" data-start="${start}" ${more}></div>`;

/**
 * A path that is not in `files` reads as null, which stands for a missing file, and every medium
 * is ten seconds long. The project has no `has`, so addresses are resolved here without knowing
 * which files exist; tests about that pass their own project to `compilePage`.
 */
async function compile(body: string, files: Record<string, string> = { 'scenes/card.html': CARD }, mounts = 2_000) {
  const project = { readText: async (path: string) => files[path] ?? null, probeSeconds: async () => 10 };
  const budget = createRenderBudget({ bytes: 1e6, mounts, elements: 1e4 });
  const html = `<div data-composition-id="main">${body}</div>`;
  const compiled = await compilePage(html, project, { runtimeScript: '/* runtime */', budget });
  return { ...compiled, page: new HtmlDocument(compiled.html) };
}

test('two mounts of one scene have their own time, words, timeline and picture parts', async () => {
  const { page, problems } = await compile(mount('a', 2, `data-variable-values='{"name":"Ada"}'`) + mount('b', 6));
  const resolver = createRuntimeStartTimeResolver({ documentRef: page });
  const titles = page.querySelectorAll('.title');

  expect(problems).toEqual([]);
  // The title's own start of 1 counts from its mount: 2 + 1 = 3 and 6 + 1 = 7. The second mount
  // gives no name, so it shows the default of the variable.
  expect(titles.map((title) => [title.textContent, resolver.resolveStartForElement(title)])).toEqual([
    ['Ada', 3],
    ['nobody', 7],
  ]);
  const roots = page.querySelectorAll('[data-composition-file]');
  expect(roots.map((root) => root.getAttribute('data-composition-id'))).toEqual(['card-1', 'card-2']);
  const fills = page.querySelectorAll('rect').map((shape) => shape.getAttribute('fill')!);
  expect(new Set(fills).size).toBe(2);
  // `slice(5, -1)` cuts `url(#` and the closing bracket, which leaves the bare id. Differing fills
  // alone would not do: each must also lead to a gradient that exists, so the id and its
  // references have to be renamed together.
  for (const fill of fills) expect(page.getElementById(fill.slice(5, -1))?.tagName).toBe('linearGradient');
  expect(page.querySelector('img')?.getAttribute('src')).toBe('pictures/a.png');
});

// An inline custom property outranks one from a style sheet rule, so the defaults must leave the
// `style` attribute or the mount's red would lose to blue. The ordinary declarations `top` and
// `left` stay where they were. `It's` comes out quoted because a lone apostrophe would open a
// string in CSS.
test('a value that a mount gives holds over the default that the editor has written into the scene', async () => {
  const card = `<div data-composition-id="card" style="top: 0; --tint: blue; --says: It's; left: 0"
    data-composition-variables='[{"id":"tint","type":"color","default":"blue"},{"id":"says","type":"string","default":"It&#39;s"}]'></div>`;
  const { html } = await compile(mount('a', 0, `data-variable-values='{"tint":"red"}'`), { 'scenes/card.html': card });
  expect(html).toMatch(/\{ --tint: red; --says: "It's"; \}[^]*style="top: 0; left: 0"/);
});

test('a page beside the film is loaded from the project’s folder as well', async () => {
  const options = { path: 'boards/plan.html', runtimeScript: '' };
  const has = filesAndFolders(['boards/stills/a.png', 'assets/b.png']);
  const page = '<div data-composition-id="plan"><img src="stills/a.png"><img src="../assets/b.png"></div>';
  const { html } = await compilePage(page, { readText: async () => null, has }, options);
  const addresses = new HtmlDocument(html).querySelectorAll('img').map((image) => image.getAttribute('src'));
  expect(addresses).toEqual(['boards/stills/a.png', 'assets/b.png']);
});

// The id stands three times: in the film, in scene a and in scene b, which a mounts. The film's
// keeps its name and the later ones get the composition id as a suffix, while `root` is still free
// when a comes and is changed only in b. The umlaut makes sure that ids beyond ASCII are
// recognised in selectors too.
test('what the film or an outer scene says of an id does not hold for the same id in a scene', async () => {
  const scene = (id: string, more = '') =>
    `<style>#Titel-ä { top: 0 }</style><div id="root" data-composition-id="${id}"><b id="Titel-ä" data-start="1"></b>${more}</div>`;
  const inner = '<i data-composition-id="b" data-composition-src="b.html"></i>';
  const { page } = await compile(
    '<h1 id="Titel-ä"></h1><i data-composition-id="a" data-composition-src="a.html" data-start="Titel-ä"></i>',
    { 'a.html': scene('a', inner), 'b.html': scene('b') },
  );
  const ids = page.querySelectorAll('h1, b, [data-composition-file]').map(({ id }) => id);
  expect(ids).toEqual(['Titel-ä', 'root', 'Titel-ä--a', 'root--b', 'Titel-ä--b']);
  const [styles] = page.querySelectorAll('style[data-vna-mount="a"]').map(({ textContent }) => textContent);
  // The rule names both the written id and the renamed one, and the scope before it keeps the
  // film's own heading out of its reach.
  expect(styles).toContain('[data-composition-file="a.html"] :is(#Titel-ä, #Titel-ä--a) { top: 0 }');
  // Only the id selector is widened; `#x` inside the attribute's string is an address and has to
  // stay as it is.
  expect(selectorInPage('#Titel-ä > a[href="#x"]')).toBe(':is(#Titel-ä, [data-vna-first-id="Titel-ä"]) > a[href="#x"]');
});

test('the styles of a scene stay inside it, and reach its root', async () => {
  const { page } = await compile(mount('a', 0));
  const css = page.querySelector('style[data-vna-mount]')!.textContent;
  const scope = '[data-composition-file="scenes/card.html"]';
  expect(css).toContain(`${scope} { color: red } ${scope}::before { top: 0 }`);
  // A descendant selector cannot match the scope element itself, and the scene's root bears the
  // class `card`. So each selector that could begin at the root is written twice, once below the
  // scope and once joined to it.
  expect(css).toContain(`${scope} .card, .card${scope}, ${scope} .card .title, .card${scope} .title { color: blue }`);
});

// `S` stands for the scope selector, which the test puts in after compiling. Conditions on `html`
// or `body` that the scene's page meets fall away, such as `.dark` and `[lang]`, while the unmet
// `.on` stays. Lengths in rem are worked out from the scene's own root size: at 10px, -2rem
// becomes -20px and 1.5rem becomes 15px, since in the film rem would follow the film's root.
test.each([
  ['html, body { display: flex; color: red }', 'S, S { color: red }'],
  ['body.dark { color: red }', 'S { color: red }'],
  ['html { background: red; font-size: 62.5% }', 'S { background: red; font-size: 62.5%; isolation: isolate }'],
  [
    'html { font-size: 10px } p { position: fixed; margin: -2rem 1.5rem }',
    'S p { position: absolute; margin: -20px 15px }',
  ],
  ['body.on { color: red }', 'S.on { color: red }'],
  ['html[lang] body p { top: 0 }', 'S p { top: 0 }'],
  ['body > .card > p { top: 0 }', '.cardS > p { top: 0 }'],
  ['html > body::after { top: 0 }', 'S::after { top: 0 }'],
  ['.card.is-open p { top: 0 }', 'S .card.is-open p, .card.is-openS p { top: 0 }'],
])('%s of a scene’s own page reads %s in a film', async (css, scoped) => {
  const { page } = await compile(mount('a', 0), {
    'scenes/card.html': `<html lang="en"><style>${css}</style><body class="dark" style="left: 0; font: x"><svg id="s"><defs></defs></svg>
      <div class="card" data-composition-id="card"></div></body></html>`,
  });
  const scope = '[data-composition-file="scenes/card.html"]';
  const written = page
    .querySelector('style[data-vna-mount]')!
    .textContent.replaceAll(scope, 'S')
    .replaceAll(/\s+/g, ' ');
  expect(written).toContain(scoped);
  // Of the body's inline style the font reaches the scope, and the rule closes right after it, so
  // `left` is not carried along. The svg that stood beside the composition is expected inside it,
  // because what lies outside the root would otherwise be lost with the scene's page.
  expect(written).toContain('S { font: x }');
  expect(page.querySelector('.card > #s')).not.toBeNull();
});

// The two sheets import each other, so following each import without a memory would never end. The
// media block must hold nothing but the rule for `.b`, which shows that the way back to `card.css`
// was not taken again. The import in the comment is no import, and `dot.png` is resolved from the
// sheet's folder, not the scene's.
test('style sheets that a scene links to and imports come with it, each once', async () => {
  const { page } = await compile(mount('a', 0), {
    'scenes/card.html': '<link rel="stylesheet" href="look/card.css"><div data-composition-id="card"></div>',
    'scenes/look/card.css': '/* @import "no.css"; */ @import "../base.css" screen; .a { background: url(dot.png) }',
    'scenes/base.css': '@import url("look/card.css"); .b { top: 0 }',
  });
  const css = page.querySelector('style[data-vna-mount]')!.textContent;
  expect(css).toMatch(/no\.css"; \*\/ @media screen \{\s+\[[^\]]+\] \.b \{ top: 0 \}\s+\}/);
  expect(css).toContain('.a { background: url(scenes/look/dot.png) }');
});

test.each([
  { why: 'missing', files: {}, problem: 'The scene scenes/card.html is missing.' },
  { why: 'empty', files: { 'scenes/card.html': ' ' }, problem: 'The scene scenes/card.html is empty.' },
  {
    why: 'in itself',
    files: { 'scenes/card.html': `<div data-composition-id="card">${mount('x', 0)}</div>` },
    problem: 'scenes/card.html mounts itself, so it is left out there.',
  },
] as { why: string; files: Record<string, string>; problem: string }[])(
  'a scene that is $why is told, and the film still compiles',
  async ({ files, problem }) => {
    const { problems, html } = await compile(mount('a', 0), files);
    expect(problems).toEqual([problem]);
    expect(html).toContain('/* runtime */');
  },
);

test('two versions of the library are loaded once, from the app', async () => {
  const [old, now] = [
    'https://cdn.example/npm/gsap@3.12.5/dist/gsap.min.js',
    'https://cdnjs.example/ajax/libs/gsap/3.13.0/gsap.min.js',
  ];
  const film = `<script src="${now}" integrity="sha256-a"></script><div data-composition-id="main">${mount('a', 0)}</div>`;
  const scene = `<div data-composition-id="card" data-duration="3"></div><script src="${old}" integrity="sha256-b"></script>`;
  const options = { runtimeScript: '', libraryBase: '/vendor/gsap/' };
  const page = new HtmlDocument((await compilePage(film, { readText: async () => scene }, options)).html);
  // The whole tag is compared, so the `integrity` values must be gone as well: a hash made for
  // another copy would make the browser refuse the app's file.
  expect(page.querySelectorAll('script[src]').map((script) => script.outerHTML)).toEqual([
    '<script src="/vendor/gsap/gsap.min.js"></script>',
  ]);
  expect(page.getElementById('a')?.getAttribute('data-duration')).toBe('3');
});

test('media get their length from the file, at the speed they play, also where several have one id', async () => {
  const { page } = await compile(
    `<video id="a" src="a.mp4" data-start="1" data-media-start="4" data-playback-rate="2"></video>
     <audio id="a" src="a.mp3" data-start="2" data-duration="4"></audio><video data-media-start="12" src="b.mp4"></video>`,
  );
  const times = page
    .querySelectorAll('video, audio')
    .map((media) => [media.getAttribute('data-duration'), media.getAttribute('data-end')]);
  // The first has (10 - 4) / 2 = 3 seconds and ends at 1 + 3 = 4. The second keeps its written
  // length and ends at 2 + 4 = 6; it shares the id `a`, so a lookup by id would hand it the wrong
  // element's times. The third begins at second 12 of a ten-second file, and gets the full 10
  // rather than -2.
  expect(times).toEqual([
    ['3', '4'],
    ['4', '6'],
    ['10', '10'],
  ]);
});

test('one mount too many is refused', async () => {
  await expect(compile(mount('a', 0) + mount('b', 0), undefined, 1)).rejects.toMatchObject({
    details: { mounts: 2, exceeded: 'mounts' },
  });
});

test('full width means that of the film, whose size may bear its unit, and an id that styles speak of is given to what means it', async () => {
  const css =
    '[data-composition-id="main"] { width: 100%; max-width: 100%; height: 50% } [data-composition-id="intro"] {}';
  const { page } = await compile(`<style>${css}</style><p id="intro"></p><p id="intro-layer"></p>`);
  // The sizes are set on the compiled page and must be there before `pinRootSizes` runs, since the
  // pixel width comes from them. The unit is dropped from the attribute, and `height: 50%` stays
  // because only full width is pinned.
  page.querySelector('[data-composition-id="main"]')!.setAttribute('data-width', '1080px');
  page.querySelector('[data-composition-id="main"]')!.setAttribute('data-height', '1920');
  pinRootSizes(page);
  expect(page.querySelector('[data-composition-id="main"]')!.getAttribute('data-width')).toBe('1080');
  expect(page.querySelectorAll('style').map((style) => style.textContent)).toContain(
    css.replace('width: 100%; max-width: 100%', 'width: 1080px; max-width: 1080px'),
  );
  expect(page.getElementById('intro-layer')?.getAttribute('data-composition-id')).toBe('intro');
  expect(page.getElementById('intro')?.hasAttribute('data-composition-id')).toBe(false);
});

test('one scene can be looked at alone', async () => {
  const html = `<head><style>p {}</style></head><body><div data-composition-id="main" data-duration="9"><p>x</p>${mount('a', 4)}</div></body>`;
  // The path with a leading `./` has to find the mount that is written without it. The mount's
  // start of 4 gives way to 0, and the film's 9 seconds to the scene's 3. `CARD` has a paragraph
  // too, so finding none also shows that the scene's markup is not filled in at this step.
  const alone = new HtmlDocument(isolateSubComposition(html, './scenes/card.html', CARD)!);
  expect(alone.querySelectorAll('[data-start="0"][data-duration="3"]')).toHaveLength(2);
  expect(alone.querySelector('p')).toBeNull();
  expect(isolateSubComposition(html, 'scenes/other.html', CARD)).toBeNull();

  // The replacement touches only the first space, which puts the mark right behind the tag name of
  // the second mount. The mark is in the result only if that mount was chosen; an unknown id, or
  // none, falls back to the first.
  const twice = html.replace('</div></body>', `${mount('b', 6).replace(' ', ' data-vna-id="vna-2" ')}</div></body>`);
  const meant = (id?: string) => isolateSubComposition(twice, 'scenes/card.html', CARD, id)!.includes('vna-2');
  expect([meant('vna-2'), meant('vna-gone'), meant()]).toEqual([true, false, false]);
});

const card = (inside: string, more = '') => `<div data-composition-id="card" ${more}>${inside}</div>`;

test('a scene keeps its data, and its timeline runs for each mount though it stands in a file', async () => {
  const { page, html } = await compile(mount('a', 0) + mount('b', 3), {
    'scenes/card.html': `${card('')}<script type="application/json" class="rows">[1]</script>
      <script src="helpers.js"></script><script src="card.js"></script>`,
    'scenes/helpers.js': 'function help() {}',
    'scenes/card.js': '__timelines.card = gsap.timeline(); // </script>',
  });
  expect(page.querySelectorAll('[data-composition-file] > .rows')).toHaveLength(2);
  expect(page.querySelectorAll('script[src]').map((script) => script.getAttribute('src'))).toEqual([
    'scenes/helpers.js',
  ]);
  // The script that registers the timeline is taken into the page to run for both ids, whereas the
  // helper stays a linked file and is loaded once. Inside an inline script the text `</script>`
  // would end the element even in a comment, hence the backslash.
  expect(html).toMatch(/"card-1".+"card-2".+\n__timelines\.card = gsap\.timeline\(\); \/\/ <\\\/script>/);
});

test('a value that is none of the options gives way to the default, and the page says so', async () => {
  const tone = {
    id: 'tone',
    type: 'enum',
    label: 'Tone',
    default: 'calm',
    options: [{ value: 'calm', label: 'Calm' }],
  };
  const { page, html } = await compile(mount('a', 0, `data-variable-values='{"tone":"loud"}'`), {
    'scenes/card.html': card('<p data-var-text="tone"></p>', `data-composition-variables='${JSON.stringify([tone])}'`),
  });
  expect(page.querySelector('p')?.textContent).toBe('calm');
  expect(html).toContain('runtime_unknown_enum_value: card variable');
});

test('a text that a variable says keeps its lines, and gets those of its value', async () => {
  const lines = '<h2 data-var-text="name">No<br /><b>body</b></h2>';
  const film = (values: string) =>
    compile(mount('a', 0, values), { 'scenes/card.html': CARD.replace('<img', `${lines}<img`) });
  const said = async (values = '') => (await film(values)).page.querySelector('h2')?.innerHTML;
  // The value equals the heading's text once the line break is read as a space, so the markup
  // inside survives. A different value replaces it as plain text: its newline becomes a `<br>`,
  // and `&` and `<` are escaped.
  expect(await said(`data-variable-values='{"name":"No body"}'`)).toBe('No<br><b>body</b>');
  expect(await said(`data-variable-values='{"name":"A & B\\n<C>"}'`)).toBe('A &amp; B<br>&lt;C&gt;');
});

// A value that reads as CSS goes in bare, and others become strings. Without the quotes the third
// would close the rule at its brace and start one of its own.
test.each([
  ['rgb(0 0 0 / 50%)', 'rgb(0 0 0 / 50%)'],
  ['a/b', '"a/b"'],
  ['x} p { top: 0', '"x} p { top: 0"'],
])('a style gets the value %s as %s', async (value, written) => {
  const values = `data-variable-values='${JSON.stringify({ name: value })}'`;
  const { page } = await compile(mount('a', 0, values));
  expect(
    page
      .querySelectorAll('style')
      .map(({ textContent }) => textContent)
      .join(''),
  ).toContain(`--name: ${written};`);
});

test('the import maps of film and scenes become one, in which the film has the last word', async () => {
  const map = (imports: object) => `<script type="importmap">${JSON.stringify({ imports })}</script>`;
  const { page } = await compile(map({ a: './a.js' }) + mount('a', 0), {
    'scenes/card.html': card('') + map({ a: './a.js', b: 'https://cdn.example/b.js' }),
  });
  expect(page.querySelectorAll('script[type="importmap"]').map(({ textContent }) => JSON.parse(textContent))).toEqual([
    { imports: { a: './a.js', b: 'https://cdn.example/b.js' } },
  ]);
});

// Null and a list are valid JSON where an import map has an object, so parsing succeeds and the
// merge has to take them for empty. Only the address of `a` is demanded; what else the merged map
// holds is left open.
test.each([
  { why: 'nothing in the film’s', film: '{"imports":null}', scene: '{"imports":{"a":"./a.js"}}' },
  { why: 'a list in place of the film’s', film: '[]', scene: '{"imports":{"a":"./a.js"}}' },
  { why: 'nothing in a scope', film: '{"imports":{"a":"./a.js"}}', scene: '{"imports":null,"scopes":{"x/":null}}' },
])('an import map that says nothing keeps no film from opening: $why', async ({ film, scene }) => {
  const map = (text: string) => `<script type="importmap">${text}</script>`;
  const { page } = await compile(map(film) + mount('a', 0), { 'scenes/card.html': card('') + map(scene) });
  const [merged] = page.querySelectorAll('script[type="importmap"]').map(({ textContent }) => textContent);
  expect(JSON.parse(merged!)).toMatchObject({ imports: { a: './a.js' } });
});

test('styles of a scene may ask for what its host sets, declared or not', async () => {
  const { page } = await compile(mount('a', 0, `data-variable-values='{"accent":"red","name":"Ada","none":null}'`));
  const rules = page.querySelectorAll('style').map(({ textContent }) => textContent);
  expect(rules.join('\n')).toContain('{ --name: Ada; --accent: red; }');
});

test('what a scene names in its own folder, it names in the film as well', async () => {
  const scene = `<template><style>.a { background: url(my\\ pic.png) } .b { background: image-set('./b.png' 1x) }</style>
    <div data-composition-id="card"><img srcset="one.png 1x, two.png 2x" data-after="later.png"></div>
    <script src=" https://cdn.example/other.js "></script>
    <script type="importmap">{"imports": {"paint": "./paint.js", "three": "https://cdn.example/three.js"}}</script>
    <script type="module">import "./lib/a.js"; import "paint"; export * from "../base.js";</script>
    <script>const at = (n) => \`frames/\${n}.png\`; load('words.json'); say('Nothing. Here.'); load('assets/sun.png')</script></template>`;
  const files = 'b.png my pic.png one.png two.png later.png paint.js lib/a.js words.json frames/1.png';
  // `my pic.png` is the one name with a space, so it is masked with an underscore while the list
  // is split. The last two files lie at the project's root, which is why `assets/sun.png` stays as
  // written and `../base.js` becomes `./base.js`.
  const has = filesAndFolders([
    ...files
      .replace('my pic', 'my_pic')
      .split(' ')
      .map((name) => `my scenes/${name.replace('_', ' ')}`),
    ...['assets/sun.png', 'base.js'],
  ]);
  const host = '<div data-composition-id="main"><i data-composition-src="my scenes/card.html"></i></div>';
  const { html } = await compilePage(host, { readText: async () => scene, has }, { runtimeScript: '' });
  // Each place needs its own way to write the folder's space: a hex escape in an unquoted `url()`,
  // `%20` in a source set, where a space ends the address, and a plain space in strings. Module
  // addresses keep a leading `./`, as without it they would be bare names like `paint`, which the
  // import map resolves.
  for (const written of [
    String.raw`url(my\000020scenes/my\000020pic.png)`,
    "image-set('./my scenes/b.png' 1x)",
    'srcset="my%20scenes/one.png 1x, my%20scenes/two.png 2x"',
    'data-after="my scenes/later.png"',
    'src="https://cdn.example/other.js"',
    '{"imports":{"paint":"./my scenes/paint.js","three":"https://cdn.example/three.js"}}',
    'import "./my scenes/lib/a.js"; import "paint"; export * from "./base.js";',
    '`my scenes/frames/${n}.png`',
    `load("my scenes/words.json"); say('Nothing. Here.'); load('assets/sun.png')`,
  ])
    expect(html).toContain(written);
});

test.each(['/', '//other.example/a', 'vendor', '/a?b', String.raw`/\other.example`])(
  '%s is no folder of the library',
  (root) => {
    expect(() => resolveTimelineLibraryRoot(root)).toThrow('same-origin path');
  },
);

// Each level multiplies by ten: 10 mounts of a, 100 of b and 1,000 of c make 1,110, still below
// the helper's limit of 2,000, which is passed among the 10,000 of d. Four tiny files are enough,
// so the size of the input says nothing about the size of the film.
test('ten thousand mounts are refused', async () => {
  const ten = (file: string) => card(`<div data-composition-src="${file}.html"></div>`.repeat(10));
  const files = { 'a.html': ten('b'), 'b.html': ten('c'), 'c.html': ten('d'), 'd.html': card('<p>x</p>') };
  await expect(compile(ten('a'), files)).rejects.toMatchObject({ details: { exceeded: 'mounts' } });
});

test('the sheets that a page links to stand in it, with their addresses and conditions', async () => {
  const { page } = await compile('<link rel="stylesheet" href="css/a%20b.css" media="screen">', {
    'css/a b.css': '@import "c.css" layer(base) print; @import "https://x.example/d.css"; p { background: url(e.png) }',
    'css/c.css': 'i::after { content: "</style>" }',
  });
  expect(page.querySelector('style[media="screen"]')!.textContent.replaceAll(/\s+/g, ' ')).toBe(
    String.raw`@import "https://x.example/d.css"; @media print { @layer base { i::after { content: "\3c /style>" } } } p { background: url(css/e.png) }`,
  );
});

test('an id that the page’s own script asks for stays with the first mount', async () => {
  const { page } = await compile(`${mount('a', 0)}${mount('b', 3)}<script>gsap.to("#glow", {})</script>`);
  expect(page.querySelectorAll('rect').map((shape) => shape.getAttribute('fill'))).toEqual([
    'url(#glow)',
    'url(#glow--card-2)',
  ]);
});

// Both scripts must stay separate elements: a syntax error stops the whole script it stands in, so
// joined together the broken one would take the timeline with it.
test('a broken script of a scene leaves its other ones running', async () => {
  const { page } = await compile(mount('a', 0), { 'scenes/card.html': `${CARD}<script>oops(</script>` });
  const runs = page.body!.querySelectorAll('script').map(({ textContent }) => parseScript(textContent) !== null);
  expect(runs).toEqual([true, false]);
});

// Keyframe names hold for the whole page, whatever scope the other selectors have. The second
// scene's name therefore changes in the rule, the shorthand and the inline style alike; one place
// left out would play the first scene's movement or none.
test('each scene moves by its own keyframes, whatever others call theirs', async () => {
  const pulse = (to: number) =>
    `<style>@keyframes pulse { to { scale: ${to} } } p { animation: 1s pulse, glow 2s }</style>`;
  const scene = (id: string, to: number) =>
    `<div data-composition-id="${id}">${pulse(to)}<p style="animation-name: pulse"></p></div>`;
  const { html } = await compile('<i data-composition-src="a.html"></i><i data-composition-src="b.html"></i>', {
    'a.html': scene('a', 2),
    'b.html': scene('b', 3),
  });
  for (const written of ['animation: 1s pulse, glow', '"animation-name: pulse"', '@keyframes pulse {'])
    expect(html).toContain(written);
  for (const written of ['animation: 1s pulse--2, glow', '"animation-name: pulse--2"', '@keyframes pulse--2 {'])
    expect(html).toContain(written);
});

test('a scene whose body is its composition can be mounted', async () => {
  const { page, problems } = await compile(mount('a', 0), {
    'scenes/card.html':
      '<body data-composition-id="card" class="dark"><p>x</p><b data-composition-id="inner"></b></body>',
  });
  expect(problems).toEqual([]);
  expect(page.querySelector('#a > .dark > p')?.textContent).toBe('x');
});

// A static import is allowed only at the top level of a module, so it cannot be enclosed in a
// function together with the rest. That the text still parses shows that it was kept outside.
test('a module of a scene keeps the library that it imports', async () => {
  const module = '<script type="module">import gsap from "https://cdn.example/gsap.js"; __timelines.card = 1</script>';
  const { page } = await compile(mount('a', 0), { 'scenes/card.html': card('') + module });
  const text = page.querySelector('script[type="module"]')!.textContent;
  expect(parseScript(text)).not.toBeNull();
  expect(text).toContain('document, __timelines');
});

// The cut sees only the link and not the sheet's text, so the rule for `#a` can be widened to `#b`
// no earlier than when compiling reads the sheet. The 1px and 2px tell the film's `look.css` from
// the one in the scene's folder.
test('the second half of a cut has the look that a linked sheet gives the first, in a scene too', async () => {
  const whole = '<link rel="stylesheet" href="look.css"><p id="a" data-start="0" data-duration="4"></p>';
  const cut = (html: string) => cutElement(html, { target: { id: 'a' }, splitTime: 1, newId: 'b' })!.html;
  const scene = cut(`<template><div data-composition-id="card">${whole}</div></template>`);
  const files = { 'look.css': '#a { top: 1px }', 'scenes/look.css': '#a { top: 2px }', 'scenes/card.html': scene };

  expect((await compile(cut(whole), files)).html).toContain(':is(#a, #b) { top: 1px }');
  expect((await compile(mount('m', 0), files)).html).toContain(':is(#a, #b) { top: 2px }');
});
