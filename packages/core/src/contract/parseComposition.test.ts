/*
 * Holds the readers of a scene to one rule: a scene wrapped in a template gives the same answers
 * as the bare one. Each row of the table names a reader and runs it on both forms of one sample
 * scene, whose results are made comparable through JSON. Two more tests mark the limits: a
 * template that holds no composition stays closed, and a scene opened as the page itself loses its
 * wrapper.
 */
import { expect, test } from 'vitest';
import { compilePage } from '../compile/compilePage.ts';
import { checkFilm } from '../facts/checkFilm.ts';
import { compositionFactsOf, filmDuration } from '../facts/compositionFacts.ts';
import { readAudioGroups } from '../source/audioGroups.ts';
import { readFilmSize } from '../source/filmSize.ts';
import { openSource } from '../source/openSource.ts';
import { relabelRenamedMedia } from '../source/relabelRenamedMedia.ts';
import { mediaClipsOf } from '../words/playingClips.ts';
import { sceneFiles } from '../words/sceneFiles.ts';
import { filmSpeechOf } from '../words/wordPins.ts';
import { parseComposition } from './parseComposition.ts';

/**
 * One scene with something for each reader: a labelled clip with a sound group, a nested mount, a
 * size, and a timeline whose tween (9 s) outlasts the clip (4 s).
 */
const SCENE = `<style>[data-composition-id="card"] { width: 100%; height: 100% }</style>
<div data-composition-id="card" data-width="640" data-height="360">
  <video id="v" data-label="beach" src="sea.mp4" data-start="1" data-duration="4" data-audio-group="sea"></video>
  <i id="inner" data-composition-src="inner.html" data-start="2"></i>
</div>
<script>const tl = gsap.timeline({ paused: true }); window.__timelines["card"] = tl; tl.to("#v", { x: 1, duration: 9 });</script>`;
const inner = '<div data-composition-id="inner" data-duration="12"></div>';
/**
 * Mounts the scene, for the readers that start from a whole film.
 */
const film = `<div data-composition-id="main"><i data-composition-src="card.html" data-start="0"></i></div>`;

test.each([
  ['its facts', (scene: string) => compositionFactsOf(scene)],
  ['its length', (scene: string) => filmDuration(scene, async () => inner)],
  ['its size', readFilmSize],
  ['the scenes that it mounts', (scene: string) => sceneFiles(scene, async () => inner)],
  [
    'its media',
    (scene: string) =>
      mediaClipsOf(parseComposition(scene)).map(({ element, ...clip }) => ({ ...clip, id: element.id })),
  ],
  [
    'what is said in it',
    (scene: string) =>
      filmSpeechOf(
        new Map([
          ['index.html', film],
          ['card.html', scene],
        ]),
      ),
  ],
  ['its groups of sounds', (scene: string) => readAudioGroups(parseComposition(scene)).map(({ id }) => id)],
  ['what it lacks', (scene: string) => checkFilm(scene, 'card.html', () => false).map(({ message }) => message)],
  [
    'labels after a renamed file',
    (scene: string) => openSource(relabelRenamedMedia(scene, 'card.html', 'beach.mp4', 'sea.mp4')).find({ id: 'v' }),
  ],
  [
    'the page that plays it',
    async (scene: string) => {
      const files: Record<string, string> = { 'card.html': scene, 'inner.html': inner };
      // Null stands for a file that the project does not have.
      const project = { readText: async (path: string) => files[path] ?? null };
      return (await compilePage(film, project, { runtimeScript: '' })).html;
    },
  ],
])('a scene may stand in a template: %s', async (_, read) => {
  const [plain, inTemplate] = [await read(SCENE), await read(`<template>${SCENE}</template>`)];
  // Functions and undefined fields drop out on the way through JSON. For a result that is itself
  // undefined, stringify gives no text, which parse would throw on, hence the 'null'.
  const comparable = (value: unknown) =>
    JSON.parse(
      JSON.stringify(value, (key, part: unknown) => {
        // The wrapper shifts each source position by the ten characters of its tag, and links
        // between parents and children run in circles, which stringify refuses.
        if (['sourceCodeLocation', 'parentNode', 'childNodes', 'depth'].includes(key)) return undefined;
        // A Map would turn into {} whatever it holds, and two different ones would seem equal.
        return part instanceof Map ? [...part] : part;
      }) ?? 'null',
    ) as unknown;
  expect(comparable(inTemplate)).toEqual(comparable(plain));
  expect(JSON.stringify(comparable(plain)).length).toBeGreaterThan(1); // it found something
});

test('a template beside the film is what its scripts copy from, and no part of it', () => {
  // This template bears no composition id inside, so its paragraph must not be found, nor its
  // start of 9 seconds counted.
  const page = '<div data-composition-id="a" data-duration="3"></div><template><p data-start="9"></p></template>';
  expect(parseComposition(page).querySelectorAll('p')).toEqual([]);
});

test('a scene in a template is shown by itself too', async () => {
  const { html } = await compilePage(
    `<template>${SCENE}</template>`,
    { readText: async () => inner },
    { runtimeScript: '' },
  );
  expect(html).not.toContain('<template');
  // The scene's own style says only 100%, so this width has to come from its data-width.
  expect(html).toContain('width: 640px');
});
