import { builtInFaces } from '@vantora/core/build/builtInFonts.ts';
import { familyKey } from '@vantora/core/fonts/families.ts';
import { BROWSER_AGENT } from '@vantora/core/fonts/fontFetch.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { bodyOf } from '@vantora/system/http/request.ts';
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { readFacts } from '../files/projectFiles.ts';
import type { ProjectWrites } from '../files/projectWrites.ts';
import { fontLossOf, noteFontLoss } from './fontLoss.ts';
import { pickGoogleFile, type FontChoice, type GoogleCatalogue, type GoogleFamily } from './googleCatalogue.ts';

const googleOffline = "Couldn't download this font. Check your connection and try again.";
const fontRefused = (status: number) => `Couldn't download this font (the server answered ${status}).`;
const sampleRefused = (status: number) => `Google Fonts answered ${status}.`;
const silenceMs = 15_000;
const largestFont = 64 * 1024 * 1024;

interface DownloadOptions {
  agent?: string;
  /** The sentences for no answer, and for one that says no. */
  offline?: string;
  refused?: (status: number) => string;
  redirect?: 'follow' | 'error';
}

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

/** Of a font that comes with the app, where one of its files has all of the letters. */
async function builtInSample(family: string, text: string): Promise<string | undefined> {
  const characters = Array.from(text, (letter) => letter.codePointAt(0)!);
  const { faces = [] } = (await builtInFaces(familyKey(family), characters)) ?? {};
  const [upright, ...others] = faces.filter(({ style }) => style === 'normal');
  return others.length ? undefined : upright?.dataUri;
}

/** Brings fonts into projects, each with its licence, and draws samples of them. */
export function createProjectFonts(parts: ProjectFontParts) {
  const { catalogue, writes, cacheFolder, pausesMs = [500, 2000] } = parts;
  const installing = new Map<string, Promise<void>>();
  const samples = new Map<string, Promise<string>>();

  /** A large font on a slow line takes minutes: only silence ends a download. Status 0: there was no answer. */
  async function fetchOnce(address: string, options: RequestInit): Promise<{ status: number; bytes?: Buffer }> {
    const stop = new AbortController();
    const silence = setTimeout(
      () => stop.abort(new DOMException('The font stopped coming.', 'TimeoutError')),
      silenceMs,
    );
    const began = Date.now();
    const lost = (cause: unknown) => noteFontLoss(fontLossOf(address, cause, Date.now() - began));
    try {
      const answer = await parts.fetch(address, { ...options, signal: stop.signal });
      if (!answer.ok) {
        lost(answer.status);
        return { status: answer.status };
      }
      const chunks: Uint8Array[] = [];
      for await (const chunk of bodyOf(answer as Parameters<typeof bodyOf>[0], largestFont)) {
        silence.refresh();
        chunks.push(chunk);
      }
      return { status: answer.status, bytes: Buffer.concat(chunks) };
    } catch (failure) {
      lost(failure);
      return { status: 0 };
    } finally {
      clearTimeout(silence);
    }
  }

  async function fetchBytes(address: string, how: DownloadOptions = {}): Promise<Buffer> {
    const { agent, offline = googleOffline, refused = fontRefused, redirect = 'follow' } = how;
    for (const pause of [...pausesMs, undefined]) {
      const { status, bytes } = await fetchOnce(address, { headers: agent ? { 'user-agent': agent } : {}, redirect });
      if (bytes?.length) return bytes;
      if (status >= 300 && status < 500 && status !== 429) throw new DownloadRefused(refused(status));
      if (pause !== undefined) await wait(pause);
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
  async function findFile(query: URLSearchParams, how: DownloadOptions, none: string): Promise<string> {
    const css = (await fetchBytes(`https://fonts.googleapis.com/css2?${query.toString()}`, how)).toString('utf8');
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

  async function googleFile({ files, name }: GoogleFamily, { style, weight }: Omit<FontChoice, 'label'>) {
    // The service refuses an axis that the family does not have.
    const hasItalic = files.some((file) => file.endsWith('i'));
    const slant = style === 'italic' ? 1 : 0;
    const axes = `${name}:${hasItalic ? `ital,wght@${slant},` : 'wght@'}${weight}`;
    const query = new URLSearchParams({ family: axes });
    const find = () => findFile(query, { agent: 'vantora' }, 'This font has no file to download.');
    // By what was asked, not by its address: only the service knows that, and another project may want it offline.
    return cached(axes, async () => fetchBytes(await find()));
  }

  return {
    write,
    download: fetchBytes,

    /** The upright file of exactly this weight, with the family's own spelling. */
    async googleWeight(family: string, weight: number): Promise<{ name: string; bytes: Buffer }> {
      const entry = await catalogue.family(family);
      const { files, name } = entry;
      if (!files.includes(String(weight))) {
        const weights = files.filter((file) => !file.endsWith('i')).map(Number);
        throw new Refusal(
          weights.length
            ? `${name} has no ${weight} weight. Its weights are ${weights.toSorted((a, b) => a - b).join(', ')}.`
            : `${name} only comes as one variable file, which a kit cannot hold yet.`,
        );
      }
      return { name, bytes: await googleFile(entry, { style: 'normal', weight: String(weight) }) };
    },

    async installGoogle(project: Folder, family: string, weight: number, italic: boolean): Promise<InstalledFont> {
      const entry = await catalogue.family(family);
      const choice = pickGoogleFile(entry, Number.isFinite(weight) ? weight : 400, italic);
      return write(project, entry.name, { ...choice, ending: '.ttf' }, async () => {
        const licence = { name: `${entry.license}.txt`, text: await catalogue.licenseText(entry) };
        return { bytes: await googleFile(entry, choice), licence };
      });
    },

    /** A font as a `data:` address that can draw this text. */
    sample(family: string, text: string): Promise<string> {
      const key = JSON.stringify([family, text]);
      const known = samples.get(key);
      if (known) return known;
      const fetched = async () => {
        const { name } = await catalogue.family(family);
        const how = { agent: BROWSER_AGENT, refused: sampleRefused };
        const none = `Google Fonts served no preview for ${name}.`;
        const query = new URLSearchParams({ family: name, text });
        const bytes = await cached(key, async () => fetchBytes(await findFile(query, how, none), how));
        return `data:font/woff2;base64,${bytes.toString('base64')}`;
      };
      const made = builtInSample(family, text).then((own) => own ?? fetched());
      samples.set(key, made);
      made.catch(() => samples.delete(key)); // it may come next time
      return made;
    },
  };
}

export type ProjectFonts = ReturnType<typeof createProjectFonts>;
