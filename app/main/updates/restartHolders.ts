import type { RestartHolder } from '@vantora/studio-contracts/updates/updateStatus.ts';
import type { Host } from '../host.ts';

/** What a quit would ask about, with the names of the projects that it belongs to. */
export async function restartHolders({ joints, quit }: Pick<Host, 'joints' | 'quit'>): Promise<RestartHolder[]> {
  const projects = joints.ask('projects');
  return Promise.all(
    quit.holding().map(async ({ name, projects: folders }) => {
      const names = await Promise.all(
        (folders?.() ?? []).map(async (folder) => projects?.nameOf(folder).catch(() => undefined)),
      );
      return { kind: name, projects: [...new Set(names.filter((one) => one !== undefined))] };
    }),
  );
}
