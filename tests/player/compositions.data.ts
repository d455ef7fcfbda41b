/** Small films that together use all that a composition may be written with. 320 by 180 pixels, 4 seconds. */
export interface SmallFilm {
  /**
   * Serves as the test's title and, URL-encoded, as the page's path in contract.e2e.ts, so it must
   * be unique: of two films with one name only the later page would be served, and both tests
   * would open it.
   */
  name: string;
  /** Inside the film's root. */
  body: string;
  /** `timeline` is the film's own, paused and registered. */
  script?: string;
  /** More attributes of the root. */
  root?: string;
  /**
   * Further pages by the path that `data-composition-src` gives, each with its whole text as the
   * value. A film that mounts a scene within a scene needs an entry for both, while mounting one
   * file twice takes a single entry.
   */
  files?: Record<string, string>;
}

/**
 * An inline style without a closing semicolon, so whatever is added has to begin with one. Later
 * declarations win within a style: adding `;left:120px` puts the square at 120 instead of 20 and
 * leaves its other values alone.
 */
const box = 'position:absolute;left:20px;top:60px;width:60px;height:60px;background:#e4572e';
/**
 * Builds the text of a scene file whose id is `card`, the same id under which its timeline is
 * registered; changing one without the other would part the scene from its timeline. `script` runs
 * after `inner` is created and before it is registered, so it can add tweens to it. Times in it
 * count from the mount: in the scene within a scene, the outer one starts at 1 and the card at 1
 * within it, so the half turn runs from film second 2 to 4. `attributes` go on the scene's root,
 * where its variables are declared.
 */
const scene = (inside: string, script = '', attributes = '') =>
  `<template><div data-composition-id="card" data-width="320" data-height="180" ${attributes}>${inside}</div>
  <script>const inner = gsap.timeline({ paused: true }); ${script}; window.__timelines['card'] = inner;</script></template>`;
/**
 * No timing is built in, so the caller gives it in `attributes`. Position and size belong in
 * `style`: a second `style` put into `attributes` would come first in the tag, and the HTML parser
 * drops the later of two attributes with one name. In the film of two cuts, the second starts at 2
 * in the film but at 3 in the footage, so it does not simply carry on from the first.
 */
const video = (attributes: string, style = 'left:0;top:0;width:320px;height:180px') =>
  `<video src="/numbered.mp4" muted playsinline ${attributes} style="position:absolute;${style}"></video>`;
/**
 * The attribute stands in single quotes because JSON uses double ones; an apostrophe inside a
 * value would end it early. No space is added around it, so a caller must put one before the next
 * attribute.
 */
const grade = (value: object) => `data-color-grading='${JSON.stringify(value)}'`;
/**
 * An empty string gives the plain picture, which the film with masks and blends uses as its
 * backdrop. Place and size are fixed, so two photos lie exactly on top of each other: in the film
 * of coarse pixels and lines, the second starts at 2 and covers the first from then on.
 */
const photo = (attributes: string) =>
  `<img src="/photo.svg" width="320" height="180" ${attributes} style="position:absolute;left:0;top:0">`;
/**
 * Makes a chain of a single effect: `chain('pixelate', 0.4)` gives one node of type `pixelate`
 * with the amount 0.4. Two effects on one picture would need a second entry in `nodes`.
 */
const chain = (type: string, amount: number) =>
  `data-vfx='${JSON.stringify({ version: 1, nodes: [{ type, params: { amount } }] })}'`;
/**
 * Given to the root, so it is set for the whole film and not for one element. The straight film
 * moves 220 pixels sideways in half a second, a speed of 440 a second, and then rests from 1.5 to
 * 2, so it has moments of fast motion and moments of none.
 */
const blur = 'data-motion-blur="on" data-motion-blur-events="on" data-motion-blur-shutter="360"';

/**
 * Each picture must follow from the moment alone, because the films are reached by jumps in both
 * directions. A callback therefore derives what it draws from the tweened value: the counter reads
 * 250 at second 1, and the canvas is filled whole so that no earlier colour stays. The box that
 * refers to `one` counts from its end: 0.5 + 1 + 0.5 puts it at 2. Six words of 0.6 seconds end at
 * 3.6 and five passes of 0.7 at 3.5, both within the 4 seconds that a film has.
 */
