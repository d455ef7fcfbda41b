/*
 * Checks the rules that turn a kit's data into what is shown: colours, marks, list order, deletion
 * messages, file groups, component styles and the motion of the making scene. Kits come from kitOf
 * with just the fields a test is about. The functions are then called directly with plain data and
 * their results compared, without drawing a component.
 */
import { expect, test } from 'vitest';
import { kitOf } from './kit.testkit.ts';
import { isSite, kitColors, mainColor, otherColors, ownerAddedItems } from './kitRecord.ts';
import { deletionWords } from './list/deleteKits.ts';
import { orderKitRows } from './list/orderKitRows.ts';
import { captionShown, finishPlace, logoPlace, stillLogoPlace } from './making/finish.ts';
import { bodyAt, stepForgeBody } from './making/forgeBody.ts';
import { kitPieces } from './making/kitPieces.ts';
import { chooseMark, markCandidates } from './marks/chooseMark.ts';
import { pictureTones } from './marks/pictureTones.ts';
import { readingAt } from './page/readingAt.ts';
import { pictureStats } from './samples/rankFootage.ts';
import { componentSpecimen, parseSpecimenColor, specimenTheme } from './sections/componentSpecimen.ts';
import { contextFileGroups } from './sections/contextFileGroups.ts';
import { kitSystemView } from './sections/kitSystem.ts';

/**
 * Names follow the position, so slice(1, 3) gives c1, #F2A65E, and c2, #f4ead8. Reviews and
 * grounds in the tests refer to these names.
 */
const colors = ['#1D3B53', '#F2A65E', '#f4ead8', '#7B6078', '#c9bfae'].map((hex, at) => ({ name: `c${at}`, hex }));

test('a removed colour is nowhere to be seen, nor are grounds and gradients made of it', () => {
  // The review hides c1 by its item id. The gradient dawn holds the same colour in lower case and
  // goes too, and with it Morning, which names dawn; Lamp names c1 itself. Only sea, and Night
  // which is made of it, are untouched.
  const kit = kitOf({
    colors: [{ name: 'fjord', hex: '#1D3B53', role: 'primary' }, ...colors.slice(1, 3)],
    review: [{ item_id: 'colors/c1', status: 'hidden' }],
    gradients: { dawn: 'linear-gradient(#f2a65e, #fff)', sea: 'linear-gradient(#1d3b53, #000)' },
    grounds: [
      { name: 'Night', usage: 'titles', value: 'sea' },
      { name: 'Morning', value: 'dawn' },
      { name: 'Lamp', value: 'c1' },
    ],
  });
  expect([mainColor(kit), otherColors(kit)]).toEqual(['#1D3B53', ['#f4ead8']]);
  const { gradients, grounds } = kitSystemView(kit);
  expect(gradients.map(({ name }) => name)).toEqual(['sea']);
  expect(grounds).toEqual([{ name: 'Night · titles', css: 'linear-gradient(#1d3b53, #000)' }]);
  expect(kitColors(kit)).toHaveLength(2);
});

test('a square icon stands for a brand whose logo is a wide word mark; the largest one', () => {
  const kit = kitOf({
    marks: [
      { name: 'word', path: 'word', role: 'logo' },
      { name: 'small', path: 'small', kind: 'symbol' },
      { name: 'large', path: 'large', role: 'icon' },
      { name: 'tab', path: 'large', role: 'favicon' },
      { name: 'seen', path: 'seen', role: 'icon', origin: 'found' },
    ],
  });
  // Five marks leave three candidates: the favicon, which shares its path with "large", and the
  // mark whose origin is "found" are not among them.
  const marks = markCandidates(kit);
  expect(marks.map(({ path, site }) => [path, site])).toEqual([
    ['word', false],
    ['small', false],
    ['large', false],
  ]);
  const square = (side: number) => ({ width: side, height: side, tile: false, light: 20 });
  // The word mark is 400 by 80, five times as wide as it is high. There is no entry for "large"
  // yet, which is not the same as null.
  const facts = { word: { ...square(80), width: 400 }, small: square(64) };
  // A missing entry leaves the choice open, so the answer is undefined. Null entries are passed
  // over: without both icons the word mark is taken, and with nothing left the answer is null.
  expect(chooseMark(marks, facts, 200)).toBeUndefined();
  expect(chooseMark(marks, { ...facts, large: square(128) }, 200)?.path).toBe('large');
  expect(chooseMark(marks, { ...facts, small: null, large: null }, 200)?.path).toBe('word');
  expect(chooseMark(marks, { word: null, small: null, large: null }, 200)).toBeNull();
});

