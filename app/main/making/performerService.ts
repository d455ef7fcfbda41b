/*
 * Gathers what is needed to put one person in the place of another in footage: the store of faces,
 * looking at footage, cutting people out, fitting lips, asking for agreement and planning for
 * agents. The parts come from other services of the app and are bound here to the host's paths.
 * Heavy steps are tried only where they can work: matting needs its models on the machine and a
 * short enough estimate, and the lip pass needs its pack. Changes to a project go through the
 * studio's `writes`.
 */
import { createFaceStore } from '@vantora/making/reperform/faceStore.ts';
import { noteWords, progressOf } from '@vantora/making/reperform/noteWords.ts';
import { planReperformance } from '@vantora/making/reperform/planReperformance.ts';
import type { Performers } from '@vantora/making/reperform/performers.ts';
import { removeInside } from '@vantora/system/files/insideProject.ts';
import { readPackList } from '@vantora/system/packs/packList.ts';
import type { Reperformances } from '@vantora/tools/families/reperformInput.ts';
import { copyFile, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, posix } from 'node:path';
import { agentsOf } from '../agents/agentService.ts';
import { footageOf } from '../footage/footageService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { picturesOf } from '../pictures/pictureService.ts';
import { studioOf } from '../studio/studioService.ts';
import { untilDone } from '../untilDone.ts';
import { backgroundsOf } from './backgroundService.ts';
import { voicesOf } from './voiceService.ts';

/** A guide is not worth a longer wait: its blur covers a little of the background then. */
const longestMatteSeconds = 60;

/** Persons who take the place of others in footage. */
export const performersOf = oncePerApp((host: Host): Performers & { forAgents: Reperformances } => {
  const { lookAlong, lookAt } = footageOf(host);
  const faces = createFaceStore(join(host.paths.data, 'performers'), lookAt);
  const voices = voicesOf(host);
  const fitting = untilDone(host, 'the fitting of lips');

  return {
    ...{ faces, lookAlong, lookAt },
    // Writes the cut-out of the person to `output`, or throws before any work when it can't be
    // quick enough.
    async matte(file, span, output, signal) {
      const { here } = backgroundsOf(host);
      // Null means that no estimate exists, for one because the models aren't here. The upper end
      // of the estimate decides: 40 to 60 seconds is accepted, 40 to 70 is not.
      const seconds = (await picturesOf(host).models.isHere()) ? await here.secondsFor(file, span) : null;
      if (seconds === null || seconds.high > longestMatteSeconds)
        throw new Error('The person cannot be cut out fast enough.');
      // The result is made in a folder of its own and copied out before `finally` removes that
      // folder, which also happens after a failure or an abort.
      const folder = await mkdtemp(join(tmpdir(), 'vna-matte-'));
      try {
        const made = await here.remove({ file, span, folder, signal, onProgress: () => undefined });
        await copyFile(made.file, output);
      } finally {
        await rm(folder, { recursive: true, force: true });
      }
    },
    // Answers undefined where there is no lip pass, so callers have to check before they use the
    // function.
    async lipPass() {
      const { data, resources } = host.paths;
      const asked = {
        source: join(resources, 'lip-pass'),
        list: await readPackList({ ...process.env, VANTORA_RESOURCES: resources }),
      };
      // Imported here so that the module is loaded only once somebody asks for a lip pass.
      const { hasLipPass, installLipPass, runLipPass } = await import('@vantora/tools/packs/lipPass.ts');
      if (!hasLipPass(asked)) return undefined;
      // Installing is part of each run and stops with the shot's signal. Asking whether a lip pass
      // exists installs nothing.
      return (shot, say) =>
        fitting(async () => runLipPass(await installLipPass(data, { ...asked, say, signal: shot.signal }), shot));
    },
    // The removal is passed to `writes.change` with a label and the path it touches, so it counts
    // as a change of the project. For media/face.png the label is "Removed face.png".
    async removeFile(project, path) {
      const remove = async () => ({ result: await removeInside(project, path) });
      await studioOf(host).writes.change(project, { label: `Removed ${posix.basename(path)}` }, [path], remove);
    },
    // Asks until there is a yes. The agreement is stored under the performer's id, so later calls
    // with that id return true without a question, whichever video they name. A no is not stored,
    // and the next call asks again.
    async mayReplace(_project, { ask: { reference_video: video }, id }) {
      if (await faces.isAgreed(id)) return true;
      const isAgreed = await agentsOf(host).ask({
        message: 'Put another person in the place of whoever was filmed?',
        detail: `In ${video} somebody else's face takes the place of the one that was filmed. Go ahead only if both of them have agreed to it.`,
        yes: 'They have agreed',
      });
      if (isAgreed) await faces.agree(id);
      return isAgreed;
    },
    forAgents: {
      // Ties the planner to this project: files it imports and recordings whose words it needs go
      // through the voice service with the same `project`.
      plan: (project, wish, signal) =>
        planReperformance(project, wish, {
          ...{ faces, lookAt, signal },
          importFile: (file, name) => voices.forAgents.importFile(project, file, name, signal),
          wordsOf: (recording) => voices.wordsOf(project, recording),
        }),
      note: noteWords,
      progress: progressOf,
    },
  };
});
