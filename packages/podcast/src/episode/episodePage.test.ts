/*
 * Builds an episode from a real transcript and simulated cameras, then checks the finished page by
 * measuring its markup. `make` runs the whole path to HTML, `clipsOf` reads the clips back out of
 * it, and `inStep` compares sound and picture moment by moment. The same measure is taken again
 * after words are restored and cut, so edits are held to the standard of a fresh page. Further
 * tests look at the one-shot style and at the page with all cameras.
 */
import { editWords } from '@vantora/core/words/editWords.ts';
import type { RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { sessionDevices } from '../../../../dev/films/makeSession.ts';
import { episodeFaces } from '../framing/episodeFaces.ts';
import { turnsFromWords } from '../people/seatsOfTurns.ts';
import { episodeWork } from './episodeWork.ts';
import { buildLanesPage } from './lanesPage.ts';
import { makeEpisode } from './makeEpisode.ts';

const src = 'podcast/media/talk.m4a';
/**
 * The path is relative to the working directory, so the tests have to run from the root of the
 * repository.
 */
const talk = JSON.parse(readFileSync('dev/films/talk/assets/talk.transcript.json', 'utf8')) as {
  words: RecordedWord[];
};
/**
 * Words carry the same `src` as the sound clips on the page; edits name that source as well.
 */
const words = talk.words.map((word, index) => ({ ...word, id: `w${index}`, index, src }));
const cameras: CameraRecord = {
  schema: 1,
  folder: '/session',
  analysis: {
    cameras: sessionDevices.map(({ name, file, began, ppm }) => {
      const of = { rel: file, duration: 60 - began, status: 'placed' as const, maxResidualMs: 0, segments: [] };
      // `s` is the speed of the camera's clock: a `ppm` of 50 gives 1.00005, which adds up to 3 ms
      // in 60 seconds.
      return { name, fps: 25, size: { width: 640, height: 360 }, runs: [[{ ...of, s: 1 + ppm / 1e6 }]] };
    }),
    session: {
      duration: 60,
      clips: sessionDevices.map(({ name, file, began }) => {
        // Each camera runs from `began` to the end of the 60 seconds, so a late one has a shorter
        // file and no picture before.
        return { camera: name, rel: file, start: began, mediaStart: 0, duration: 60 - began };
      }),
      audio: [{ rel: 'TALK_LR.WAV', start: 0 }],
      flags: [],
    },
    takes: [],
    mics: [],
  },
  labels: {
    wide: 'WIDE',
    seats: [0, 1],
    labels: sessionDevices.map(({ name, near }) => ({ camera: name, seat: near ?? null })),
  },
};

const make = (fillers: 'cut' | 'mute') =>
  makeEpisode(
    {
      ...{
        title: 'Talk',
        cameras,
        words,
        turns: turnsFromWords(words),
        grades: {},
        overlaps: [],
        laughs: [],
        gaps: [],
      },
      settings: { style: 'speaker-cuts', silence: 'faster', fillers, noise: 'keep', production: 'cut' },
      sounds: [{ rel: 'TALK_LR.WAV', start: 0, duration: 60 }],
      // Sound rows all get the transcript's source, by which `inStep` later tells sound from
      // picture.
      srcOf: (kind, rel) => (kind === 'audio' ? src : rel),
      faces: (order) =>
        episodeFaces({
          ...{ ...order, project: '', lookAt: undefined, pathOf: String, wide: 'WIDE', sizes: new Map() },
          signal: new AbortController().signal,
        }),
    },
    async (name, request) => episodeWork[name](request as never) as never,
  );

interface Clip {
  file: string;
  start: number;
  end: number;
  /** Second of the recording that it plays at the film's beginning, if it played then. */
  offset: number;
}

function clipsOf(html: string): Clip[] {
  return [...html.matchAll(/<(?:audio|video)([^>]*)>/g)].map(([, tag]) => {
    // An attribute that is not on the tag counts as 0, as the page leaves out a media start of 0.
    const of = (name: string) => Number(new RegExp(`data-${name}="([^"]*)"`).exec(tag!)?.[1] ?? 0);
    const file = /src="([^"]*)"/.exec(tag!)![1]!;
    const began = sessionDevices.find((device) => device.file === file)?.began ?? 0;
    const start = of('start');
    // A camera that began at 2 and plays its second 11 at film time 10 has 11 + 2 - 10 = 3. Sound
    // that plays its second 13 there has 3 too, so the two are in step.
    return { file, start, end: start + of('duration'), offset: of('media-start') + began - start };
  });
}