// One kept kit is told with its reason, and with its name only when something else is told beside
// it; two kept ones are merely counted. An outcome with nothing in it gives no words.
test.each([
  { deleted: ['a'], already: [], kept: [{ id: 'b', why: 'It is in use.' }], words: 'Deleted A. B: It is in use.' },
  {
    deleted: ['a'],
    already: [],
    kept: ['b', 'c'].map((id) => ({ id, why: 'No.' })),
    words: "Deleted A. Couldn't delete 2 kits.",
  },
  { deleted: [], already: ['a'], kept: [], words: 'A was already deleted.' },
  { deleted: [], already: [], kept: [{ id: 'a', why: 'It is in use.' }], words: 'It is in use.' },
  { deleted: ['a', 'b'], already: [], kept: [], words: 'Deleted 2 brand kits' },
  { deleted: [], already: [], kept: [], words: '' },
])('of deleted kits it is told: $words', ({ words, ...outcome }) => {
  // Upper case stands in for looking up a name, so an id that slipped into the sentence would
  // show.
  expect(deletionWords(outcome, (id) => id.toUpperCase())).toBe(words);
});

test('the kit whose site is read now stands first, then what is not finished', () => {
  const row = (id: string, status: 'in_progress' | 'success') => ({
    brand_kit_id: id,
    name: id,
    owned: true,
    setup_status: status,
  });
  const list = [row('done', 'success'), row('holm', 'success'), row('begun', 'in_progress')];
  const job = { job_id: 'j', status: 'running', progress: 4, detail: null };
  const ids = (shown: Parameters<typeof orderKitRows>[0]) => orderKitRows(shown).map(({ brand_kit_id: id }) => id);
  // The kit from kitOf is "holm", so the running job lifts that row to the top although its own
  // setup is a success. Once the job is done, only "begun" goes ahead of the others.
  expect(ids({ list, kit: kitOf({}), job })).toEqual(['holm', 'begun', 'done']);
  expect(ids({ list, kit: kitOf({}), job: { ...job, status: 'done' } })).toEqual(['begun', 'done', 'holm']);
});

test('files of a folder stand as one; a file of the same name beside them does not', () => {
  const asset = (label: string) => ({ path: `_s3/${label}`, label, purpose_tag: 'CONTEXT' });
  // The part before the slash makes the group: brand/notes.md counts towards "brand", while the
  // plain notes.md keeps a row of its own.
  const assets = ['brand/colors.json', 'notes.md', 'brand/notes.md', 'press/kit.pdf'].map(asset);
  expect(contextFileGroups(kitOf({ assets })).map(({ meta, name }) => [name, meta])).toEqual([
    ['brand', 'Folder · 2 files'],
    ['notes.md', 'MD'],
    ['press', 'Folder · 1 file'],
  ]);
});

// Short hex digits are doubled, so #abc is aa, bb, cc: 170, 187, 204. A fourth digit is the alpha,
// dd being 221 of 255. Five digits, the form with spaces and a slash, and a leading space all give
// null.
test.each([
  ['#abc', [170, 187, 204, 1]],
  ['#abcd', [170, 187, 204, 221 / 255]],
  ['#abcde', null],
  ['rgba(10, 20, 30, 0.5)', [10, 20, 30, 0.5]],
  ['rgb(10 20 30 / 50%)', null],
  [' rgb(1,2,3)', null],
])('a measured colour %s is %j', (text, colour) => expect(parseSpecimenColor(text)).toEqual(colour));

test('a component is drawn on a ground of its kit, and loads nothing from elsewhere', () => {
  const theme = specimenTheme({
    colors: [{ name: 'ink', hex: '#101010' }],
    grounds: [{ name: 'Paper', value: '#fafafa' }],
    typography: [{ role: 'label', weight: 600 }],
  });
  // A text colour alone gives nothing to draw.
  expect(componentSpecimen({ textColor: '#fff' }, theme)).toBeNull();
  // "ink" and "label" are names that the theme resolves, to #101010 and to weight 600. The shadow
  // holds a url, so it is not drawn but listed as undrawn, as hover is.
  const props = {
    backgroundColor: 'ink',
    typography: 'label',
    rounded: '8px',
    shadow: 'url(https://spy.example)',
    hover: 'ink',
  };
  expect(componentSpecimen(props, theme)).toEqual({
    fill: '#101010',
    fillIsImage: false,
    fontWeight: 600,
    radius: '8px',
    ground: '#fafafa',
    undrawn: ['shadow', 'hover'],
  });
  // A gradient is accepted as an image fill, but a url in the same property leaves no specimen at
  // all.
  expect(componentSpecimen({ backgroundImage: 'linear-gradient(red, blue)' }, theme)?.fillIsImage).toBe(true);
  expect(componentSpecimen({ backgroundImage: 'url(https://spy.example/x.png)' }, theme)).toBeNull();
});

test('sizes are told as shares of the film, rules by who holds them', () => {
  const kit = kitOf({
    radii: { card_radius: '4.5cqw 2cqw' },
    rules: [
      { id: '1', statement: 'Say pier', source: 'guide.pdf', provenance: 'Page 4', enforcement: 'must' },
      { id: '2', statement: 'Never dock', provenance: 'Page 5', enforcement: 'must' },
    ],
  });
  const { rules, tokens } = kitSystemView(kit);
  // One cqw is a hundredth of the container's width, so 4.5cqw reads as 4.5%; both lengths of the
  // value are put into words.
  expect(tokens).toEqual([{ name: 'Corners · card radius', value: '4.5% of the video width 2% of the video width' }]);
  // The first rule has a source and is stamped with its page. The second has a page but no source,
  // and is stamped with its enforcement.
  expect(rules.map(({ stamp }) => stamp)).toEqual(['Page 4', 'must']);
});

