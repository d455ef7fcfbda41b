import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { openInside } from '@vantora/system/files/insideProject.ts';
import { openStable } from '@vantora/system/files/openStable.ts';
import { randomUUID } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import { extname } from 'node:path';
import { mimeTypes } from './mimeTypes.data.ts';
import type { ServedFiles } from './servedFiles.ts';
import type { PageHost } from './studioServer.ts';

const mostVideos = 24;
const mostLooks = 200;

interface Preview {
  /** One page asks for one file once. */
  key: string;
  kind: 'video' | 'look';
  path: string;
  type: string;
  file: FileHandle;
  /** How often the page has asked for it. */
  uses: number;
  release: () => void;
}

/** What a page may show of the disk, by the first bytes; names can lie. */
const signatures: [type: string, pattern: RegExp][] = [
  ['image/png', /^\x89PNG\r\n/],
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/gif', /^GIF8[79]a/],
  ['image/webp', /^RIFF[^]{4}WEBP/],
  ['image/avif', /^[^]{4}ftypavi[fs]/],
  ['video/mp4', /^[^]{4}ftyp/],
  ['video/webm', /^[^]E\xdf\xa3/],
];

async function sniff(file: FileHandle): Promise<string | undefined> {
  const { bytesRead, buffer } = await file.read(Buffer.alloc(16), 0, 16, 0);
  const start = buffer.toString('latin1', 0, bytesRead);
  return signatures.find(([, pattern]) => pattern.test(start))?.[0];
}

export interface LocalPreviewsParts {
  files: ServedFiles;
  /** The origin of the windows: only its pages, and those of browser tabs, may read the pictures' content. */
  appOrigin: string;
  port: () => number;
}

/** Files of the disk that a page was allowed to show, each on a host that nobody can guess, until the page is gone. */
export function createLocalPreviews({ files, appOrigin, port }: LocalPreviewsParts) {
  const previews = new Map<string, Preview>();
  let openingVideos = 0;
  const ofKind = (kind: Preview['kind']) => [...previews].filter(([, preview]) => preview.kind === kind);
  const address = (host: string) => `http://${host}.page.localhost:${port()}/media`;

  /** `signal` ends when the asking page is gone. */
  function keep(preview: Omit<Preview, 'release' | 'uses'>, signal: AbortSignal): string {
    const host = `${preview.kind}-${randomUUID()}`;
    const release = () => {
      signal.removeEventListener('abort', release);
      if (previews.delete(host)) void preview.file.close();
    };
    previews.set(host, { ...preview, uses: 1, release });
    signal.addEventListener('abort', release, { once: true });
    return address(host);
  }

  const known = (key: string) => [...previews].find(([, preview]) => preview.key === key)?.[0];
  function again(host: string): string {
    previews.get(host)!.uses++;
    return address(host);
  }

  return {
    /** Nothing when the path is no video. `page` names the asking page. */
    async openVideo(page: string, signal: AbortSignal, path: string): Promise<string | undefined> {
      if (kindOf(path) !== 'video') return undefined;
      const named = mimeTypes[extname(path).toLowerCase()];
      // Cameras have endings that mean something else on the web, or nothing.
      const type = named?.startsWith('video/') ? named : 'video/mp4';
      signal.throwIfAborted();
      const key = `${page} ${path}`;
      const before = known(key);
      if (before) return again(before);
      if (ofKind('video').length + openingVideos >= mostVideos) throw new Refusal('Too many video previews are open.');
      openingVideos++;
      const file = await openStable(path)
        .catch(() => undefined)
        .finally(() => openingVideos--);
      if (!file) return undefined;
      const meanwhile = known(key);
      if (!meanwhile && !signal.aborted) return keep({ key, kind: 'video', path, type, file }, signal);
      await file.close();
      signal.throwIfAborted();
      return again(meanwhile!);
    },

    async openLook(page: string, signal: AbortSignal, folder: string, path: string): Promise<string | undefined> {
      const file = await openInside(folder, path).catch(() => undefined);
      if (!file) return undefined;
      const [type, { dev, ino }] = await Promise.all([sniff(file), file.stat()]);
      const key = `${page} ${dev}:${ino}`;
      const before = known(key);
      if (!type || before || signal.aborted) {
        const shown = before && again(before);
        await file.close();
        return shown;
      }
      const url = keep({ key, kind: 'look', path, type, file }, signal);
      const looks = ofKind('look');
      if (looks.length > mostLooks) looks[0]![1].release();
      return url;
    },

    /** The page shows it no more; another part of it still may. */
    release(url: string): void {
      const preview = URL.canParse(url) ? previews.get(new URL(url).hostname.split('.')[0]!) : undefined;
      if (preview && --preview.uses === 0) preview.release();
    },

    serve: (async (request, host) => {
      const preview = previews.get(host);
      if (!preview || new URL(request.url).pathname !== '/media' || !['GET', 'HEAD'].includes(request.method))
        return undefined;
      const { kind, file, path, type } = preview;
      if (kind === 'look' && (await sniff(file)) !== type) return undefined;
      const origin = request.headers.get('origin') ?? '';
      const fromApp = [appOrigin, `http://127.0.0.1:${port()}`].includes(origin);
      return files.serveOpen(request, file, path, {
        'content-type': type,
        'cache-control': 'no-store',
        ...(fromApp && { 'access-control-allow-origin': origin, vary: 'Origin' }),
      });
    }) satisfies PageHost,
  };
}

export type LocalPreviews = ReturnType<typeof createLocalPreviews>;
