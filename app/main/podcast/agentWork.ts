/*
 * Carries out what an agent asks for on an episode: a new cut, a speaker's caption looks, clips
 * and grades. Most edits are handed to the caption, clip or colour code inside inTurn, while
 * stills, previews and restyling stay outside it. Restyling refuses what it must before anything
 * starts, and then ties the running cut to both the request's signal and the agent's job until the
 * cut has ended.
 */
import type { ClipCopy } from '@vantora/podcast/clips/clipWork.ts';
import type { GradeAsk } from '@vantora/podcast/colour/laneGrades.ts';
import type { PreviewAsk } from '@vantora/podcast/colour/colorist.ts';
import { readEpisode } from '@vantora/podcast/episode/readEpisode.ts';
import type { EpisodeMade } from '@vantora/studio-contracts/bridge/areas/podcast/cut.ts';
import type { EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodeSettings } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import type { ToolCall } from '@vantora/tools/tool.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { runsOf } from '../runs/runService.ts';
import { clipsOf } from './clipService.ts';
import { colourOf } from './colourService.ts';
import { keepLastSettings } from './episodeHandlers.ts';
import { episodesOf } from './episodeService.ts';
import { podcastOf } from './podcastService.ts';
import { podcastUsageOf } from './podcastUsage.ts';
import { setSpeakerCaptions } from './speakerCaptions.ts';

/** What an agent can have done to an episode. It goes with the agent's turn when that is taken back. */
export const agentWorkOf = oncePerApp((host: Host) => {
  const { inTurn, runs } = podcastOf(host);
  const colour = colourOf(host);

  return {
    /** The same talk in another style. Its cut is a step of its own, for its blending goes on behind it. */
    async restyle(
      project: Folder,
      settings: Pick<EpisodeSettings, 'style'> & Partial<Pick<EpisodeSettings, 'noise'>>,
      { job, signal }: Pick<ToolCall, 'job' | 'signal'>,
    ): Promise<Extract<EpisodeMade, { ok: true }>> {
      const episode = await readEpisode(project);
      // A project without an episode passes, as there is no work by hand to lose.
      if (episode?.edited)
        throw new Refusal(
          'The episode was changed by hand since it was made, and a new cut would lose that. Ask the person to restyle it in the Episode column if they want to.',
        );
      if (settings.noise === 'clean' && !(await flagOn('desktop-podcast-noise')))
        throw new Refusal("Cleaning the sound isn't available in this version. Restyle without noise.");
      // Needed because a listener added to an already aborted signal is never called, and the
      // waits above leave time for that. From here to the listener nothing is awaited, so no abort
      // slips between.
      signal.throwIfAborted();
      const making = podcastUsageOf(host).ofAgent(project, settings, () => episodesOf(host).make(project, settings));
      // Cancels by project and does not wait; how the cut ended is learned from the promise of the
      // making.
      const stop = () => void runs.cancel(project);
      signal.addEventListener('abort', stop, { once: true });
      // An agent's program outlives its request, and would wait on.
      const unhear = runsOf(host).table.onEvent(({ job: now }) => now.id === job && !isActive(now) && stop());
      try {
        const made = await making;
        // Thrown on, so that the caller only ever gets the successful shape, and the last settings
        // are kept for a finished cut alone.
        if (!made.ok) throw new Refusal(made.error);
        keepLastSettings(host, project);
        return made;
      } finally {
        // Runs on success and failure alike. A listener left behind could later cancel another
        // run, since stopping goes by the project and not by this cut.
        signal.removeEventListener('abort', stop);
        unhear();
      }
    },

    /** Null gives a speaker the episode's own back; what is missing stays. */
    captionLooks: (project: Folder, seat: Seat, { color, style }: { style?: string | null; color?: string | null }) =>
      inTurn(async () => {
        if (style === undefined && color === undefined)
          throw new Refusal('Give the speaker a style, a color, or both.');
        // Undefined and null differ here. With { style: null } the style is written as null and
        // told back as null, while the color is neither written nor mentioned.
        if (style !== undefined) await setSpeakerCaptions(host, project, 'captionStyles', { [seat]: style });
        if (color !== undefined) await setSpeakerCaptions(host, project, 'captionColors', { [seat]: color });
        return { speaker: seat, ...(style !== undefined && { style }), ...(color !== undefined && { color }) };
      }),

    // The clip service tests for an idle project inside this callback, so that test belongs to the
    // turn and not to the moment of asking.
    addClip: (project: Folder, range: EpisodeSpan, copy: ClipCopy) =>
      inTurn(() => clipsOf(host).make(project, range, { copy })),
    adjustClip: (project: Folder, id: string, range: EpisodeSpan | null, copy: ClipCopy) =>
      inTurn(() => clipsOf(host).trim(project, id, range, { copy })),

    gradeStills: colour.gradeStills,
    previewGrade: (project: Folder, camera: string, controls: object, ask: PreviewAsk) =>
      colour.previewGrade(project, camera, controls, ask),
    setGrade: (project: Folder, camera: string, controls: object, ask: GradeAsk) =>
      inTurn(() => colour.setGrade(project, camera, controls, ask)),
    // Only a missing look means matching the cameras to each other. Another string is taken for a
    // look's id, and gradeLook refuses one that it does not know.
    gradeEpisode: (project: Folder, look: string | undefined) =>
      inTurn(() => (look === undefined ? colour.grade(project) : colour.gradeLook(project, look))),
  };
});