test('five colours float with one blend; what the scan has only seen floats too', () => {
  const summary = { scan: { status: 'running', early: { colours: [{ hex: '#1d3b53' }, { hex: '#00ff00' }] } } };
  const kinds = (kit: ReturnType<typeof kitOf>) => kitPieces(kit, true).map(({ kind }) => kind);
  expect(kinds(kitOf({ colors: colors.slice(0, 3) })).filter((kind) => kind === 'blend')).toHaveLength(1);
  // The early #1d3b53 is already among the three colours, written in capitals, so only #00ff00 is
  // new. That makes four colour pieces, and a second blend.
  expect(kinds(kitOf({ colors: colors.slice(0, 3), summary }))).toEqual([
    'logo',
    'color',
    'color',
    'color',
    'color',
    'blend',
    'blend',
  ]);
});

test('in the end all is drawn into the logo, which is then a check mark; reduced motion is there sooner', () => {
  const resting = { x: 100, y: 100, scale: 1, blur: 0, opacity: 1, z: 0 };
  const size = { width: 1000, height: 600 };
  expect(finishPlace(7, 3, resting, size).opacity).toBe(1);
  // The middle of a 1000 by 600 stage is 500, 300: the piece has faded out by the time it gets
  // there, though at 3 it was still fully seen.
  expect(finishPlace(7, 4, resting, size)).toMatchObject({ x: 500, y: 300, opacity: 0 });
  expect(logoPlace(5, resting, size)).toMatchObject({ place: { x: 500, y: 300 }, mark: { opacity: 0 }, check: 1 });
  expect(stillLogoPlace(0.45, resting, size)).toMatchObject({ place: { x: 500 }, check: 1 });
  expect([captionShown(1.2, true), captionShown(1.2, false)]).toEqual([1, 0]);
});

test('Zibbo flies no faster than one can follow', () => {
  const body = bodyAt({ x: 0, y: 0, size: 72 });
  stepForgeBody(body, 0.05, { x: 5000, y: 0, size: 72, pinned: true });
  // Covering 5000 in a step of 0.05 would take a speed of 100000; the body is held to 1800,
  // measured along its path and not per axis.
  expect(Math.hypot(body.vx, body.vy)).toBeCloseTo(1800);
});

test('pictures tell their colours: white and black say nothing, a strong second one is the accent', () => {
  // An opaque alpha is added to each colour, giving four bytes a pixel as in a canvas's image
  // data.
  const pixels = (...colours: number[][]) => new Uint8ClampedArray(colours.flatMap((colour) => [...colour, 255]));
  expect(pictureTones(pixels([255, 255, 255], [0, 0, 0]))).toBeNull();
  const [blue, orange] = [
    [20, 40, 160],
    [240, 150, 40],
  ];
  // One orange pixel in four is enough for the accent. The second tone is the blue at two fifths
  // of each channel: 20, 40, 160 becomes 8, 16, 64.
  expect(pictureTones(pixels(blue!, blue!, blue!, orange!))).toEqual(['#1428a0', '#081040', '#f09628']);
  // Sixteen zero bytes are four wholly transparent pixels.
  expect(pictureStats(new Uint8ClampedArray(16))).toMatchObject({ clear: 1, flat: 0 });
});

test('what is read is the last section that came up; at the end the last one', () => {
  const places = [
    { id: 'logo', top: -300 },
    { id: 'type', top: 80 },
    { id: 'voice', top: 600 },
  ];
  // A section counts as read a little before its top reaches 0: "type" does at 80, "voice" at 600
  // does not. The flag for the end picks the last one whatever its top.
  expect([readingAt(places, false), readingAt(places, true)]).toEqual(['type', 'voice']);
});

// A bare host will do, and a scheme, path and query are allowed; a word without a dot, a dot with
// nothing after it, or a space is refused.
test.each([
  ['holm.example', true],
  ['https://www.holm.example/times?day=1', true],
  ['holm', false],
  ['holm.', false],
  ['two words.example', false],
])('%s is a site: %s', (text, is) => expect(isSite(text)).toBe(is));

test('what the owner has put in is known from what was found', () => {
  const kit = kitOf({
    audio: [{ name: 'horn', owner_added: true }, { name: 'gulls' }],
    assets: [{ path: 'a.pdf', owner_added: true }],
    product_surfaces: [{ name: 'deck' }],
  });
  // Ids are the category and the name, or the path for a file that has no name. Items without the
  // owner's flag, gulls and deck, are left out.
  expect([...ownerAddedItems(kit)]).toEqual(['audio/horn', 'assets/a.pdf']);
});
