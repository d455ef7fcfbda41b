/*
 * Checks the way from a page's CSS to embedded fonts: reading family lists, fetching faces, and
 * writing them into the page. The parsing tests call their functions directly, while the embedding
 * tests run against `service`, an in-memory font service that records each requested address and
 * keeps a cache. Tests pass it a function that picks the answer for an address, often `working`,
 * and build their HTML with `page`. A context that is used twice shares its cache and its list of
 * addresses, which is how the tests tell a repeated request from a spared one.
 */
import { standInFonts } from './standInFonts.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { expect, onTestFinished, test, vi } from 'vitest';
import { builtInFaces } from '../build/builtInFonts.ts';
import { FONTS_MISSED } from '../marks.ts';
import { embedFonts } from './embedFonts.ts';
import { fontFamilyDeclarations, parseCssVarReference, splitFontFamilyList } from './families.ts';
import type { FontContext } from './fontFetch.ts';
import { normalizeFontFamilies } from './normalizeFamilies.ts';
import { embedPreviewFonts } from './previewFonts.ts';

// A comma separates only outside quotes and brackets and when no backslash stands before it. The
// last row keeps its backslash in the result and drops the blank pieces after it.
test.each([
  [`A, 'B, C', "D"`, ['A', 'B, C', 'D']],
  ['var(--a, B, C), D', ['var(--a, B, C)', 'D']],
  ['A\\, B, ,', ['A\\, B']],
])('families of %s', (value, families) => {
  expect(splitFontFamilyList(value)).toEqual(families);
});

// The second row needs bracket counting: the bracket of `f(1)` must not end the reference. Only
// the first comma separates name from fallback, so the fallback keeps its leading blank and its
// own comma.
test.each([
  ['var(--x)', { name: '--x', fallback: null, rest: '' }],
  ['VAR( --x , f(1), g) h', { name: '--x', fallback: ' f(1), g', rest: ' h' }],
  ['var(x)', null],
  ['var(--x', null],
])('%s', (value, reference) => {
  expect(parseCssVarReference(value)).toEqual(reference);
});

// In the fourth row `--f` has two values and gives two lists, while `--g` names itself and adds
// nothing. The result is A, C and then B, C, flattened into one array. In the last row `caption`
// has no size before a family, so no name is read.
test.each([
  ["font: italic 700 80px/1.2 'Young Serif', serif", ['Young Serif', 'serif']],
  ['font: 700 clamp(1rem, 2vw, 3rem) Inter !important', ['Inter']],
  ['font: large var(--display, Archivo)', ['Archivo']],
  ['--f: A; --f: B; --g: var(--g); font-family: var(--f), var(--g), C', ['A', 'C', 'B', 'C']],
  ['font: caption; font-size: 12px; font-weight: 700', []],
])('the families of "%s"', (css, families) => {
  const found = fontFamilyDeclarations(new HtmlDocument(`<p style="${css}">x</p>`));
  expect(found.flatMap((declaration) => declaration.families)).toEqual(families);
});

/**
 * The file address carries the family name, so a test can tell whose file was asked for. Several
 * tests alter this text with `replace`, which changes the first match only; moving "400" or the
 * range would make them alter something else.
 */
const face = (family: string) =>
  `/* latin */ @font-face { font-family: '${family}'; font-style: normal; font-weight: 400; font-display: swap; src: url(https://fonts.gstatic.com/${family}.woff2) format('woff2'); unicode-range: U+0000-00FF; }`;

/** The font service, with what it was asked for. */
function service(answers: (url: URL) => Response) {
  // The cache belongs to one call of `service`, so a new service starts empty.
  const kept = new Map<string, Uint8Array>();
  const asked: string[] = [];
  const context: FontContext = {
    // The address is noted before the answer is made, so failed requests count too. Being async,
    // the function turns an error thrown by `answers` into a rejected promise, as a real fetch
    // would.
    fetch: async (address) => {
      asked.push(String(address));
      return answers(new URL(String(address)));
    },
    cache: {
      folder: () => '',
      read: async (key) => kept.get(key) ?? null,
      write: async (key, bytes) => void kept.set(key, bytes),
    },
    warn: vi.fn(),
  };
  return { context, asked };
}

/**
 * "Lora:wght@400" is cut at the colon to name the face Lora. Only the first `family` of an address
 * is answered; any other path yields the same five bytes.
 */
const working = (url: URL) =>
  new Response(url.pathname === '/css2' ? face(url.searchParams.get('family')!.split(':')[0]!) : 'bytes');
/**
 * The blank in `<head >` makes sure that the style is placed by the real end of the tag and not by
 * a search for the literal text.
 */
