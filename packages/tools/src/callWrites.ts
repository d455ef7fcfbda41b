import { admitWhile } from '@vantora/projects/projectHolds.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { turnWrites } from '@vantora/studio-server/files/turnWrites.ts';
import type { ToolCall } from './tool.ts';

export type Writes = Pick<ProjectWrites, 'change'>;

/** What an agent of the app changes belongs to its turn; what another program changes is a step in its own name. */
export function writesFor({ caller: name }: Pick<ToolCall, 'caller'>, writes: Writes): Writes {
  if (name === undefined) return turnWrites;
  const who = { kind: 'outside' as const, name };
  return {
    change: (project, info, paths, work) =>
      admitWhile(project, () => writes.change(project, info, paths, work, { who })),
  };
}
