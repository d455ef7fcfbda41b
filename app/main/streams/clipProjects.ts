/*
 * Turns a cut of a stream into a project and supplies what decorating it takes: an agent to ask,
 * captions, fonts, spoken words and a way to change files. A clip goes through makeProject first
 * and is decorated in its project afterwards. Captions and amendments are written inside the
 * guard, which can also learn whether somebody else's project was opened since a given time.
 */
import { factsOf } from '@vantora/agents/engines.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { writeBlankProject } from '@vantora/projects/blankProject.ts';
import { isStranger } from '@vantora/projects/list/recents.ts';
import { filmOfMedia } from '@vantora/projects/mediaFilm.ts';
import { askEngineOnce } from '@vantora/runs/appWork.ts';
import { askClaude } from '@vantora/runs/requests/fitScript.ts';
import { createClipGuard } from '@vantora/streams/clips/clipGuard.ts';
import type { ClipMakerParts } from '@vantora/streams/clips/makeClip.ts';
import { createDecorator } from '@vantora/streams/decorate/decorateClip.ts';
import type { AskAgent } from '@vantora/streams/decorate/hook.ts';
import { createCaptionMaker } from '@vantora/words/captions/captionMaker.ts';
import { moveInside } from '@vantora/system/files/insideProject.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';
import { agentsOf } from '../agents/agentService.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { runsOf } from '../runs/runService.ts';
import { studioOf } from '../studio/studioService.ts';
import { captionPartsOf } from '../words/captionService.ts';
import { transcriptsOf } from '../words/transcriptService.ts';

const askMs = 20_000;
const recording = 'assets/stream.mp4';
const captionLook = 'marker';

/** Clips as projects of the person's: made, and given their words. */
export function clipProjectsOf(host: Host): ClipMakerParts & { guard: ReturnType<typeof createClipGuard> } {
  const { maker, present, recents } = projectsOf(host);
  const { histories, writes } = studioOf(host);
  const applyCaptions = createCaptionMaker({
    ...captionPartsOf(host),
    // guard is declared below. That works because write runs only once captions are made, when
    // both exist.
    write: async (project, info, files) => guard.ownWrite(project, () => writes.write(project, info, files)),
  });
  const guard = createClipGuard({
    // True if some recent project counts as a stranger's and was opened at or after that time. A
    // date that cannot be parsed gives NaN, which compares as false.
    strangerSince: async (at) =>
      (await recents.read()).some((one) => isStranger(one) && Date.parse(one.openedAt) >= at),
  });

  /** The agent that the person works with, as for any other film. */
  const ask =
    (project: Folder): AskAgent =>
    async (question, stop) => {
      const agents = agentsOf(host);
      // Whichever comes first ends the question: the caller's stop or 20 seconds.
      const signal = AbortSignal.any([stop, timeLimit(askMs)]);
      // The choice for this project wins, then the general one, then claude. The engine decides
      // the way below: claude has its own quick path, a bundled engine gives an empty answer, and
      // others are asked once through the table of runs.
      const engine = (await agents.choice.pickIn(project)) ?? (await agents.choice.read()).engine ?? 'claude';
      if (engine === 'claude') return askClaude(agents.fast.start)({ ...question, effort: 'low', signal });
      if (factsOf(engine)?.bundled) return ''; // it is paid, and nobody has agreed to that
      return askEngineOnce(runsOf(host).table, question.question, {
        ...{ engine, project, signal, system: question.system },
        effort: 'low',
        timeoutMs: askMs,
      });
    };

  return {
    guard,
    async makeProject(cut, title) {
      // Measured before fill moves the cut away from this path.
      const facts = await probe(cut);
      const { path } = await maker.create({
        name: title,
        source: 'stream_clips',
        async fill(folder) {
          await moveInside(folder, recording, cut); // projects may lie on another disk
          const { height, width } = facts.video!;
          const clip = { kind: 'video' as const, path: recording, label: 'Stream', seconds: facts.seconds! };
          await writeBlankProject(folder, {
            name: title,
            ...filmOfMedia([{ ...clip, hasSound: facts.audio !== null, width, height }]),
          });
        },
      });
      // Marked before it is presented, so the guard has the project on record by the time the
      // person gets to see it.
      await guard.markMade(path);
      await present(path);
      return path;
    },
    decorate: createDecorator({
      ask,
      caption: async (project, src) => applyCaptions(project, captionLook, [src]),
      fontsFolder: join(host.paths.resources, 'streams', 'fonts'),
      // The change goes through histories and still counts as the app's own write, as captions do.
      amend: async (project, paths, write) => guard.ownWrite(project, () => histories.amend(project, paths, write)),
      async wordsOf(project, src, signal) {
        const transcripts = transcriptsOf(host);
        const known = await transcripts.wordsOf(project, src);
        // Words already known are used even if transcription is off. Only without them does the
        // setting decide whether the sound is listened to; off, or a result without words, gives
        // an empty list.
        if (known) return known.words;
        if (!(await transcripts.isOn())) return [];
        const heard = await transcripts.transcribe(project, src, { signal });
        return 'words' in heard ? heard.words : [];
      },
    }),
  };
}
