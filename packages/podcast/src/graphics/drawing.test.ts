/*
 * Checks how a single graphic turns into HTML, how the film page takes in and gives up its
 * graphics host, and how colours, font rules and pace are worked out. The drawing cases go through
 * `draw`, which fills in a plain title graphic and a 1920 by 1080 layout, so a case states just
 * what differs. The other tests call the page and look functions directly. Nothing here touches
 * the disk or keeps state between tests.
 */
import type { Graphic } from '@vantora/studio-contracts/podcast/graphics.ts';
import { expect, test } from 'vitest';
import { drawGraphic, type RenderEntry } from './draw/drawGraphic.ts';
import { withGraphicsHost, withoutGraphicsHost } from './draw/graphicsPage.ts';
import { fontRules } from './look/fontRules.ts';
import { contrast } from './look/lab.ts';
import { lookOf } from './look/lookOf.ts';
import { motionTimes, turnsPerMinute, wordsPerMinute } from './look/pace.ts';
import { paletteOf } from './look/palette.ts';

const look = { panel: '#101010', text: '#ffffff', accent: '#ffaa00', display: 'Archivo', body: 'Inter' };
const face = (x: number) => ({ x, y: 0.2, width: 0.2, height: 0.4 });

/**
 * `change` is spread last and so overrides the defaults, and it may hold fields that the plain
 * graphic lacks, such as `items` or `label`. The result is cast, not checked: a misspelt field
 * goes through silently.
 */
function draw(change: object, entry: RenderEntry = {}, faces = [face(0.4)]) {
  const graphic = {
    id: 'a',
    kind: 'title',
    from: '',
    to: '',
    text: 'Words',
    source: {},
    status: 'proposed',
    ...change,
  };
  const place = { dom: 'g-a', start: 1, end: 3, lane: 0, matteLane: 9, z: 0, luma: 0.1, lift: 0 };
  const layout = { ...place, look, portrait: false, width: 1920, height: 1080 };
  // "03" is the number handed in from outside; the chapter case below, with a blank label, expects
  // exactly this text.
  return drawGraphic(entry, graphic as unknown as Graphic, layout, faces, '03').html;
}
const matte = { matte: { src: 'assets/a.webm', mediaStart: 0, style: '', more: '' } };

// The `html` values are computed while the table is built, before a test runs, so a throw in
// `draw` fails the loading of the whole file and not one named case.
test.each<{ why: string; html: string; has: string }>([
  {
    why: 'a borrowed scene takes the colours of the cut, and no quote ends its values',
    html: draw({}, { mount: { src: 'compositions/x.html', vars: { accent: '#000000', name: `it's "so"` } } }),
    has: `data-variable-values="{&quot;accent&quot;:&quot;#ffaa00&quot;,&quot;name&quot;:&quot;it's \\&quot;so\\&quot;&quot;`,
  },
  { why: 'a chapter without a number of its own', html: draw({ kind: 'chapter', label: ' ' }), has: '>03</div>' },
  { why: 'words that are markup', html: draw({ kind: 'name', text: '<b>Ada' }), has: '&lt;b&gt;Ada' },
  { why: 'words behind people on the right', html: draw({ kind: 'behind' }, matte, [face(0.8)]), has: 'left:28%' },
  { why: 'words behind nobody', html: draw({ kind: 'behind' }, matte, []), has: 'left:14%' },
  { why: 'words on a dark picture', html: draw({ kind: 'behind' }, matte), has: 'color:#ffffff' },
])('draws $why', ({ has, html }) => {
  expect(html).toContain(has);
});

test('a list that nobody has checked shows four lines', () => {
  // Six items go in and four `g-item` matches must come out. With no match at all `match` answers
  // null, which fails here too.
  expect(draw({ kind: 'list', items: 'a b c d e f'.split(' ') }).match(/g-item/g)).toHaveLength(4);
});