const page = (css: string) => `<!doctype html><html><head ><style>${css}</style></head><body></body></html>`;

// Five levels with 80 references each make 80^5, about 3.3 billion, paths if every one is walked.
// The chain limit cuts off at `--p5`, so the properties add no family and Inter is left alone.
test('properties that name each other many times over are followed once', () => {
  const levels = [0, 1, 2, 3, 4].map(
    (level) =>
      `--p${level}: ${Array(80)
        .fill(`var(--p${level + 1})`)
        .join()};`,
  );
  const page = new HtmlDocument(`<style>p { ${levels.join('')} font-family: Inter, var(--p0) }</style>`);
  expect(fontFamilyDeclarations(page).map(({ families }) => families)).toEqual([['Inter']]);
});

test('fonts come into the page once, and need no network the next time', async () => {
  const { context, asked } = service(working);
  // Lora is reached through a quoted custom property, and Arial through its alias. Nope stands
  // behind a family that the page brings, so it must not be embedded.
  const html = page(
    '@font-face { font-family: Own; src: url(a.woff2) } :root { --f: "Lora" } p { font-family: var(--f), serif } b { font-family: Own, Nope } i { font-family: Arial }',
  );
  const first = await embedFonts(html, context);
  expect(first.html).toContain('<head ><style data-vna-fonts="true">');
  expect(first.html).toContain('font-family: "Lora"; font-style: normal; font-weight: 400;');
  expect(first.html).toContain(`url(data:font/woff2;base64,${btoa('bytes')})`);
  expect(first.html).toContain('font-family: "Arial"');
  expect(first.html).not.toContain('"Nope"');
  const requests = asked.length;
  // The same context is used again, so the files come from its cache: the output is equal and the
  // number of requests does not grow.
  expect((await embedFonts(html, context)).html).toBe(first.html);
  expect(asked).toHaveLength(requests);
});

const SHEET = 'https://fonts.googleapis.com/css2?family=';

