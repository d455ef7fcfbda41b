/*
 * Feeds job events to the guide's ask and checks when it opens and ends, where words go that could
 * not be sent, and when Zibbo is visible beside it. The fake desktop catches the listener in
 * `hear`, and `play` sends events through it. The ask lives in a store shared by the tests, so it
 * is reset before each one.
 */
import type { AgentJob, JobEvent } from '@vantora/studio-contracts/runs/agentJob.ts';
import { beforeEach, expect, test } from 'vitest';
import { fakeDesktop } from '../desktop.testkit.ts';
import { projectChat } from '../projectChat.ts';
import { bindChatHost, type Guide } from '../../frame/hosts/hosts.ts';
import { changeAsk, followGuideAsks, sendAskFeedback, useGuideAsk } from './guideAsk.ts';
import { landAtAsk } from './landAtAsk.ts';

let hear: (event: JobEvent) => void;
beforeEach(() => {
  useGuideAsk.setState({ ask: null, earlier: [] });
  // Must stand before `followGuideAsks`, which registers its listener with this desktop.
  fakeDesktop({ agent: { onJobEvent: (listener: typeof hear) => (hear = listener) } });
  followGuideAsks();
});

/** "a:running b/other:done": job, project and status. */
function play(events: string) {
  // `b/other:done` gives id `b`, project `other` and status `done`; `a:running` names no project
  // and falls back to `film`.
  for (const [, id, project = 'film', status] of events.matchAll(/(\w+)(?:\/(\w+))?:(\w+)/g)) {
    hear({ type: 'job', job: { id, status, kind: 'run', projectPath: `/${project}`, video: true } as AgentJob });
  }
  return useGuideAsk.getState().ask;
}

// A job that is first heard of as done opens no ask, nor does one that has failed before. A queued
// job in the same project ends the open ask, and takes its place once done; jobs of another
// project leave it alone.
test.each([
  { events: 'a:done', ask: null },
  { events: 'a:running a:failed a:done', ask: null },
  { events: 'a:running a:done b/other:running b/other:done', ask: { jobId: 'a', ended: false } },
  { events: 'a:running a:done b:queued', ask: { jobId: 'a', ended: true } },
  { events: 'a:running a:done b:queued b:done', ask: { jobId: 'b', ended: false } },
])('$events', ({ ask, events }) => expect(play(events)).toEqual(ask && expect.objectContaining(ask)));

test('words that could not be sent are in the chat’s box', async () => {
  const sentiments: unknown[] = [];
  // `push` answers the new length, so one expression records the sentiment and makes the error.
  bindChatHost({
    feedback: { send: ({ sentiment }) => Promise.reject(new Error(String(sentiments.push(sentiment)))) },
  });
  play('a:running a:done');
  changeAsk('a', { thumb: 'down', parked: true });
  expect(await sendAskFeedback(useGuideAsk.getState().ask!, 'too fast')).toBe(false);
  expect([sentiments, projectChat('/film').draft.read(), useGuideAsk.getState().ask!.layer]).toEqual([
    [-1],
    'too fast',
    'not-sent',
  ]);
});

test('Zibbo stands in its place, and shows only while that place is in view and the ask is open', () => {
  play('a:running a:done');
  document.body.innerHTML = '<div data-zibbo-ask><i></i></div>';
  const slot = document.querySelector('i')!;
  const scrollTo = (top: number) => {
    slot.getBoundingClientRect = () => new DOMRect(40, top, 20, 20);
    slot.parentElement!.dispatchEvent(new Event('scroll'));
  };
  const [visits, opacities]: [Parameters<Guide['visit']>[0][], number[]] = [[], []];
  const guide: Guide = {
    tip: { x: 0.5, y: 0 },
    restingAngle: 8,
    // Records the visit and answers a handle that records each opacity.
    visit: (visit) => (visits.push(visit), { fadeTo: (opacity) => void opacities.push(opacity), end() {} }),
  };
  const stop = landAtAsk(guide, slot, { afterMs: 0, size: 20, onLanded() {}, onAway() {} });
  scrollTo(100);
  expect(visits.map(({ pose, wayHome }) => [pose(), wayHome()])).toEqual([
    [
      { x: 30, y: 100, angle: 8, size: 20 },
      { x: 18, y: 132 },
    ],
  ]);
  // Out of view, the opacity goes to 0. Once the ask is gone, scrolling back to 100 adds nothing,
  // so the list ends at two entries.
  scrollTo(-50);
  changeAsk('a', { gone: true });
  scrollTo(100);
  stop();
  expect(opacities).toEqual([1, 0]);
});
