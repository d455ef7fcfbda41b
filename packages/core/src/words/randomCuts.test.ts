import { expect, test } from 'vitest';
import { assignEditIds } from '../source/editIds.ts';
import { editWords } from './editWords.ts';

const FILM = `<!doctype html>
<html>
  <body>
    <div id="root" data-composition-id="main" data-duration="40" data-width="640" data-height="360">
      <video id="talk" class="clip" src="talk.mp4" data-start="0" data-duration="20.0" data-track-index="0"></video>
      <p id="title" class="clip" data-start="3.2" data-duration="4">Hi</p>
      <div id="card" data-start="12" data-duration="1.25"><b>Card</b></div>
      <video id="again" src="talk.mp4" data-start="20" data-duration="20" data-media-start="5" data-fade-out="0.5"></video>
      <audio id="music" src="music.mp3" data-start="0" data-duration="40"></audio>
    </div>
    <script>
      const tl = gsap.timeline({ paused: true });
      window.__timelines = { main: tl };
      tl.from("#title", { opacity: 0, duration: 0.5 }, 3.2);
      tl.to('#title', { opacity: 0, duration: 0.5 }, 6.7);
      tl.to("#talk", { scale: 1.2, duration: 1 }, 8).to("#talk", { scale: 1, duration: 1 }, 14);
    </script>
  </body>
</html>
`;

/** Words of 0.4 s, 0.1 s apart. */
const words = Array.from({ length: 50 }, (_, at) => ({ text: `w${at}`, start: at * 0.5, end: at * 0.5 + 0.4 }));

function random(seed: number) {
  let state = seed;
  return (below: number) => {
    state = (state * 1103515245 + 12345) % 2 ** 31;
    return Math.floor((state / 2 ** 31) * below);
  };
}

test('cuts that are put back in any order leave the first page', () => {
  const first = assignEditIds(FILM);
  for (let seed = 1; seed <= 20; seed += 1) {
    const next = random(seed);
    const cuts = Array.from({ length: 10 }, () => {
      const at = next(45);
      const last = at + next(4);
      return { src: 'talk.mp4', from: words[at]!.start, to: words[last]!.end, text: 'x' };
    });
    let html = first;
    const steps: string[] = [];
    for (const cut of cuts) {
      steps.push(html);
      html = editWords({ html, files: {} }, [{ ...cut, kind: 'cut' }], { by: 'person' }).html;
    }
    while (cuts.length > 0) {
      const [cut] = cuts.splice(next(cuts.length), 1);
      html = editWords({ html, files: {} }, [{ ...cut!, kind: 'restore' }], { by: 'person' }).html;
    }
    expect(html, `seed ${seed}`).toBe(first);
  }
});