// `left` lists the service addresses that must remain in the page. Where a sheet also names Old,
// which no CSS here uses, Lora alone is cut out of the address.
test.each([
  { why: 'a link goes', head: `<link href="${SHEET}Lora:wght@400&amp;display=swap" rel="stylesheet">`, left: [] },
  { why: 'an import goes', head: `<style>@import url('${SHEET}Lora:wght@400;700');</style>`, left: [] },
  {
    why: 'a family that only a script may name stays',
    head: `<link rel=stylesheet href="${SHEET}Lora&family=Old+Hand:wght@400&display=swap">`,
    left: [`${SHEET}Old+Hand:wght@400&display=swap`],
  },
  {
    why: 'so in the older form of the address',
    head: `<style>@import "//fonts.googleapis.com/css?family=Old|Lora:400,700";</style>`,
    left: ['//fonts.googleapis.com/css?family=Old'],
  },
  {
    why: 'a sheet that brings classes too stays',
    head: `<link rel=stylesheet href="${SHEET}Material+Icons"><style>i { font-family: Material Icons }</style>`,
    left: [`${SHEET}Material+Icons`],
  },
])('the font service is not asked for what is in the page: $why', async ({ head, left }) => {
  const written = page('p { font-family: Lora }').replace('<style>', `${head}<style>`);
  const { html } = await embedFonts(written, service(working).context);
  expect(html).toContain('font-family: "Lora"');
  // Addresses may be written with `&amp;`, so they are brought to one form before they are
  // compared.
  expect(html.replaceAll('&amp;', '&').match(/(?:https:)?\/\/fonts\.googleapis[^"']*/g) ?? []).toEqual(left);
  expect(html.match(/@import|<link|700/g) ?? []).toHaveLength(left.length);
});

test('of a sheet for several families, each gets its own letters', async () => {
  // Each file answers with its own path as content. Decoding the embedded data therefore shows
  // which file ended up under which family.
  const answer = (url: URL) => new Response(url.pathname === '/css2' ? face('Lora') + face('Old') : url.pathname);
  const link = `<link href="${SHEET}Lora&family=Old" rel="stylesheet">`;
  const written = page('p { font-family: Lora } b { font-family: Old }').replace('<style>', `${link}<style>`);
  const { html } = await embedFonts(written, service(answer).context);
  const faces = [...html.matchAll(/font-family: "(\w+)";[^}]*base64,([^)]*)/g)];
  expect(faces.map(([, family, bytes]) => [family, atob(bytes!)])).toEqual([
    ['Lora', '/Lora.woff2'],
    ['Old', '/Old.woff2'],
  ]);
});

test('a family that has not every weight comes with those that it has', async () => {
  const bold = face('Lora').replace('400', '700').replace('Lora.woff2', 'Bold.woff2');
  // Requests that list weights get a 400, and only the older `/css` path offers a face, in weight
  // 700. Finding 700 in the page proves that the lookup went on after the refusal.
  const { context } = service(({ pathname, search }) =>
    search.includes('wght@') ? new Response('', { status: 400 }) : new Response(pathname === '/css' ? bold : 'bytes'),
  );
  expect((await embedFonts(page('p { font-family: Lora }'), context)).html).toContain('font-weight: 700');
});

test('an import that is commented out takes nothing along', async () => {
  const written = page(`/* @import url('${SHEET}Lora') */ p { font-family: Lora }`);
  expect((await embedFonts(written, service(working).context)).html).toContain('*/ p {');
});

// A thrown network error and a 503 must both leave the page as it was, with the mark appended. A
// page that names no font gets no mark even while offline, since nothing was missed.
test('a preview goes on without the fonts that do not come, and is not kept', async () => {
  const { context } = service(() => {
    throw new TypeError('offline');
  });
  const html = page('p { font-family: Lora }');
  expect(await embedPreviewFonts(html, context)).toBe(html + FONTS_MISSED);
  expect(await embedPreviewFonts(html, service(() => new Response('', { status: 503 })).context)).toBe(
    html + FONTS_MISSED,
  );
  expect(await embedPreviewFonts(page(''), context)).toBe(page(''));
});

// Hangs settles only when its signal aborts, whereas Fails rejects at once. Both runs share the
// `lost` map through the context; the second run asks for Fails again but not for Hangs, and still
// marks the page.
test('an address that never answered is spared for a while; one that failed at once is tried again', async () => {
  const asked: string[] = [];
  const fetch: FontContext['fetch'] = (address, options) =>
    new Promise((_, reject) => {
      asked.push(/Hangs|Fails/.exec(String(address))![0]);
      if (asked.at(-1) === 'Fails') reject(new TypeError('offline'));
      options!.signal!.addEventListener('abort', () => reject(options!.signal!.reason as Error));
    });
  const context = { ...service(working).context, fetch, lost: new Map<string, number>(), noteLoss: vi.fn() };
  vi.useFakeTimers();
  // Registered before any expectation, so real timers return even if the test fails.
  onTestFinished(() => void vi.useRealTimers());
  const html = page('p { font-family: Hangs, Fails }');
  const first = embedPreviewFonts(html, context);
  // The clock may move on only when both requests are under way; the 60 seconds then run out the
  // time limit of the hanging one.
  await vi.waitUntil(() => asked.length === 2, { interval: 1, timeout: 60_000 });
  vi.advanceTimersByTime(60_000);
  expect([await first, await embedPreviewFonts(html, context)]).toEqual([html + FONTS_MISSED, html + FONTS_MISSED]);
  // Sorted because the two lookups run side by side and their order is not what is tested.
  expect(asked.toSorted()).toEqual(['Fails', 'Fails', 'Hangs']);
  expect(context.noteLoss).toHaveBeenCalledTimes(3);
});

// Own counts as a fallback and sans-serif does not, so the same Cyrillic text brings supplement
// faces only in the last case. Those come from the service's Noto sheet but are written under
// "Archivo", which is what the pattern counts.
test('letters that a family of the program lacks come from its supplement, unless the page has a fallback for them', async () => {
  const cyrillic = face('Noto').replace('U+0000-00FF', 'U+0400-045F');
  const { context, asked } = service(
    (url) => new Response(url.pathname === '/css2' ? face('Noto') + cyrillic : 'bytes'),
  );
  const facesFor = async (families: string, words: string) => {
    const css = `@font-face { font-family: Own; src: url(a.woff2) } p { font-family: ${families} }`;
    const { html } = await embedFonts(page(css) + words, { ...context, builtIn: builtInFaces });
    return html.match(/"Archivo"; font-style: \w+; font-weight: 100 900;[^}]*U\+0400-045F/g)?.length ?? 0;
  };
  expect([await facesFor('Archivo', 'Größe → 😀'), await facesFor('Archivo, Own', 'Привет'), asked]).toEqual([
    0,
    0,
    [],
  ]);
  expect(await facesFor('Archivo, sans-serif', 'Привет')).toBe(2);
});

