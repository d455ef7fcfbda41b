import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { projectFile } from './projectFile.ts';

/** Work on the project has answered reviewers' comments between these times, in ISO 8601, and no page shows it yet. */
const record = z.object({ since: z.string(), until: z.string() });
export type ReviewAnswers = z.infer<typeof record>;

const file = projectFile('review-answers.json', record);

export const readAnswers = async (project: Folder): Promise<ReviewAnswers | null> => (await file.read(project)) ?? null;

/** Reviewers have got what was answered up to then; later work waits for the next version. */
export async function answersShown(project: Folder, shown: ReviewAnswers): Promise<void> {
  const now = await readAnswers(project);
  if (now && now.until > shown.until) await file.write(project, { ...now, since: shown.until });
  else await file.remove(project);
}
export async function noteAnswer(project: Folder, now = new Date()): Promise<void> {
  const until = now.toISOString();
  await file.write(project, { since: (await readAnswers(project))?.since ?? until, until });
}
