/*
 * Pins down the small pure rules of brand kits, from rule edits and voice changes to the parts
 * picked for a brand spec, the names of context files, report routes and site icons. Most cases
 * are tables of input and expected output, so a new case is mostly a new row. Nothing here goes
 * over the network: the icon look-up takes its request function as an argument, and the last test
 * hands it a scripted one.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { expect, test } from 'vitest';
import { routeTemplate } from './client/brandRoute.ts';
import { contextNames } from './context/contextNames.ts';
import { isPdf } from './context/pdfTexts.ts';
import { checkRules, rulesOps } from './edits/kitRules.ts';
import { voiceOp } from './edits/voiceOp.ts';
import { selectedBrandSpec } from './note/selectedBrandSpec.ts';
import { brandNameOf, siteAddress } from './site/siteAddress.ts';
import { iconCandidates, lookUpSiteIcon, pickIcon } from './site/siteIcon.ts';

/**
 * The id is "r" plus the statement, so rule A has the id "rA" and `rule_id[1]` gives the letter
 * back. That holds only while the statements are single letters.
 */
const withRules = (...statements: string[]): Pick<BrandKit, 'doc'> => ({
  doc: { rules: statements.map((statement) => ({ id: `r${statement}`, statement })) },
});

// Each letter is one rule. From AB to CB one rule is reworded in place and keeps its id, but from
// AB to BC the B survives as it is, so A is retired and C appended. From A to AA only the second A
// is new, so equal statements are counted one by one.
test.each([
  { now: 'AB', then: 'CB', ops: ['set A to C'] },
  { now: 'AB', then: 'BC', ops: ['retire A', 'append C'] },
  { now: 'AB', then: 'B', ops: ['retire A'] },
  { now: 'A', then: 'AA', ops: ['append A'] },
  { now: 'AB', then: '', ops: ['retire A', 'retire B'] },
])('rules $now become $then', ({ now, ops, then }) => {
  // An empty string splits into no letters at all, which is how the last row asks for an empty
  // list and gets both rules retired.
  const made = rulesOps(withRules(...now.split('')), then.split('')).map((one) =>
    one.op === 'append_rule'
      ? `append ${one.statement}`
      : one.op === 'retire_rule'
        ? `retire ${one.rule_id[1]}`
        : `set ${one.rule_id[1]} to ${one.statement}`,
  );
  expect(made).toEqual(ops);
});

test('rules are checked before anything is sent', () => {
  // Runs of spaces shrink to one, the ends are trimmed, and what is blank after that drops out
  // without an error.
  expect(checkRules(['  never   shout ', ' ', ''])).toEqual(['never shout']);
  expect(() => checkRules([7])).toThrow('Each rule must be text.');
  // 501 characters is the first length over the limit.
  expect(() => checkRules(['x'.repeat(501)])).toThrow('Use at most 60 rules, each at most 500 characters.');
});

test('a change of the voice keeps what it does not name', () => {
  // A null tagline is a wish to clear it, unlike a tagline that is not named, so it has to reach
  // the operation as null.
  const kit = { doc: { voice: { tone: 'calm', say: ['on time'], tagline: 'Seven islands' } } };
  expect(voiceOp(kit, { tagline: null })).toMatchObject({ tone: 'calm', say: ['on time'], tagline: null });
});

/**
 * Archivo comes in two weights and no text style uses Inter, so the headline brings 2 fonts while
 * the whole kit brings 3.
 */
const spec = {
  colors: [{ name: 'Fjord', hex: '#123' }],
  typography: [{ role: 'headline', font_family: 'Archivo' }],
  fonts: [
    { family: 'Archivo', weight: 400 },
    { family: 'Archivo', weight: 700 },
    { family: 'Inter', weight: 400 },
  ],
};
test.each([
  { why: 'one thing, picked twice', keys: ['colors/Fjord', 'colors/Fjord'], colors: 1, fonts: undefined },
  { why: 'a text style brings all its fonts', keys: ['typography/headline'], colors: undefined, fonts: 2 },
  { why: 'the whole kit among single things', keys: ['colors/Fjord', 'kit/'], colors: 1, fonts: 3 },
])('$why', ({ colors, fonts, keys }) => {
  // "colors/Fjord" becomes section "colors" with key "Fjord", and "kit/" becomes section "kit"
  // with nothing after the slash.
  const picked = keys.map((one) => ({ kitId: 'k', section: one.split('/')[0]!, key: one.split('/')[1]! }));
  const found = selectedBrandSpec(spec, picked);
  // An undefined length means that the section is absent from the result, which is not the same as
  // an empty list.
  expect([found.colors?.length, found.fonts?.length]).toEqual([colors, fonts]);
});
test('what is gone from a kit is told', () => {
  expect(() => selectedBrandSpec(spec, [{ kitId: 'k', section: 'colors', key: 'Sand' }])).toThrow(
    'no longer in its kit',
  );
});

