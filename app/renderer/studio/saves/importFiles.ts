import { STEP_HEADER, type StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

export interface Imported {
  files: ProjectPath[];
  /** What could not be taken, in a sentence; empty when all could. */
  note: string;
}

/** Copies files into the project. With a step, they join the edit that puts them into the film. */
export async function importFiles(
  projectId: string,
  files: readonly File[],
  step?: Partial<StepInfo>,
): Promise<Imported> {
  const form = new FormData();
  for (const file of files) form.append('file', file, file.name);
  const answer = await fetch(`/api/projects/${encodeURIComponent(projectId)}/upload?dir=assets`, {
    method: 'POST',
    body: form,
    ...(step && { headers: { [STEP_HEADER]: encodeURIComponent(JSON.stringify(step)) } }),
  });
  const read = (await answer.json()) as {
    error?: string;
    files?: ProjectPath[];
    skipped?: string[];
    invalid?: { name: string; reason: string }[];
  };
  if (!answer.ok) throw new Error(read.error ?? 'Could not add those files');
  const refused = [
    ...(read.invalid ?? []).map(({ name, reason }) => `${name}: ${reason}`),
    ...(read.skipped ?? []).map((name) => `${name} is too large or cannot stand in a project.`),
  ];
  return { files: read.files ?? [], note: refused.join(' ') };
}
