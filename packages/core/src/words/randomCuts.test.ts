/*
 * Runs 200 cuts from a fixed seed through `editWords` in batches, on a page with one scene, and
 * then restores them in a shuffled order. After each batch of cuts the words still heard are
 * compared with those that no open cut covers. Once all are restored, the texts must equal the
 * first ones character for character, so spellings such as `40.0` and the script's remark have to
 * survive too.
 */
import type { WordEdit } from '@vantora/studio-contracts/words/wordStretch.ts';
import { wordSpans } from '@vantora/studio-contracts/words/wordSpans.ts';
import { expect, test } from 'vitest';
import { assignEditIds } from '../source/editIds.ts';
import { editWords } from './editWords.ts';
import { filmSpeechOf } from './wordPins.ts';

/**
 * `sound` is in step with `talk`: both have an offset of 0 between recording and page. `other`
 * shares their link but is off by 3.25 - 0.5 = 2.75 seconds. The unnamed video plays `talk.mp4`
 * again at double speed, seconds 5 to 25 of it in 10 seconds.
 */
const FILM = `<!doctype html>
<html>
  <head><style>#talk { width: 50%; } #talk, .b > #again { top: 0; }</style></head>
  <body>
    <div id="root" data-composition-id="main" data-duration="112" data-width="640" data-height="360">
      <video id="talk" class="clip" src="talk.mp4" data-start="0" data-duration="40.0" data-track-index="0" muted data-link="one"></video>
      <audio id="sound" src="talk.mp4" data-start="0" data-duration="40" data-link="one" data-fade-out="0.5" data-volume="0.8"></audio>
      <audio id="other" src="mic.wav" data-start="0.5" data-duration="39" data-media-start="3.25" data-link="one"></audio>
      <p id="title" class="clip" data-start="3.2" data-duration="4">Hi</p>
      <p id="next" class="clip" data-start="title + 0.5" data-duration="2">there</p>
      <div class="box" data-start="12.333333" data-duration="1.25"><b data-start="12.5" data-duration="0.4">Card</b></div>
      <video src="talk.mp4" data-start="40" data-duration="10" data-media-start="5" data-playback-rate="2"></video>
      <video id="ramp" src="fourth.mp4" data-start="100" data-duration="12" data-automation='{"version":1,"lanes":[{"target":"rate","points":[{"t":0,"v":1},{"t":6,"v":3},{"t":12,"v":1}]}]}'></video>
      <div id="scene" data-composition-src="scenes/a.html" data-start="50" data-duration="30"></div>
      <div id="in" data-composition-id="in" data-start="80" data-duration="20">
        <video id="inner" src="third.mp4" data-start="2" data-duration="18"></video>
        <i data-start="5" data-duration="6"></i>
      </div>
      <audio id="music" src="music.mp3" data-start="0" data-duration="100" data-automation='{"version":1,"lanes":[{"target":"volume","points":[{"t":0,"v":1},{"t":50,"v":0.2}]}]}'></audio>
    </div>
    <script>
      const tl = gsap.timeline({ paused: true });
      window.__timelines = { main: tl };
      tl.from("#title", { opacity: 0, duration: 0.5 }, 3.2); // comes in
      tl.to('#title', { opacity: 0, duration: 0.5 }, 6.7);
      tl.to("#talk", { scale: 1.2, duration: 1 }, 8).to("#talk", { scale: 1, duration: 1 }, 14);
    </script>
  </body>
</html>
`;
const SCENE = `<template>
  <div data-composition-id="a" data-duration="30">
    <audio id="voice" src="second.wav" data-start="1" data-duration="25" data-automation='{"version":1,"lanes":[{"target":"volume","points":[{"t":0,"v":0},{"t":10,"v":1}]}]}'></audio>
    <h1 data-start="4" data-duration="9">Scene</h1>
  </div>
</template>
`;

/** Words of 0.4 s, 0.1 s apart. */
const words = Array.from({ length: 80 }, (_, at) => ({ text: `w${at}`, start: at * 0.5, end: at * 0.5 + 0.4 }));
const recordings = ['talk.mp4', 'second.wav', 'third.mp4', 'fourth.mp4'];

function random(seed: number) {
  let state = seed;
  return (below: number) => {
    // The product can pass 2 ** 53 and be rounded, but the same seed still gives the same numbers.
    // The remainder stays below 2 ** 31, so the answer is a whole number from 0 to `below` - 1.
    state = (state * 1103515245 + 12345) % 2 ** 31;
    return Math.floor((state / 2 ** 31) * below);
  };
}

interface Texts {
  html: string;
  files: Record<string, string>;
}

function edit({ html, files }: Texts, changes: WordEdit[]): Texts {
  const answer = editWords({ html, files }, changes, { by: 'person' });
  // Scenes that the answer does not mention keep their earlier text.
  return { html: answer.html, files: { ...files, ...answer.files } };
}

/** Each word that is still heard, as often as it is. */
function heard({ html, files }: Texts): string[] {
  const { clips } = filmSpeechOf(new Map([['index.html', html], ...Object.entries(files)]));
  return recordings.flatMap((src) => wordSpans(words, clips.get(src) ?? []).map(({ text }) => `${src} ${text}`));
}

test('of 200 random cuts no word is heard, and put back in any order they leave the first page', () => {
  // Edit ids are put in beforehand, so that the final comparison does not trip over ids that an
  // edit would add.
  const first: Texts = { html: assignEditIds(FILM), files: { 'scenes/a.html': assignEditIds(SCENE) } };
  const next = random(7);
  const cuts = Array.from({ length: 200 }, () => {
    // The last word is at most 75 + 3 = 78, within the 80 that exist. Cuts may overlap or repeat.
    const at = next(76);
    return { src: recordings[next(4)]!, from: at, to: at + next(4), text: 'x' };
  });
  // Word numbers become seconds: words 10 to 12 give 5.0 to 6.4.
  const stretch = ({ from, to, ...cut }: (typeof cuts)[number]) => ({
    ...cut,
    from: words[from]!.start,
    to: words[to]!.end,
  });
  const open: typeof cuts = [];
  const all = heard(first);
  let film = first;
  const check = (why: string) => {
    // `to` is itself cut, hence the + 1. A word stays out while even one open cut covers it.
    const isOut = (word: string) =>
      open.some(({ src, from, to }) => words.slice(from, to + 1).some(({ text }) => word === `${src} ${text}`));
    expect(heard(film), why).toEqual(all.filter((word) => !isOut(word)));
  };
  while (cuts.length > 0) {
    const some = cuts.splice(0, 1 + next(19));
    film = edit(
      film,
      some.map((cut) => ({ ...stretch(cut), kind: 'cut' })),
    );
    open.push(...some);
    check(`after ${open.length} cuts`);
  }
  while (open.length > 0) {
    // Once `open` runs empty, `splice` gives empty lists, which `flat` drops, so the last batch
    // may be smaller than drawn.
    const some = Array.from({ length: 1 + next(19) }, () => open.splice(next(open.length), 1)).flat();
    film = edit(
      film,
      some.map((cut) => ({ ...stretch(cut), kind: 'restore' })),
    );
  }
  expect(film.html).toBe(first.html);
  expect(film.files).toEqual(first.files);
});