test('files of a kit stay in their folder, and none takes the place of another', () => {
  const names = ['../../.ssh/key.md', 'a.pdf', 'a.pdf.txt', 'A.PDF', 'rules.md', 'tone/x.md', 'tone', 'C:\\x?.txt'];
  // Order matters: "a.pdf" comes first and keeps its name, and "A.PDF" gets a number because case
  // does not tell two files apart. "a.pdf.txt" and "rules.md" are numbered though no other name in
  // the list equals them, so both names are held back. "tone" has to give way to the folder of
  // "tone/x.md".
  const places = contextNames(names, isPdf);
  expect(places).toEqual([
    'ssh/key.md',
    'a.pdf',
    'a.pdf-2.txt',
    'A-2.PDF',
    'rules-2.md',
    'tone/x.md',
    'tone-2',
    'C_/x_.txt',
  ]);
});

// The query goes, and ids become placeholders. Only the third row gives the kit, decoded from
// "k%201" to "k 1"; the project routes hide theirs and do not hand it on.
test.each([
  ['/v1/home/memory/project/abc?x=1', '/v1/home/memory/project/{id}', undefined],
  ['/v1/home/memory/projects/abc/brands/k1', '/v1/home/memory/projects/{id}/brands/{kit}', undefined],
  ['/v1/brand/kits/k%201/items', '/v1/brand/kits/{id}/items', 'k 1'],
])('reports name %s without its ids', (path, route, kit) => {
  expect(routeTemplate(path)).toEqual({ route, ...(kit && { kit }) });
});

test.each([
  ['www.holm-ferries.example/times', 'https://www.holm-ferries.example/times', 'Holm ferries'],
  [' http://acme.example ', 'http://acme.example/', 'Acme'],
  ['localhost:8080', undefined, undefined],
  ['http://192.168.1.1', undefined, undefined],
  ['just words', undefined, undefined],
])('%j as a site', (typed, address, name) => {
  const url = siteAddress(typed);
  expect([url?.href, url && brandNameOf(url)]).toEqual([address, name]);
});

/**
 * The links cover an address from the root, one relative to the page and one without a scheme,
 * with `rel` in mixed case and once unquoted. The stylesheet and the inline data image must not
 * turn up among the candidates.
 */
const page = `<link rel="stylesheet" href="a.css"><link rel="apple-touch-icon" sizes="180x180" href="/touch.png">
  <link rel="Shortcut Icon" href="small.ico" sizes="16x16"><LINK REL=icon type="image/svg+xml" href="//cdn.example/i.svg">
  <link rel="icon" href="data:image/png;base64,xx">`;
test('of the icons that a site names, the largest', () => {
  const found = iconCandidates(page, 'https://holm.example/en/');
  expect(found.map(({ kind, url }) => [kind, url])).toEqual([
    [1, 'https://holm.example/touch.png'],
    [2, 'https://holm.example/en/small.ico'],
    [2, 'https://cdn.example/i.svg'],
  ]);
  // The SVG wins though its link gives no size, ahead of the touch icon with 180x180.
  expect(pickIcon(found)?.url).toBe('https://cdn.example/i.svg');
});

test('a site that leads elsewhere has its icon there, and a page is no icon', async () => {
  // Both look-ups share this list, and its length decides what the icon request gets. The first
  // look-up asks for the page and then the icon, so the length is 2 and an image comes back; by
  // the icon request of the second it is past 2, and the answer is a web page.
  const asked: string[] = [];
  const answer = (url: string, type: string, body: string) => ({
    ...{ ok: true, url, headers: new Headers({ 'content-type': type }), body: [Buffer.from(body)] },
  });
  const ask = (async (address: string) => {
    asked.push(address);
    if (address.endsWith('favicon.ico')) return answer(address, asked.length > 2 ? 'text/html' : 'image/x-icon', 'ico');
    return answer('https://new.example/', 'text/html', '<p>Hello');
  }) as unknown as Parameters<typeof lookUpSiteIcon>[1];
  expect(await lookUpSiteIcon('old.example', ask)).toMatchObject({ contentType: 'image/x-icon' });
  // The icon is asked for at the address where the page ended up, not at the one that was typed.
  expect(asked[1]).toBe('https://new.example/favicon.ico');
  expect(await lookUpSiteIcon('old.example', ask)).toBeNull();
});