export const smallFilms: SmallFilm[] = [
  {
    name: 'clips one after another',
    body: ['#264653', '#2a9d8f', '#e9c46a', '#f4a261']
      .map(
        (color, at) =>
          `<div data-start="${at}" data-duration="1" style="position:absolute;inset:0;background:${color}">${at}</div>`,
      )
      .join(''),
  },
  {
    name: 'start by reference, with a gap',
    body: `<div id="one" data-start="0.5" data-duration="1" style="${box}">one</div>
      <div data-start="one + 0.5" data-duration="1" style="${box};left:120px">two</div>`,
  },
  {
    name: 'scene mounted twice',
    body: `<div data-composition-src="card.html" data-start="0" data-duration="2" style="position:absolute;inset:0"></div>
      <div data-composition-src="card.html" data-start="2" data-duration="2" style="position:absolute;inset:0"></div>`,
    files: { 'card.html': scene(`<p id="word" style="${box}">in</p>`, `inner.to('#word', { x: 200, duration: 2 })`) },
  },
  {
    name: 'scene within a scene',
    body: `<div data-composition-src="outer.html" data-start="1" data-duration="3" style="position:absolute;inset:0"></div>`,
    files: {
      'outer.html': `<template><div data-composition-id="outer" data-width="320" data-height="180" style="background:#dde">
        <div data-composition-src="card.html" data-start="1" data-duration="2" style="position:absolute;inset:0"></div></div></template>`,
      'card.html': scene(`<p id="word" style="${box}">deep</p>`, `inner.to('#word', { rotation: 180, duration: 2 })`),
    },
  },
  {
    name: 'variables of a mount',
    body: `<div data-composition-src="card.html" data-start="0" data-duration="4" data-variable-values='{"tint":"#2a9d8f","word":"given"}' style="position:absolute;inset:0"></div>`,
    files: {
      'card.html': scene(
        `<p data-var-text="word" style="${box};background:var(--tint)">usual</p>`,
        '',
        `data-composition-variables='[{"id":"tint","type":"color","label":"Tint","default":"#e4572e"},{"id":"word","type":"string","label":"Word","default":"usual"}]'`,
      ),
    },
  },
  { name: 'to', body: `<div id="box" style="${box}"></div>`, script: `timeline.to('#box', { x: 200, duration: 3 })` },
  {
    name: 'from',
    body: `<div id="box" style="${box}"></div>`,
    script: `timeline.from('#box', { y: -100, opacity: 0, duration: 2 }, 1)`,
  },
  {
    name: 'fromTo and set',
    body: `<div id="box" style="${box}"></div>`,
    script: `timeline.fromTo('#box', { scale: 0.2 }, { scale: 1.6, duration: 2 }).set('#box', { background: '#264653' }, 3)`,
  },
  {
    name: 'keyframes',
    body: `<div id="box" style="${box}"></div>`,
    script: `timeline.to('#box', { keyframes: { '0%': { x: 0 }, '40%': { x: 180, y: 40 }, '100%': { x: 60, y: -40 } }, duration: 4 })`,
  },
  {
    name: 'stagger and labels',
    body: [0, 1, 2, 3].map((at) => `<i class="bar" style="${box};left:${20 + at * 70}px"></i>`).join(''),
    script: `timeline.addLabel('in', 0.5).from('.bar', { scaleY: 0, transformOrigin: '50% 100%', stagger: 0.4, duration: 1 }, 'in')`,
  },
  {
    name: 'repeat and yoyo',
    body: `<div id="box" style="${box}"></div>`,
    script: `timeline.to('#box', { x: 200, duration: 0.7, repeat: 4, yoyo: true, ease: 'sine.inOut' })`,
  },
  {
    name: 'timeline within a timeline',
    body: `<div id="box" style="${box}"></div>`,
    script: `timeline.add(gsap.timeline().to('#box', { x: 100 }).to('#box', { y: 50 }), 1)`,
  },
  {
    name: 'numbers drawn by a callback',
    body: `<b id="count" style="font:60px monospace">0</b>`,
    script: `const sum = { value: 0 }; timeline.to(sum, { value: 1000, duration: 4, ease: 'none', onUpdate() { document.querySelector('#count').textContent = Math.round(sum.value) } })`,
  },
  {
    name: 'CSS animation',
    body: `<style>@keyframes slide { to { transform: translateX(220px) } }</style><div data-start="1" data-duration="3" style="${box};animation:slide 2s ease-in-out infinite alternate"></div>`,
  },
  {
    name: 'Web animation',
    body: `<div id="box" style="${box}"></div>`,
    script: `document.querySelector('#box').animate([{ rotate: '0deg' }, { rotate: '360deg' }], { duration: 3000, fill: 'both' })`,
  },
  {
    name: 'words spoken one by one',
    body: 'every word has its own time'
      .split(' ')
      .map(
        (word, at) =>
          `<span data-start="${at * 0.6}" data-duration="0.6" style="position:absolute;left:40px;top:70px;font:bold 36px sans-serif">${word}</span>`,
      )
      .join(''),
  },
  { name: 'footage with a media start', body: video('data-start="0.5" data-duration="3" data-media-start="2"') },
  { name: 'footage at double speed', body: video('data-start="0" data-duration="2" data-playback-rate="2"') },
  {
    name: 'footage with a rate lane',
    body: video(
      `data-start="0" data-duration="4" data-automation='{"version":1,"lanes":[{"target":"rate","points":[{"t":0,"v":0.5},{"t":4,"v":2}]}]}'`,
    ),
  },
  {
    name: 'two cuts of one file',
    body: video('data-start="0" data-duration="2"') + video('data-start="2" data-duration="2" data-media-start="3"'),
  },
  {
    name: 'footage that moves and fades',
    body: video('id="clip" data-start="0" data-duration="4"', 'left:0;top:0;width:160px;height:90px'),
    script: `timeline.to('#clip', { x: 150, y: 80, opacity: 0.3, duration: 4 })`,
  },
  { name: 'graded picture', body: photo(grade({ adjust: { exposure: 0.4, temperature: 0.8, contrast: 0.2 } })) },
  { name: 'graded by a preset', body: photo(grade({ preset: 'black-and-white' })) },
  {
    name: 'graded by wheels, curves and a corrected colour',
    body: photo(
      grade({
        wheels: { shadows: { hue: 220, amount: 0.8 } },
        curves: {
          master: [
            [0, 0.1],
            [0.5, 0.6],
            [1, 0.9],
          ],
        },
        secondaries: [{ key: { hue: { center: 0, range: 30, softness: 20 } }, correction: { hueShift: 120 } }],
      }),
    ),
  },
  {
    name: 'graded by a colour table',
    body: photo(grade({ lut: { src: '/swap.cube' } })),
  },
  {
    name: 'graded footage that moves',
    body: video(
      `id="clip" data-start="0" data-duration="4" ${grade({ adjust: { saturation: -1 } })}`,
      'left:10px;top:10px;width:200px;height:112px;border-radius:20px',
    ),
    script: `timeline.to('#clip', { x: 100, rotation: 20, scale: 0.7, duration: 4 })`,
  },
  {
    name: 'graded by its group',
    body: `<vna-color-group id="camera" ${grade({ adjust: { tint: 1, exposure: 0.5 } })}></vna-color-group>${video('data-start="0" data-duration="4" data-color-group="camera"')}`,
  },
  { name: 'vignette and grain', body: photo(grade({ details: { vignette: 0.9, grain: 0.6 } })) },
  { name: 'bloom and colour fringes', body: photo(grade({ effects: { bloom: 0.8, chromaticAberration: 1 } })) },
  {
    name: 'few colours',
    body: photo(grade({ effects: { posterize: 0.7, dither: 0.8 }, palette: ['#1d1b2a', '#c8553d', '#f2e8cf'] })),
  },
  { name: 'printed dots', body: photo(grade({ effects: { halftone: 0.7 } })) },
  {
    name: 'coarse pixels and lines',
    body: photo(chain('pixelate', 0.4)) + photo(`${chain('scanlines', 0.9)} data-start="2"`),
  },
  {
    name: 'graded canvas',
    body: `<canvas id="paper" width="320" height="180" ${grade({ adjust: { saturation: -1 } })}></canvas>`,
    script: `const pen = document.querySelector('#paper').getContext('2d'); const hue = { value: 0 };
      timeline.to(hue, { value: 300, duration: 4, onUpdate() { pen.fillStyle = 'hsl(' + hue.value + ' 90% 50%)'; pen.fillRect(0, 0, 320, 180); } })`,
  },
  {
    name: 'motion blur, straight',
    root: blur,
    body: `<div id="box" style="${box}"></div>`,
    script: `timeline.to('#box', { x: 220, y: 40, duration: 0.5, ease: 'none' }, 1).to('#box', { x: 0, duration: 1 }, 2)`,
  },
  {
    name: 'motion blur, growing and turning',
    root: blur,
    body: `<div id="box" style="${box};left:130px">spin</div>`,
    script: `timeline.to('#box', { rotation: 720, scale: 2, duration: 2 }, 1)`,
  },
  {
    name: 'hidden and locked',
    body: `<div data-hidden style="${box}">never</div><div data-timeline-locked style="${box};left:200px">always</div>`,
  },
  {
    name: 'masks, blends and clips',
    body: `${photo('')}<div id="box" style="${box};mix-blend-mode:multiply;clip-path:circle(40%)"></div>`,
    script: `timeline.to('#box', { clipPath: 'circle(10%)', x: 150, duration: 4 })`,
  },
  {
    name: 'drawing that draws itself',
    body: `<svg width="320" height="180"><path id="line" d="M20 150 C 100 0 200 200 300 30" fill="none" stroke="#264653" stroke-width="8" pathLength="1" stroke-dasharray="1" stroke-dashoffset="1"/></svg>`,
    script: `timeline.to('#line', { attr: { 'stroke-dashoffset': 0 }, duration: 3 })`,
  },
  {
    name: 'a script that fails leaves the rest alone',
    body: `<div id="box" style="${box}"></div>`,
    script: `timeline.to('#box', { x: 200, duration: 4, onUpdate() { if (timeline.time() > 2) throw new Error('no') } })`,
  },
  {
    name: 'Lottie animation',
    body: `<div data-lottie-src="/turning.json" data-start="1" style="position:absolute;left:80px;width:160px;height:160px"></div>`,
  },
  {
    name: 'several films of time at once',
    body: `<div id="box" style="${box}"></div><div id="other" style="${box};top:120px"></div>`,
    script: `timeline.to('#box', { x: 200, duration: 4 }); window.__vnaAnime = [{ seek(ms) { document.querySelector('#other').style.width = 20 + ms / 20 + 'px' }, pause() {}, play() {} }]`,
  },
];
