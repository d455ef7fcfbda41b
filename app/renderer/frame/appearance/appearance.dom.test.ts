/*
 * Tests the two places that put looks on the root element: the boot script, run from its source
 * text against stored records, and `applyAppearance`, called directly. Both write to the same
 * `document.documentElement`, so storage and attributes are emptied after each test. The system's
 * preference is played by the variable `dark`.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { appearanceFrom } from '@vantora/studio-contracts/appearance.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const themeBoot = readFileSync(join(import.meta.dirname, '../../public/theme-boot.js'), 'utf8');
const root = document.documentElement;
let dark = false;

beforeEach(() => {
  // `dark` is read when `matchMedia` is called, so a test sets it before it runs the code.
  vi.stubGlobal('matchMedia', () => ({ matches: dark, addEventListener() {} }));
});
afterEach(() => {
  vi.unstubAllGlobals();
  localStorage.clear();
  // This takes `style` and the data attributes away too, so no case passes on what an earlier one
  // left.
  for (const name of root.getAttributeNames()) root.removeAttribute(name);
});

test.each([
  {
    why: 'a night choice is there before the first picture',
    stored: '{"chrome":"night"}',
    dark: false,
    chrome: 'night',
  },
  { why: 'a paper choice holds on a dark system', stored: '{"chrome":"paper"}', dark: true, chrome: 'paper' },
  { why: 'nothing stored follows the system', stored: null, dark: true, chrome: 'night' },
  { why: 'an unknown choice follows the system', stored: '{"chrome":"sepia"}', dark: true, chrome: 'night' },
  { why: 'a stored null follows the system', stored: 'null', dark: false, chrome: 'paper' },
  { why: 'broken text leaves the page light', stored: '{"chrome', dark: true, chrome: undefined },
])('$why', ({ stored, dark: system, chrome }) => {
  dark = system;
  // A null leaves the key absent, while the text 'null' is stored and parses to null. The two
  // cases take different ways.
  if (stored) localStorage.setItem('vna-desktop-appearance', stored);
  // oxlint-disable-next-line typescript/no-implied-eval -- a classic script, run as the page runs it
  new Function(themeBoot)();
  expect(root.dataset.chrome).toBe(chrome);
});

test('a theme for the night alone leaves no trace on paper', async () => {
  const { applyAppearance } = await import('./appearanceStore.ts');
  const night = { background: '#101820', foreground: '#ff0000', accent: '#113355', font: 'code' };
  // Only the night has a theme, so the switch to paper below has none to apply.
  const looks = appearanceFrom({ chrome: 'night', themes: { night } });

  applyAppearance(looks);
  expect(root.dataset).toMatchObject({ look: 'custom', face: 'code' });
  // The foreground #ff0000 is split into its channels: ff is 255, and 00 is 0 twice.
  expect(root.style.getPropertyValue('--theme-waveform-rgb')).toBe('255, 0, 0');
  // The accent itself could not be read on this background.
  expect(root.style.getPropertyValue('--theme-accent-ink')).not.toBe('#113355');

  applyAppearance({ ...looks, chrome: 'paper' });
  // `??` moves on to `face` when `look` is gone, so one check fails if either of them is left.
  expect(root.dataset.look ?? root.dataset.face).toBeUndefined();
});