test('a film has its graphics once; what is no film has none', () => {
  const bare = '<div data-composition-id="main" data-duration="9" data-width="4" data-height="3">\r\n</div>';
  const film = withGraphicsHost(bare);
  // The comparison is exact, so taking the host out must also restore the `\r\n` of the page it
  // was put into.
  expect(withoutGraphicsHost(film)).toBe(bare);
  expect(film).toContain('data-composition-src="compositions/graphics.html" data-start="0" data-duration="9"');
  expect(film).toMatch(/<\/div>\r\n<\/div>$/);
  // Putting the host in twice must equal putting it in once, because the same page is drawn over
  // again and again.
  expect(withGraphicsHost(film)).toBe(film);
  // What is said is read in front of whoever stands before large words.
  const caption = '<div data-caption-style="clean"></div>';
  // `$&` stands for the matched text, so the caption lands directly before the host. The second
  // call must then move the host in front of the caption, which the order of the two positions
  // proves.
  const said = withGraphicsHost(film.replace('<div id="graphics-host"', `${caption}$&`));
  expect(said.indexOf('graphics-host')).toBeLessThan(said.indexOf(caption));
  expect(withGraphicsHost('<p>Hello</p>')).toBe('<p>Hello</p>');
});

test('the look is the brand’s, then the footage’s; text can always be read', () => {
  // 192 bytes make 64 pixels of 30, 30, 90: a dark blue picture without any variation.
  const rgb = new Uint8Array(8 * 8 * 3).fill(30).map((value, at) => (at % 3 === 2 ? 90 : value));
  const palette = paletteOf([{ rgb, width: 8, height: 8 }], [[{ x: 0, y: 0, width: 1, height: 1 }]]);
  expect(contrast(palette.text, palette.panel)).toBeGreaterThan(7);
  expect(contrast(palette.accent, palette.panel)).toBeGreaterThan(4.4);
  // Black is asked for as the accent, yet the ratio to the panel must still hold: a wish for a
  // colour does not outrank legibility.
  const asked = lookOf(palette, { accent: '#000000' });
  expect(contrast(asked.accent, asked.panel)).toBeGreaterThan(4.4);
  const kit = { brand_kit_id: 'k', doc: { spec: { colors: [{ name: 'Paper', hex: '#FFFFFF', role: 'background' }] } } };
  // The brand's background makes the panel white while the palette's text is white as well. The
  // text has to give way and becomes #17181c.
  expect(lookOf({ ...palette, text: '#ffffff' }, { kit })).toMatchObject({ panel: '#ffffff', text: '#17181c' });
});

test.each([
  { why: 'a font without a file', fonts: [], css: /src:local\("Own"\);font-weight:100 900/ },
  {
    why: 'a font of the brand',
    fonts: ['assets/a.woff2'],
    css: /^@font-face\{font-family:"Own";src:url\("..\/assets\/a.woff2"\);font-weight:400\}$/,
  },
  {
    why: 'a file outside',
    fonts: ['../a.woff2'],
    css: /local/,
    problem: /^Own: its font file must be .*; correct it\.$/,
  },
])('$why', async ({ css, fonts, problem }) => {
  const problems: string[] = [];
  // Weight 0 comes out as `font-weight:400` in the brand case.
  const files = fonts.map((file) => ({ family: 'Own', weight: 0, file }));
  const isKnown = async (family: string) => family === 'Inter';
  // The display family is passed as "Own;" and must appear as "Own", so the semicolon cannot end
  // the CSS value. Inter is known and gets no rule of its own, which the anchored pattern of the
  // brand case shows.
  expect(await fontRules({ ...look, display: 'Own;' }, files, { isKnown, problems })).toMatch(css);
  expect(problems).toEqual(problem ? [expect.stringMatching(problem)] : []);
});

test('how fast people talk, and how often they take turns', () => {
  const words = [
    { start: 0, end: 1 },
    { start: 1.1, end: 2 },
    { start: 1.5, end: 2.5 },
    { start: 9, end: 9.5 },
  ];
  // The 0.1 s gap is bridged and the overlap counts once, so speech runs from 0 to 2.5 and from 9
  // to 9.5: 3 s in all. Four words in 3 s are 80 a minute; the long silence is left out.
  expect(wordsPerMinute(words)).toBeCloseTo((4 * 60) / 3);
  expect(wordsPerMinute([])).toBe(0);
  // Null and undefined seats are passed over. What remains is 0, 0, 1, 1, 0, which changes twice
  // within one minute.
  expect(turnsPerMinute({ duration: 60, seats: [0, null, 0, 1, undefined, 1, 0] })).toBe(2);
  expect(motionTimes([], 0.2, 3)).toEqual([]);
  expect(
    motionTimes(
      [
        { start: 0, end: 1 },
        { start: 1, end: 1.1 },
      ],
      10,
      2,
    ),
  ).toEqual([0.65, 0.65]);
});
