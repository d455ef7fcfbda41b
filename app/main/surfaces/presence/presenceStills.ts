import { projectIdOf } from '@vantora/projects/projectId.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Host } from '../../host.ts';
import { studioOf } from '../../studio/studioService.ts';
import { guideOnDesktop } from './guideOnDesktop.ts';

const everyMs = 1500;
/** What an agent has left behind takes a moment to settle. */
const lastOnes = 4;
const longestMs = 8000;
const width = 400;
/** At its very beginning a film often shows nothing yet. */
const beginsBy: Seconds = 1;

/** The film that is worked on, as it is now: where the person left it, and anew as it changes. */
export function createPresenceStills(host: Host, show: (picture: string | null) => void) {
  const { pictures } = studioOf(host);
  const guide = guideOnDesktop(host);
  let project: Folder | undefined;
  let last: string | null = null;
  let timer: NodeJS.Timeout | undefined;
  let isTaking = false;

  /** Answers whether there was a picture. */
  async function take(): Promise<boolean> {
    const dir = project;
    if (isTaking || dir === undefined) return false;
    isTaking = true;
    const { film } = guide;
    const at = (film?.path === dir && film.at) || beginsBy;
    const request = { project: { id: projectIdOf(dir), dir }, at, within: { width } };
    const picture = await pictures
      .pictureOf({ ...request, quality: 72, purpose: 'run-film', signal: timeLimit(longestMs) })
      // An agent may be in the middle of a page; the next picture is there soon.
      .catch((failure: unknown) => noteError(failure, 'presenceStill') ?? null);
    isTaking = false;
    if (dir !== project) return take();
    const shown = picture && `data:image/jpeg;base64,${Buffer.from(picture).toString('base64')}`;
    if (shown !== last) show((last = shown));
    return shown !== null;
  }

  function stop() {
    clearInterval(timer);
    timer = undefined;
    project = undefined;
  }

  return {
    /** `changes`: somebody works on it. */
    follow(dir: Folder, changes: boolean) {
      if (project !== dir && last !== null) show((last = null));
      project = dir;
      clearInterval(timer);
      let left = changes ? Infinity : lastOnes;
      const next = async () => {
        if ((await take()) && --left <= 0) clearInterval(timer);
      };
      timer = setInterval(() => void next(), everyMs).unref();
      void next();
    },
    /** For a page that has lost it. */
    again: () => last !== null && show(last),
    stop,
  };
}
