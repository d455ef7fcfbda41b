/*
 * Opens a recording folder ending in `.screenstudio` that was attached to the chat and brings its
 * tracks into the project as separate files. A call narrows the attachments down to one recording,
 * reads it, makes each track placeable in a scratch folder and imports it from there. The answer
 * joins the imported paths with lengths, clicks and moments, with track lengths and click times
 * turned from milliseconds into seconds. The job table serves twice: the attachments are looked up
 * through it, and a job found there is marked with the opened recording and published.
 */
import type { ImportRequest } from '@vantora/media/importAssets.ts';
import { clickMoments } from '@vantora/footage/screenStudio/clickMoments.ts';
import { placeableTrack } from '@vantora/footage/screenStudio/placeableTrack.ts';
import { readScreenStudioProject } from '@vantora/footage/screenStudio/readScreenStudioProject.ts';
import type { JobTable } from '@vantora/runs/jobTable.ts';
import { attachedFiles, referenced } from '@vantora/runs/runFolders.ts';
import type { ImportAnswer } from '@vantora/studio-contracts/media/importRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, extname, join } from 'node:path';
import { z } from 'zod';
import { chatAttachments } from '../chatAttachments.ts';
import { tool, type ToolFamily } from '../tool.ts';

interface ScreenStudioParts {
  runs: { table: Pick<JobTable, 'all' | 'find' | 'publish'> };
  pluginIsOn: (project: Folder, id: string) => Promise<boolean>;
  bringIn: (request: ImportRequest) => Promise<ImportAnswer>;
}

const plugin = 'screen-studio';
const ending = '.screenstudio';
/**
 * Bounds the click list in the answer only; the moments are still worked out from every click.
 */
const mostClicks = 500;
/**
 * The first word is the field in the read project and the key in the answer; the second goes into
 * the file name. So `systemAudio` is imported as "… system sound".
 */
const trackNames = [
  ['screen', 'screen'],
  ['camera', 'camera'],
  ['microphone', 'microphone'],
  ['systemAudio', 'system sound'],
] as const;

/** Recordings of a screen recorder that keeps screen, camera, sounds and clicks apart. */
export function buildScreenStudioTools({ bringIn, pluginIsOn, runs: { table } }: ScreenStudioParts): ToolFamily {
  /** Only what the person has handed over: a project or a page could name any folder of this computer. */
  async function recordingsOf(project: Folder, job: string | undefined): Promise<Folder[]> {
    const attachments = chatAttachments(table, job);
    // Attached files are paths within the project and have to be resolved against it, while
    // referenced folders are used as they come.
    const own = attachedFiles(attachments).map((path) => insideProject(project, path));
    const folders = [...referenced(attachments, ['folder']), ...(await Promise.all(own))];
    // A folder can arrive both as a file and as a reference. Without the set it would count twice,
    // and `find` would refuse a lone recording as ambiguous. The ending is compared in lower case,
    // so `Demo.SCREENSTUDIO` passes too.
    return [...new Set(folders)].filter((folder) => extname(folder).toLowerCase() === ending);
  }

  // Without a name every recording matches, so a single attached one needs none and two are
  // refused with their names listed. A name may be a full path or just the last part, ending
  // included: `Talk.screenstudio` matches, `Talk` does not.
  async function find(project: Folder, job: string | undefined, name: string | undefined): Promise<Folder> {
    const recordings = await recordingsOf(project, job);
    const named = recordings.filter((folder) => !name || folder === name || basename(folder) === basename(name));
    if (named.length === 1) return named[0]!;
    throw new Refusal(
      recordings.length
        ? `Name one of the attached recordings: ${recordings.map((folder) => basename(folder)).join(', ')}.`
        : 'No Screen Studio project is attached to this chat. The person can attach one with their next message.',
    );
  }

  return {
    // The flag must be on in any case. After that a job started for this plugin is enough, and the
    // project's own setting is asked only when that does not hold.
    isOffered: async ({ project, job }) =>
      (await flagOn('desktop-plugins')) &&
      ((job !== undefined && table.find(job)?.plugin === plugin) || pluginIsOn(project, plugin)),
    tools: [
      tool({
        name: 'screenStudio.open',
        teaches:
          'Opens a Screen Studio project that the person has attached, and brings its tracks into the film’s assets: screen, camera, microphone and system sound, each a file of its own; all begin at the same moment. The answer has their paths and lengths, the size of the recorded screen in points, every click (seconds of the recording, place in points), and `moments`: stretches with clicks that are worth a closer look, with their middle as a share of the picture. The same project opened again brings nothing in twice.',
        looksOnly: false,
        input: {
          recording: z.string().min(1).optional().describe('Its name, where several are attached'),
        },
        async use({ recording: name }, { project, job, signal }) {
          const folder = await find(project, job, name);
          // What is left after clicks, length and size is looked up by the keys of `trackNames`.
          const { clicks, durationMs, size, ...tracks } = await readScreenStudioProject(folder);
          const title = basename(folder, extname(folder));
          // Each call gets a folder of its own, so two calls at once cannot overwrite each other's
          // `camera` file.
          const scratch = await mkdtemp(join(tmpdir(), 'vna-screenstudio-'));
          try {
            const placed: Record<string, { file: ProjectPath; seconds: Seconds }> = {};
            for (const [track, words] of trackNames) {
              const found = tracks[track];
              // A recording made without a camera, say, just has no `camera` entry in the answer.
              if (!found) continue;
              const file = await placeableTrack(found, { scratch, name: track, signal });
              // The ending comes from the prepared file, not from the recording:
              // `Demo.screenstudio` with a camera file in `.mp4` gives "Demo camera.mp4".
              const files = [{ file, name: `${title} ${words}${extname(file)}` }];
              // The import has to be awaited inside the `try`, since the scratch folder that holds
              // the file is removed right after it.
              const { files: taken } = await bringIn({ project, signal, files });
              placed[track] = { file: taken[0]!.relPath, seconds: found.durationMs / 1000 };
            }
            // A call may come without a job, or with one the table does not know; the tracks are
            // then still answered, only nothing is noted.
            const running = job === undefined ? undefined : table.find(job);
            if (running) {
              running.pluginOpened = { name: basename(folder) };
              table.publish(running);
            }
            return {
              seconds: durationMs / 1000,
              size,
              tracks: placed,
              clicks: clicks.slice(0, mostClicks).map(({ atMs, x, y }) => ({ at: atMs / 1000, x, y })),
              moments: clickMoments(clicks, size, durationMs),
            };
          } finally {
            // Runs after a failed or aborted import as well. `force` keeps a folder that is
            // already gone from raising an error that would hide the first one.
            await rm(scratch, { recursive: true, force: true });
          }
        },
      }),
    ],
  };
}
