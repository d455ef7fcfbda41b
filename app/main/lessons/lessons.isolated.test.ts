/*
 * Drives the app through its bridge calls, in a home set up for the run, to prove two lesson
 * flows. The first test begins a lesson, lets an agent build it, runs the checks, then begins the
 * lesson again to see what was kept. The second covers the sample logo and an unknown event. Both
 * share one app, started before them and closed after them.
 */
import type { LessonList } from '@vantora/studio-contracts/bridge/areas/lessons.ts';
import type { LessonCheckResult, LessonSession } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import type { OpenedProject } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type AppInHome, startInHome } from '../projects/app.testkit.ts';

const id = 'path-0.1b-fix-the-one-liner';
let app: AppInHome;
// The variable is set before the app starts, so it is already in the environment during startup.
beforeAll(async () => {
  process.env.VANTORA_CLI_BIN = join(import.meta.dirname, '../../../packages/cli/bin/vantora.mjs');
  app = await startInHome({});
});
afterAll(() => app.close());

/**
 * Without fresh, a lesson begun earlier is opened again; with fresh, it gets a new project.
 */
const begin = (fresh = false) => app.call<{ project: OpenedProject; prompt?: string }>('lessons.start', id, { fresh });

test('a lesson is begun, built by an agent and looked at, and stays out of Home', async () => {
  const { project, prompt } = await begin();
  expect([project.name, prompt]).toEqual(['Fix the one-liner', undefined]);
  expect(await app.call('projects.list')).toEqual([]);
  const words = 'solve the lesson: 8 seconds for our website, titled "Your first film by lunch"';
  const run = await app.call<string>('agent.run', project.path, words, 'claude', null, {});
  const job = async () => (await app.call<AgentJob[]>('agent.jobs', project.path)).find((one) => one.id === run);
  // The run may not be in the list at first. The optional chaining then gives undefined, the
  // expectation fails, and waitFor tries again every 100 ms for up to a minute.
  await vi.waitFor(async () => expect((await job())?.status).toBe('done'), { timeout: 60_000, interval: 100 });
  expect((await app.call<LessonSession>('lessons.session', project.path)).built).toBe(true);
  // The ending is seen in a video of the film as it is now.
  const results = await app.call<LessonCheckResult[]>('lessons.runChecks', project.path, { counted: true });
  // Results become strings such as "ask pass", so the comparison also pins the order of the
  // checks, and a failure names the check.
  expect(results.map(({ id, state }) => `${id} ${state}`)).toEqual(
    ['ask', 'length', 'headline', 'tagline', 'ending'].map((check) => `${check} pass`),
  );

  const { progress } = await app.call<LessonList>('lessons.list');
  expect(progress[id]).toMatchObject({ attempts: 1, doneAt: expect.any(String), projectPath: project.path });
  await app.call('lessons.saveSession', project.path, { step: 2 });
  const again = await begin();
  expect([again.project.path, again.prompt]).toEqual([project.path, undefined]);
  expect(await app.call('lessons.session', project.path)).toMatchObject({ step: 2, built: true });
  // The first project stays, so the new one gets a number after its name.
  expect((await begin(true)).project.name).toBe('Fix the one-liner 2');
});

test('the sample logo is one step of the history', async () => {
  const { project } = await app.call<{ project: OpenedProject }>('lessons.start', 'path-1.1c-your-own-sting');
  expect(await app.call('lessons.chooseLogo', project.path, true)).toBe('assets/raduz-logo.svg');
  expect(await app.call('lessons.event', 'film_named', {})).toBe('Not a lesson event.');
});
