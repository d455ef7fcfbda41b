import { BROWSER_AGENT } from '@vantora/core/fonts/fontFetch.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { readFacts } from '../files/projectFiles.ts';
import type { ProjectWrites } from '../files/projectWrites.ts';
import { pickGoogleFile, type FontChoice, type GoogleCatalogue } from './googleCatalogue.ts';

const offline = "Couldn't download this font. Check your connection and try again.";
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

/** Brings fonts into projects, each with its licence, and draws samples of them. */
export function createProjectFonts(parts: ProjectFontParts) {
  const { catalogue, writes, cacheFolder, pausesMs = [500, 2000] } = parts;
  const installing = new Map<string, Promise<InstalledFont>>();
  const samples = new Map<string, Promise<string>>();

  async function fetchBytes(address: string, agent?: string): Promise<Buffer> {
    for (const pause of [...pausesMs, undefined]) {
      const signal = AbortSignal.timeout(answerWithinMs);
      const headers = new Headers(agent === undefined ? [] : [['user-agent', agent]]);
      const answer = await parts.fetch(address, { signal, headers }).catch(() => undefined);
      const bytes = answer?.ok ? await answer.arrayBuffer().catch(() => undefined) : undefined;
      if (bytes?.byteLength) return Buffer.from(bytes);
      if (answer && !answer.ok && answer.status < 500 && answer.status !== 429)
        throw new Refusal(`Couldn't download this font (the server answered ${answer.status}).`);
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
  async function findFile(query: URLSearchParams, agent: string): Promise<string> {
    const css = (await fetchBytes(`https://fonts.googleapis.com/css2?${query.toString()}`, agent)).toString('utf8');
    const [, address = ''] = /url\(\s*["']?(https:\/\/fonts\.gstatic\.com\/[^"')\s]+)/.exec(css) ?? [];
    if (!address) throw new Refusal('This font has no file to download.');
    return address;
  }

  async function install(project: Folder, family: string, choice: FontChoice, name: string): Promise<InstalledFont> {
    const folder = `fonts/${name}`;
    const { label, ...face } = choice;
    const path = `${folder}/${name}-${label}.ttf`;
    if (await readFacts(project, path)) return { path, ...face };
    const entry = await catalogue.family(family);
    // The service refuses an axis that the family does not have.
    const hasItalic = entry.files.some((file) => file.endsWith('i'));
    const slant = face.style === 'italic' ? 1 : 0;
    const axes = `${entry.name}:${hasItalic ? `ital,wght@${slant},` : 'wght@'}${face.weight}`;
    const address = await findFile(new URLSearchParams({ family: axes }), 'vantora');
    const bytes = await cached(address, () => fetchBytes(address));
    const licence = `${folder}/${entry.license}.txt`;
    const text = await catalogue.licenseText(entry);
    const write = async () => {
      // A font never lies in a project without its licence.
      if (!(await readFacts(project, licence))) await writeInside(project, licence, text);
      await writeInside(project, path, bytes);
      return { result: undefined };
    };
    await writes.change(project, { label: `Added the font ${entry.name}` }, [licence, path], write);
    return { path, ...face };
  }

  return {
    async installGoogle(project: Folder, family: string, weight: number, italic: boolean): Promise<InstalledFont> {
      const entry = await catalogue.family(family);
      const choice = pickGoogleFile(entry, Number.isFinite(weight) ? weight : 400, italic);
      const name = entry.name.replaceAll(/[^a-z\d]/gi, '');
      if (!name) throw new Refusal(`${family} has no name a font file can carry.`);
      const key = [project, name, choice.label].join('\n');
      const running =
        installing.get(key) ?? install(project, entry.name, choice, name).finally(() => installing.delete(key));
      installing.set(key, running);
      return running;
    },

    /** A font as a `data:` address that can draw this text. */
    sample(family: string, text: string): Promise<string> {
      const key = JSON.stringify([family, text]);
      const known = samples.get(key);
      if (known) return known;
      const made = catalogue.family(family).then(async ({ name }) => {
        const bytes = await cached(key, async () =>
          fetchBytes(await findFile(new URLSearchParams({ family: name, text }), BROWSER_AGENT)),
        );
        return `data:font/woff2;base64,${bytes.toString('base64')}`;
      });
      samples.set(key, made);
      made.catch(() => samples.delete(key)); // it may come next time
      return made;
    },
  };
}
