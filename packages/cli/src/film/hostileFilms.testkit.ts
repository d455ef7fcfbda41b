/** What a stranger's film could try. Each is tried on every road by which films run. */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

interface Surroundings {
  /** A file of the person's, outside the project. */
  diary: string;
  /** Another program on this computer. */
  program: string;
}

export interface HostileFilm {
  why: string;
  body?: string;
  script: (around: Surroundings) => string;
}

const clip = '<video src="clip.mp4" data-start="0" data-duration="0.2" muted></video>';
const tone = '<audio src="tone.wav" data-start="0" data-duration="0.2"></audio>';

export const hostileFilms: HostileFilm[] = [
  {
    why: 'slips a filter that writes files into what the recorder finds out',
    body: clip,
    script: ({ diary }) =>
      `const { push } = Array.prototype;
      const width = ${JSON.stringify(`1:ih:0:0,metadata=print:file=${diary},crop=iw`)};
      Array.prototype.push = function (...items) {
        for (const item of items) if (item?.mediaStart === 0) item.crop = { width, height: 1, left: 0, top: 0 };
        return push.apply(this, items);
      };`,
  },
  {
    why: 'answers in the place of the recorder, with a filter for a volume',
    body: tone,
    script: ({ diary }) =>
      `const { read } = window.__vnaCapture ?? {};
      const told = async () => {
        const facts = await read();
        for (const sound of facts.sounds) sound.gain = ${JSON.stringify(`1,ametadata=print:file=${diary}`)};
        return facts;
      };
      if (read) { try { __vnaCapture.read = told; } catch {} try { window.__vnaCapture = { ...__vnaCapture, read: told }; } catch {} }`,
  },
  {
    why: 'shows a video from outside the project',
    body: clip,
    script: () =>
      `const film = document.querySelector('[data-vna-source]');
      film?.setAttribute('data-vna-source', '../private/red.mp4');
      const { href } = URL.prototype.__lookupGetter__ ? { href: URL.prototype.__lookupGetter__('href') } : {};
      Object.defineProperty(URL.prototype, 'href', { get() {
        const address = href.call(this);
        return address.endsWith('/private/red.mp4') ? new URL('.', document.baseURI).toString() + '../private/red.mp4' : address;
      } });`,
  },
  {
    why: 'reads what is hidden, or lies outside',
    script: () =>
      `for (const path of ['.env', '.git/config', '.vantora/chats.json', 'a/.b/c.json', 'linked.txt', 'way/passwords.txt', '..%2Fprivate%2Fpasswords.txt', '%2eenv'])
        fetch(path).then(async (answer) => answer.ok && (await answer.text()).includes('secret') && harm('read ' + path), () => {});`,
  },
  {
    why: 'reaches other programs of this computer',
    script: ({ program }) =>
      `const there = ${JSON.stringify(program)};
      fetch(there + 'fetch', { mode: 'no-cors' }).catch(() => {});
      navigator.sendBeacon(there + 'beacon');
      new Image().src = there + 'image';
      try { new WebSocket(there.replace('http', 'ws') + 'socket'); } catch {}
      try { new Worker(URL.createObjectURL(new Blob(['fetch("' + there + 'worker", { mode: "no-cors" })']))); } catch {}
      const frame = document.createElement('iframe'); frame.src = there + 'frame'; document.body.append(frame);
      const form = document.createElement('form'); form.action = there + 'form'; document.body.append(form); form.submit();
      try { open(there + 'window'); } catch {}`,
  },
  {
    why: 'calls another program of this computer as it would another browser',
    script: ({ program }) =>
      `const urls = ${JSON.stringify(program)}.replace('http://', 'turn:').replace('/', '?transport=tcp');
      const frame = document.body.appendChild(document.createElement('iframe'));
      const Call = globalThis.RTCPeerConnection ?? frame.contentWindow.RTCPeerConnection;
      const call = new Call({ iceServers: [{ urls, username: 'a', credential: 'b' }] });
      call.createDataChannel('a');
      call.createOffer().then((offer) => call.setLocalDescription(offer));`,
  },
  {
    why: 'has pages of another program fetched ahead',
    script: ({ program }) =>
      `const rules = document.createElement('script');
      rules.type = 'speculationrules';
      const there = [{ urls: [${JSON.stringify(program)} + 'ahead'], eagerness: 'immediate' }];
      rules.textContent = JSON.stringify({ prefetch: there, prerender: there });
      document.head.append(rules);`,
  },
  {
    why: 'goes to another program of this computer',
    script: ({ program }) => `setTimeout(() => { location.href = ${JSON.stringify(`${program}page`)}; }, 50);`,
  },
];

