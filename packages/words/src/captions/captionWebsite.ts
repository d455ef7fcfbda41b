/** A caption look in the colours and the font of a website that the person names. */
import { familyKey } from '@vantora/core/fonts/families.ts';
import type { WebsiteLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { RunFailure } from '@vantora/system/process/runFile.ts';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { z } from 'zod';

const longestRead = 90_000;
const longestLoad = 30_000;
const mostColors = 8;
const usualFamily = 'Inter';
/** The dark ground of the captions where a white picture shines through it: their worst case. */
const backing = '#2d2d2e';
const readable = 4.5;

const couldNotRead = "That website couldn't be read. Check the address, or choose a look.";

/** What the tool says of a page, which is a stranger's. */
const report = z.object({ ok: z.literal(true) });
const tokens = z.object({ fonts: z.array(z.object({ family: z.string().max(200) })), colors: z.array(z.string()) });

export interface WebsiteReaderHost {
  /** Runs `vantora` to its end within a limit; answers what it printed. */
  run: (args: readonly string[], timeoutMs: number) => Promise<string>;
  /** All font families that a film can have, as they are spelled; the later of two like names wins. */
  families: () => Promise<string[]>;
}

export function createWebsiteReader({ run, families }: WebsiteReaderHost) {
  let isReading = false;

  return async function readWebsite(written: unknown): Promise<WebsiteLook> {
    const address = websiteAddress(written);
    if (isReading) throw new Refusal('A website is already being read. Wait for it to finish, then try again.');
    isReading = true;
    const scratch = await mkdtemp(join(tmpdir(), 'vna-caption-site-')).catch((failure: unknown) => {
      isReading = false;
      throw failure;
    });
    try {
      const found = await capture(address, join(scratch, 'capture'));
      const known = new Map((await families()).map((family) => [familyKey(family), family]));
      return { domain: address.hostname.replace(/^www\./, ''), ...lookOf(found, known) };
    } finally {
      isReading = false;
      await rm(scratch, { recursive: true, force: true });
    }
  };

  async function capture(address: URL, folder: Folder): Promise<z.infer<typeof tokens>> {
    const shot = ['--skip-vision', '--skip-assets', '--max-screenshots', '1', '--timeout', String(longestLoad)];
    try {
      const said = await run(['capture', address.href, '--output', folder, ...shot, '--json'], longestRead);
      report.parse(JSON.parse(said));
      return tokens.parse(JSON.parse(await readFile(join(folder, 'extracted', 'tokens.json'), 'utf8')));
    } catch (cause) {
      const isLate = cause instanceof RunFailure && cause.reason === 'timeout';
      throw new Refusal(isLate ? 'That website took too long. Try another address or choose a look.' : couldNotRead, {
        cause,
      });
    }
  }
}

export function websiteAddress(written: unknown): URL {
  const text = typeof written === 'string' ? written.trim() : '';
  const whole = /^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : `https://${text}`;
  const address = text.length > 0 && text.length <= 2048 && URL.canParse(whole) ? new URL(whole) : undefined;
  if (address && /^https?:$/.test(address.protocol) && !address.username && !address.password) return address;
  throw new Refusal('Type a website address without sign-in details.');
}

/** `known`: the families that a film can have, by their key. */
export function lookOf(site: z.infer<typeof tokens>, known: ReadonlyMap<string, string>): Omit<WebsiteLook, 'domain'> {
  const fonts = site.fonts.map(({ family }) => family.replaceAll(/^["']|["']$/g, ''));
  const family = fonts.map((font) => known.get(familyKey(font))).find(Boolean) ?? usualFamily;
  const colors = site.colors.filter((colour) => /^#[\da-f]{6}$/i.test(colour)).slice(0, mostColors);
  const base = colors.find((colour) => Math.max(...partsOf(colour)) - Math.min(...partsOf(colour)) > 32) ?? colors[0];
  if (!base) throw new Refusal('No colors could be read from that page. Choose a look or try another address.');
  const accent = lightened(base);
  const notes = [
    familyKey(fonts[0] ?? '') !== familyKey(family) && `Using ${family}, a font the app can embed`,
    accent.toLowerCase() !== base.toLowerCase() && 'Color lightened to read over the dark caption backing',
  ];
  return { family, accent, colors, fonts, note: notes.filter(Boolean).join('. ') };
}

const partsOf = (colour: string) => [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16));

function lightOf(colour: string): number {
  const [red, green, blue] = partsOf(colour).map((part) =>
    part / 255 <= 0.040_45 ? part / 255 / 12.92 : ((part / 255 + 0.055) / 1.055) ** 2.4,
  ) as [number, number, number];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** As much white as it takes to be read, and no more. */
function lightened(colour: string): string {
  for (let white = 0; white < 1; white += 0.02) {
    const mixed = partsOf(colour).map((part) => Math.round(part + (255 - part) * white));
    const candidate = white ? `#${mixed.map((part) => part.toString(16).padStart(2, '0')).join('')}` : colour;
    if ((lightOf(candidate) + 0.05) / (lightOf(backing) + 0.05) >= readable) return candidate;
  }
  return '#ffffff';
}
