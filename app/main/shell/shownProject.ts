import type { AppWindow } from '@vantora/shell/types.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

const idPattern = /^[\w-]{1,100}$/;

/** Which project the window's page shows. Its address tells; what is known outlives the app, which opens there again. */
export function createShownProject(file: string, window: () => AppWindow | undefined) {
  const hearers: (() => void)[] = [];
  let writing = Promise.resolve();
  let known: Promise<string | undefined> | undefined;

  async function readFile(): Promise<string | undefined> {
    const { project } = ((await readJsonOr(file, {}).catch(() => ({}))) ?? {}) as { project?: unknown };
    return typeof project === 'string' && idPattern.test(project) ? project : undefined;
  }

  function keep(project: string | undefined) {
    known = Promise.resolve(project);
    writing = writing
      .then(() => writeJson(file, project ? { project } : {}))
      .catch((failure: unknown) => noteError(failure, 'shownProject'));
    for (const hear of hearers) hear();
  }

  return {
    /** The project's id; nothing on Home. */
    get: (): Promise<string | undefined> => (known ??= readFile()),
    /** Time to look: the page has begun to follow a project, or ceased to. */
    async look(): Promise<void> {
      const address = await window()
        ?.run<string>('location.search')
        .catch(() => undefined);
      if (address === undefined) return; // the page is leaving, or hangs
      const project = new URLSearchParams(address).get('project') ?? undefined;
      if (project !== (await this.get())) keep(project);
    },
    /** A folder that moves gets another id. One that takes its new name as the app quits has no page left to tell it. */
    async moved(from: string, to: string): Promise<void> {
      if (from !== to && from === (await this.get())) keep(to);
    },
    onChange: (hear: () => void) => void hearers.push(hear),
    written: () => writing,
  };
}