// Status 503 is one of those tried again, so three attempts make three requests before the error.
// In the second page Lora stands behind Mine, which `builtIn` supplies, so its failure neither
// rejects nor appears in `unresolved`.
test('a render stops for a font that does not come, and only for one that it needs', async () => {
  const { context, asked } = service(() => new Response('', { status: 503 }));
  const retry = { maxAttempts: 3, attemptTimeoutMs: 1000, baseDelayMs: 1, deadline: Date.now() + 60_000 };
  await expect(embedFonts(page('p { font-family: Lora }'), { ...context, retry })).rejects.toThrow('returned HTTP 503');
  expect(asked).toHaveLength(3);
  // `builtIn` is asked by family key, hence the lower-case "mine" for the authored "Mine".
  const builtIn = async (key: string) =>
    key === 'mine' ? { faces: [{ weight: '400', style: 'normal', dataUri: 'data:,' }] } : null;
  const { unresolved } = await embedFonts(page('p { font-family: Mine, Lora }'), { ...context, retry, builtIn });
  expect(unresolved).toEqual([]);
});

// The sheet itself loads, but its file lies on a host outside `FONT_HOSTS` and is not requested.
// The family is left without a face, so no style is added.
test('style sheets cannot send the program to other addresses', async () => {
  const { context, asked } = service((url) =>
    url.pathname === '/css2'
      ? new Response(face('Lora').replace('fonts.gstatic.com', '127.0.0.1'))
      : new Response('secret'),
  );
  const { html } = await embedFonts(page('p { font-family: Lora }'), context);
  expect(html).not.toContain('data-vna-fonts');
  expect(asked.every((address) => address.startsWith('https://fonts.googleapis.com/'))).toBe(true);
});

// The same text stands in the attribute and in the paragraph, and only the attribute may change.
// Behind a named family, as in the last row, `system-ui` is left as it is.
test.each([
  ['font-family: system-ui, serif', 'font-family: Inter, system-ui, serif'],
  ['font: 700 20px -apple-system', 'font: 700 20px Inter, -apple-system'],
  ['font-family: Lora, system-ui', 'font-family: Lora, system-ui'],
])('"%s" means the same letters on every computer', (css, after) => {
  expect(normalizeFontFamilies(`<p style="${css}">${css}</p>`)).toBe(`<p style="${after}">${css}</p>`);
});

// Latin text brings two faces and Cyrillic text four, so the characters on the page decide what is
// embedded. The empty `asked` shows that none came over the network.
test('a family that ships with the program needs no network, and brings only the scripts that are written in', async () => {
  const { context, asked } = service(working);
  const facesIn = async (words: string) =>
    (await embedFonts(page('p { font-family: Inter }') + words, { ...context, builtIn: builtInFaces })).html.match(
      /@font-face/g,
    );
  expect([(await facesIn('Hello'))?.length, (await facesIn('Привет'))?.length, asked]).toEqual([2, 4, []]);
});

// Three blocks with weights 300, 400 and 700 point to one address. They become one face with the
// range "300 700" and a single fetched file.
test('the one file of a variable font comes once for all its weights', async () => {
  const css = ['300', '400', '700'].map((weight) => face('Lora').replace('400', weight)).join('\n');
  const { context } = service((url) => new Response(url.pathname === '/css2' ? css : 'bytes'));
  const { html, diagnostics } = await embedFonts(page('p { font-family: Lora }'), context);
  expect(html.match(/font-weight: [\d ]+/g)).toEqual(['font-weight: 300 700']);
  expect(diagnostics).toMatchObject([
    { required: true, resolved: true, attempts: [{ blocksTotal: 3, assets: { fetchedOk: 1 } }] },
  ]);
});

// The service refuses everything, so only the page's own rule can help. Its copy keeps the address
// under the misspelt name, and the warning gives the name as the rule spells it.
test('a misspelt name finds the family that the page brings', async () => {
  const { context } = service(() => new Response('', { status: 400 }));
  const css = '@font-face { font-family: "Own Sans"; src: url(own.woff2) } p { font-family: OwnSans }';
  expect((await embedFonts(page(css), context)).html).toContain('font-family: "OwnSans"; src: url(own.woff2)');
  expect(context.warn).toHaveBeenCalledWith(expect.stringContaining('resolved it to "Own Sans"'));
});

// Archivo is brought by the page, so it stands in for Gloock and is not reported itself. Only a
// generic family follows Lora, which leaves the computer's own font, and a list of just serif
// reports nothing.
test('a page tells which of its fonts are missing, and what is seen instead', () => {
  const page = `<style>@font-face { font-family: Archivo; src: url(a.woff2) }
    h1 { font-family: Gloock, "Archivo", serif } p { font: 20px Archivo } i { font-family: Lora, serif } b { font-family: serif }</style>`;
  expect(standInFonts(page)).toEqual([
    { family: 'Gloock', standIn: 'Archivo' },
    { family: 'Lora', standIn: "the computer's own font" },
  ]);
});
