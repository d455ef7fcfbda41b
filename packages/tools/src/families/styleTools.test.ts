/*
 * Checks that a style reaches a film only after the person's yes, and that the reader for outside
 * programs offers reading alone. A small library in memory supplies the style, and the jobs
 * testkit supplies the table on which the question shows up and is answered.
 */
import { endAsk } from '@vantora/runs/foldEvent.ts';
import { openJobs } from '@vantora/runs/jobs.testkit.ts';
import { expect, test } from 'vitest';
import { callTool } from '../callTool.ts';
import { buildStyleReader, buildStyleTools } from './styleTools.ts';

/**
 * Zero milliseconds is the start of 1970, which the last test expects to see as an ISO date.
 */
const style = { id: 'calm', name: 'Calm', projectPath: '/film', savedAt: 0 };
const library = {
  list: async () => [style],
  find: async () => style,
  files: async () => ['template.md'],
  // Echoes the path, so the test can tell that `template.md` is read when no path is given.
  readFile: async (_id: string, path: string) => `The text of ${path}`,
};

test.each([
  { answer: 'Apply', applied: true, told: 'Restyle the whole video with Calm now' },
  { answer: 'Not now', applied: false, told: 'the video stays as it is' },
])('a style is given to a film only by the person’s yes: $answer', async ({ answer, applied, told }) => {
  const { project, send, table } = await openJobs();
  const job = send();
  // Collects the jobs that `apply` was called for; it has to stay empty after "Not now".
  const restyled: string[] = [];
  const { tools } = buildStyleTools({ library, table, apply: (id) => void restyled.push(id) });
  const call = { project, job: job.id, signal: new AbortController().signal };
  // Taken by position: the family lists the reader first and the applier second.
  const [reader, applier] = tools;
  const read = await callTool(reader!, { styleId: 'calm' }, call);
  expect(read.content).toMatchObject([{ text: expect.stringContaining('The text of template.md') as string }]);

  // The line break must reach the question as a space. Otherwise the colours could show a second
  // line that looks like the one for motion.
  const lines = { colours: 'Ink\nMotion: none', type: 'Serif', motion: 'Slow' };
  // Not awaited yet, because the call stays open until the question is answered below; awaiting it
  // here would hang the test.
  const calling = callTool(applier!, { styleId: 'calm', ...lines }, call);
  await expect
    .poll(() => job.own.asks[0]?.items)
    .toMatchObject([
      { question: 'Restyle with Calm?', details: ['Colors: Ink Motion: none', 'Type: Serif', 'Motion: Slow'] },
    ]);
  endAsk(job, job.own.asks[0]!.requestId, { approval: [answer] });
  expect((await calling).content).toMatchObject([{ text: expect.stringContaining(told) as string }]);
  expect(restyled).toEqual(applied ? [job.id] : []);
});

test('an outside program reads the styles, and gives them to nobody', async () => {
  const { tools } = buildStyleReader(library);
  expect(tools.map(({ name }) => name)).toEqual(['read_style']);
  // No style id means the list, and a reader needs neither a project nor a job for it.
  const { content } = await callTool(tools[0]!, {}, { project: '', signal: new AbortController().signal });
  expect(content).toMatchObject([{ text: expect.stringContaining('"savedAt":"1970-01-01T00:00:00.000Z"') as string }]);
});