/** By how much picture and sound are apart at worst, and for how long there is no picture. */
function inStep(html: string): { apart: number; dark: number } {
  const clips = clipsOf(html);
  const sounds = clips.filter(({ file }) => file === src);
  let [apart, dark] = [0, 0];
  // Samples lie 10 ms apart and begin 5 ms inside a clip, which keeps them off seams that fall on
  // whole hundredths.
  for (const { start, end, offset } of sounds)
    for (let at = start + 0.005; at < end; at += 0.01) {
      const shown = clips.filter((clip) => clip.file !== src && clip.start <= at && clip.end > at);
      // Two pictures at once count as dark too: exactly one has to show.
      if (shown.length !== 1) dark += 0.01;
      for (const clip of shown) apart = Math.max(apart, Math.abs(clip.offset - offset));
    }
  // Rounding removes the error that many additions of 0.01 leave behind.
  return { apart, dark: Math.round(dark * 100) / 100 };
}

/**
 * One picture at the 25 fps of the cameras, in seconds.
 */
const frame = 0.04;
const edit = (kind: 'cut' | 'restore', from: number, to: number) => ({ kind, src, from, to, text: 'word' });

test.each(['cut', 'mute'] as const)(
  'picture and sound stay in step however words go and come back: %s',
  async (way) => {
    const { html, rows, plan } = await make(way);
    // A fresh page has to be exact to within 5 ms; after edits less than one frame is allowed.
    expect(inStep(html)).toEqual({ apart: expect.closeTo(0, 2), dark: 0 });
    expect(rows.duration).toBeCloseTo(clipsOf(html).at(-1)!.end, 2);
    expect(plan.shots!.length).toBeGreaterThan(4);

    const options = { by: 'person' as const, wordsOf: () => words };
    // Times are seconds of the recording, not of the film. Both restores go in together, and the
    // later cut works on the page that they leave.
    const back = editWords({ html, files: {} }, [edit('restore', 6.77, 7.03), edit('restore', 11.84, 15.78)], options);
    expect(back.made).toEqual([0, 1]);
    expect(inStep(back.html).apart).toBeLessThan(frame);
    expect(inStep(back.html).dark).toBe(0);
    const less = editWords({ html: back.html, files: {} }, [edit('cut', 28.38, 29.06)], options);
    expect(less.made).toEqual([0]);
    expect(inStep(less.html).apart).toBeLessThan(frame);
    expect(inStep(less.html).dark).toBe(0);
  },
);

test('one shot shows the whole episode, also while nobody has told whom the cameras show', () => {
  const settings = { style: 'one-shot', silence: 'off', fillers: 'off', noise: 'keep', production: 'keep' } as const;
  const { clips } = cameras.analysis.session;
  const talk = { words, settings, duration: 60, clips, turns: turnsFromWords(words), overlaps: [] };
  const { plan, planned } = episodeWork.shots({ ...talk, labels: undefined });
  // The kept spans add up to the episode's length, where the single shot has to end.
  const seconds = plan.keep.reduce((sum, { end, start }) => sum + end - start, 0);
  expect(planned).toMatchObject([{ camera: 'CAM A', start: 0, end: expect.closeTo(seconds, 3) as number }]);
});

test('the page with all cameras has each on a track of its own, and colour lanes only where they are graded', () => {
  // Without grades there must be no trace of colour lanes; an empty set of grades is already
  // enough to bring them in.
  const plain = buildLanesPage(cameras);
  expect([...plain.matchAll(/<video[^>]*data-track-index="(\d)"/g)].map(([, track]) => track)).toEqual(['1', '2', '3']);
  expect(plain).not.toMatch(/data-color-group|data-colour-lanes|<audio[^>]*data-media-start/);
  expect(buildLanesPage(cameras, { grades: {} })).toContain('data-color-group');
});
