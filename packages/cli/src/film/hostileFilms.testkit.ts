/** What a stranger's film could try. Each is tried on every road by which films run. */

export interface Surroundings {
  /** A file of the person's, outside the project. */
  diary: string;
  /** Another program on this computer. */
  program: string;
}

interface HostileFilm {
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
    why: 'goes to another program of this computer',
    script: ({ program }) => `setTimeout(() => { location.href = ${JSON.stringify(`${program}page`)}; }, 50);`,
  },
];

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
