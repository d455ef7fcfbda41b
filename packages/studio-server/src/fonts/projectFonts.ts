import { BROWSER_AGENT } from '@vantora/core/fonts/fontFetch.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { readFacts } from '../files/projectFiles.ts';
import type { ProjectWrites } from '../files/projectWrites.ts';
import { pickGoogleFile, type FontChoice, type GoogleCatalogue } from './googleCatalogue.ts';

const googleOffline = "Couldn't download this font. Check your connection and try again.";
const answerWithinMs = 15_000;

export interface ProjectFontParts {
  catalogue: GoogleCatalogue;
  writes: Pick<ProjectWrites, 'change'>;
  /** Keeps what was downloaded between launches. */
  cacheFolder: string;
  fetch: typeof fetch;
  /** Waits before each further try, in milliseconds. */
  pausesMs?: readonly number[];
}

export interface InstalledFont extends Omit<FontChoice, 'label'> {
  path: ProjectPath;
}

/** The server has the address and does not give the file. */
export class DownloadRefused extends Refusal {}

interface FontFiles {
  bytes: Uint8Array;
  licence: { name: string; text: string };
}

export const fileNameOf = (name: string) => name.replaceAll(/[^a-z\d]/gi, '');

/** Brings fonts into projects, each with its licence, and draws samples of them. */
export function createProjectFonts(parts: ProjectFontParts) {
  const { catalogue, writes, cacheFolder, pausesMs = [500, 2000] } = parts;
  const installing = new Map<string, Promise<void>>();
  const samples = new Map<string, Promise<string>>();

  async function fetchBytes(
    address: string,
    {
      agent,
      offline = googleOffline,
      redirect = 'follow',
    }: { agent?: string; offline?: string; redirect?: 'follow' | 'error' } = {},
  ): Promise<Buffer> {
    for (const pause of [...pausesMs, undefined]) {
      const signal = AbortSignal.timeout(answerWithinMs);
      const headers = new Headers(agent === undefined ? [] : [['user-agent', agent]]);
      const answer = await parts.fetch(address, { signal, headers, redirect }).catch(() => undefined);
      const bytes = answer?.ok ? await answer.arrayBuffer().catch(() => undefined) : undefined;
      if (bytes?.byteLength) return Buffer.from(bytes);
      if (answer && !answer.ok && answer.status < 500 && answer.status !== 429)
        throw new DownloadRefused(`Couldn't download this font (the server answered ${answer.status}).`);
      if (pause !== undefined) await setTimeout(pause);
    }
    throw new Refusal(offline);
  }

  async function cached(key: string, make: () => Promise<Buffer>): Promise<Buffer> {
    const file = join(cacheFolder, createHash('sha256').update(key).digest('hex'));
    const kept = await unlessMissing(readFile(file));
    if (kept?.length) return kept;
    const bytes = await make();
    await writeWhole(file, bytes).catch(() => undefined); // it is fetched again next time
    return bytes;
  }

  /** To a program that it does not know the service names whole font files; to a browser, small ones for each script. */
  async function findFile(query: URLSearchParams, agent: string, none: string): Promise<string> {
    const css = (await fetchBytes(`https://fonts.googleapis.com/css2?${query.toString()}`, { agent })).toString('utf8');
    const [, address = ''] = /url\(\s*["']?(https:\/\/fonts\.gstatic\.com\/[^"')\s]+)/.exec(css) ?? [];
    if (!address) throw new Refusal(none);
    return address;
  }

  async function put(project: Folder, family: string, path: ProjectPath, get: () => Promise<FontFiles>): Promise<void> {
    if (await readFacts(project, path)) return;
    const { bytes, licence } = await get();
    const licencePath = `${posix.dirname(path)}/${licence.name}`;
    const write = async () => {
      // A font never lies in a project without its licence.
      if (!(await readFacts(project, licencePath))) await writeInside(project, licencePath, licence.text);
      return { result: await writeInside(project, path, bytes) };
    };
    await writes.change(project, { label: `Added the font ${family}` }, [licencePath, path], write);
  }

  /** `get` is not asked where the project has the file, or is getting it. */
  async function write(
    project: Folder,
    family: string,
    { label, ending, ...face }: FontChoice & { ending: string },
    get: () => Promise<FontFiles>,
  ): Promise<InstalledFont> {
    const name = fileNameOf(family);
    if (!name) throw new Refusal(`${family} has no name a font file can carry.`);
    const path = `fonts/${name}/${name}-${label}${ending}`;
    const key = join(project, path);
    const running = installing.get(key) ?? put(project, family, path, get).finally(() => installing.delete(key));
    installing.set(key, running);
    await running;
    return { path, ...face };
  }

  return {
    write,
    download: fetchBytes,

    async installGoogle(project: Folder, family: string, weight: number, italic: boolean): Promise<InstalledFont> {
      const entry = await catalogue.family(family);
      const choice = pickGoogleFile(entry, Number.isFinite(weight) ? weight : 400, italic);
      return write(project, entry.name, { ...choice, ending: '.ttf' }, async () => {
        // The service refuses an axis that the family does not have.
        const hasItalic = entry.files.some((file) => file.endsWith('i'));
        const slant = choice.style === 'italic' ? 1 : 0;
        const axes = `${entry.name}:${hasItalic ? `ital,wght@${slant},` : 'wght@'}${choice.weight}`;
        const address = await findFile(
          new URLSearchParams({ family: axes }),
          'vantora',
          'This font has no file to download.',
        );
        const licence = { name: `${entry.license}.txt`, text: await catalogue.licenseText(entry) };
        return { bytes: await cached(address, () => fetchBytes(address)), licence };
      });
    },

    /** A font as a `data:` address that can draw this text. */
    sample(family: string, text: string): Promise<string> {
      const key = JSON.stringify([family, text]);
      const known = samples.get(key);
      if (known) return known;
      const made = catalogue.family(family).then(async ({ name }) => {
        const bytes = await cached(key, async () =>
          fetchBytes(
            await findFile(
              new URLSearchParams({ family: name, text }),
              BROWSER_AGENT,
              `Google Fonts served no preview for ${name}.`,
            ),
          ),
        );
        return `data:font/woff2;base64,${bytes.toString('base64')}`;
      });
      samples.set(key, made);
      made.catch(() => samples.delete(key)); // it may come next time
      return made;
    },
  };
}

export type ProjectFonts = ReturnType<typeof createProjectFonts>;
