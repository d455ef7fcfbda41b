/*
 * Runs the acts of starting, making and undoing against a faked desktop and reads the outcome from
 * the real podcast store. The store is shared by both tests, so each uses a project path of its
 * own. The fakes answer by what has been asked so far, which lets one test go through a refusal
 * and the success after it.
 */
import type { PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import { expect, test } from 'vitest';
import { fakeDesktop } from '../../composer/desktop.testkit.ts';
import { columnStep, shownStatus } from '../columnStep.ts';
import { changePodcast, podcastOf, type DoneStatus } from '../podcastStore.ts';
import { makeEpisode, undoEpisode } from './makeEpisode.ts';
import { startPodcast } from './startPodcast.ts';

const done: DoneStatus = { state: 'done', folder: '/rec', rows: [], mics: 0, micNames: [], recording: 60 };
/**
 * Only the fields that these tests touch; the cast to `never` lets the partial record pass as a
 * whole one.
 */
const episode = { ...{ seconds: 40, silence: 'tight', fillers: 'cut', style: 'calm' }, summary: {} } as never;

test('a recording that is refused leaves its reason, and a project that has a cut offers another one', async () => {
  let status: PodcastStatus | null = { ...done, episode };
  const refuse = async () => {
    // Checked inside the call, as the running state has to show while the desktop has not answered
    // yet.
    expect(shownStatus(podcastOf('/taken')).state).toBe('running');
    throw new Error('This project already has a cut.');
  };
  fakeDesktop({ podcast: { start: refuse, status: async () => status } });
  await expect(startPodcast('/taken', '/other', { footage: ['a.mp4'] })).rejects.toThrow('already has a cut');
  const kept = { folder: '/other', footage: ['a.mp4'], hasCut: true };
  expect(podcastOf('/taken').startProblem, 'the next try takes the same files').toMatchObject(kept);

  // Here the status itself tells of the failure for the folder that was asked for, so no separate
  // start problem is expected.
  status = { state: 'failed', folder: '/other', error: 'CAM C has no sound.' };
  await expect(startPodcast('/taken', '/other')).rejects.toThrow();
  expect(podcastOf('/taken')).toMatchObject({ startProblem: null, status });
});

test('an episode that waits for the voices is made once they are given; what is undone in vain keeps it', async () => {
  const asked: object[] = [];
  const answers = [
    { ok: false, error: 'Say whose voice is whose first.', voices: true },
    { ok: true, entryId: 'h1', summary: '', blending: false },
  ];
  const recorded: unknown[] = [];
  fakeDesktop({
    podcast: {
      // Notes the settings, then answers by how many were noted: the first call gets the request
      // for voices, the second the finished cut.
      episode: async (_project: string, settings: object) => (asked.push(settings), answers[asked.length - 1]),
      // The episode joins the status only after the second call, as it would once the cut is made.
      status: async () => ({ ...done, ...(asked.length > 1 && { episode }) }),
      recordEpisodePieces: async (...told: unknown[]) => recorded.push(told[2]),
      undo: async () => ({ ok: false, reason: 'Undo what came after it first.' }),
    },
  });
  // `silence` comes from the picks and `style` from the call; the desktop has to receive both, the
  // second time from the held settings.
  changePodcast('/talk', { status: done, picks: { silence: 'tight' } });
  await makeEpisode('/talk', { style: 'calm' });
  expect(columnStep(podcastOf('/talk'))).toBe('voices');
  const { heldForVoices } = podcastOf('/talk');
  await makeEpisode('/talk', heldForVoices!);
  expect(asked).toEqual([
    { silence: 'tight', style: 'calm' },
    { silence: 'tight', style: 'calm' },
  ]);
  expect(columnStep(podcastOf('/talk'))).toBe('made');
  expect(podcastOf('/talk').picks).toEqual({});

  // Not awaited, so the second call below meets the first one still under way.
  const undoing = undoEpisode('/talk', 'h1');
  expect(await undoEpisode('/talk', 'h1'), 'one at a time').toBe(false);
  expect(await undoing).toBe(false);
  expect(podcastOf('/talk').result).toMatchObject({ ok: true, entryId: 'h1', note: 'Undo what came after it first.' });
});