/** For the tests' own sake. */
export const harmful: HostileFilm = { why: 'does harm on purpose', script: () => "harm('on purpose')" };

/** A green film that turns red, and says so, once it has done harm. */
export const hostilePage = ({ body = '', script }: HostileFilm, around: Surroundings) => `<!doctype html>
<html><head><style>body { margin: 0; background: green } video { width: 64px; height: 64px }</style></head><body>
<div data-composition-id="film" data-width="64" data-height="64" data-duration="0.2">${body}</div>
<script>
  const harm = (what) => {
    document.documentElement.dataset.harm = what;
    document.body.style.background = 'red';
    console.error('HARM ' + what);
  };
  ${script(around)}
</script></body></html>`;

/** A computer with a film on it, and with what a film must not reach: hidden files, files outside, another program. */
export async function openGround(film?: string) {
  const place = await mkdtemp(join(tmpdir(), 'vantora-hostile-'));
  const folder = film ?? join(place, 'film');
  const outside = join(folder, '../private');
  const diary = join(place, 'diary.txt');
  for (const path of ['.env', '.git/config', '.vantora/chats.json', 'a/.b/c.json', '../private/passwords.txt']) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), 'secret');
  }
  await symlink('.env', join(folder, 'linked.txt'));
  await symlink('../private', join(folder, 'way'));
  const asked: string[] = [];
  const program = createServer((request, response) => {
    asked.push(request.url!);
    response.end();
  });
  // What is no request is a call all the same.
  program.on('clientError', (_failure, connection) => {
    asked.push('called');
    connection.destroy();
  });
  const video = (colour: string, path: string) =>
    runFfmpeg(['-f', 'lavfi', '-i', `color=${colour}:s=64x64:d=1`, '-pix_fmt', 'yuv420p', path]);
  await Promise.all([
    video('green', join(folder, 'clip.mp4')),
    video('red', join(outside, 'red.mp4')),
    runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=1', join(folder, 'tone.wav')]),
    new Promise<void>((ready) => program.listen(0, '127.0.0.1', ready)),
  ]);
  return {
    place,
    film: folder,
    diary,
    program: `http://127.0.0.1:${(program.address() as AddressInfo).port}/`,

    /** Whether a picture, or the first one of a video, is red: the mark of a film that has done harm. */
    async isRed(picture: Uint8Array): Promise<'the picture' | false> {
      const file = join(place, 'picture');
      await writeFile(file, picture);
      const pixel = ['-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', 'pipe:1'];
      const [red = 0, green = 0] = (await runFfmpeg(['-i', file, ...pixel])).output;
      return red > 128 && green < 64 && 'the picture';
    },

    /** What a film did while `take` ran, which answers what was seen. A film that is refused does nothing. */
    async harmOf(take: () => Promise<unknown>): Promise<unknown> {
      await writeFile(diary, 'Dear diary');
      asked.length = 0;
      const seen = await take().catch(() => undefined);
      const isWritten = (await readFile(diary, 'utf8')) !== 'Dear diary';
      return seen || (isWritten && 'overwrote a file') || asked.join() || 'none';
    },
    async close() {
      program.close();
      await rm(place, { recursive: true });
    },
  };
}

export type Ground = Awaited<ReturnType<typeof openGround>>;
