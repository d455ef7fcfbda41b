/*
 * Gives the agent two tools for a podcast episode: one cuts it again in another style, the other
 * changes how one speaker's captions look. The work itself is handed in as `EpisodeWork`; this
 * code describes the choices, checks the input and passes it on. The lists of styles and colors
 * come from the shared tables, both for the descriptions and for the accepted values, so a new
 * table entry is offered without a change here.
 */
import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { noiseSettings } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import { type CutStyleName, cutStyles } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import { speakerCaptionColors, speakerCaptionStyles } from '@vantora/studio-contracts/podcast/speakerCaptions.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { type Tool, type ToolCall, tool } from '../tool.ts';

export interface EpisodeWork {
  restyle: (
    project: Folder,
    settings: { style: CutStyleName; noise?: keyof typeof noiseSettings },
    call: Pick<ToolCall, 'job' | 'signal'>,
  ) => Promise<{ summary: string; note?: string; warning?: string }>;
  /**
   * In `look`, null takes the speaker back to the episode's own setting, while a missing key
   * leaves that setting alone. An explicit undefined is not meant to arrive, which is why the
   * caller filters it.
   */
  captionLooks: (
    project: Folder,
    seat: Seat,
    look: { style?: string | null; color?: string | null },
  ) => Promise<object>;
}

/**
 * The cast promises at least one key, which `z.enum` requires, so an empty table would break that
 * promise unnoticed by the compiler.
 */
const keysOf = <Key extends string>(table: Record<Key, unknown>) => Object.keys(table) as [Key, ...Key[]];

/**
 * Computed once when the module loads, as text for the agent.
 */
const styles = keysOf(cutStyles)
  .map((style) => `${style} (${cutStyles[style].label}: ${cutStyles[style].note})`)
  .join(', ');
const captionStyles = Object.entries(speakerCaptionStyles)
  .map(([id, label]) => `${id} (${label})`)
  .join(', ');
const captionColors = Object.keys(speakerCaptionColors).join(', ');

/** Given keys alone: a null says something, a missing key nothing. */
const given = <Look extends object>(look: Look) =>
  Object.fromEntries(Object.entries(look).filter(([, value]) => value !== undefined)) as {
    /**
     * The type follows the filter: keys may be missing, but a present one is not undefined. Null
     * stays possible.
     */
    [Key in keyof Look]?: Exclude<Look[Key], undefined>;
  };

/** Another way to cut the talk, and how its speakers' words look. */
export function buildRestyleTool({ restyle }: Pick<EpisodeWork, 'restyle'>): Tool {
  return tool({
    name: 'podcast.restyleEpisode',
    teaches: `Cut the whole episode again in another style: ${styles}. What is taken out of the talk stays as the person has chosen it; graphics, captions and notes follow their words. Use it when they ask for a calmer, quicker or other edit, never for a single cut. It takes a while, and refuses an episode that was changed by hand.`,
    looksOnly: false,
    input: {
      style: z.enum(keysOf(cutStyles)).describe('How it goes from camera to camera.'),
      noise: z
        .enum(keysOf(noiseSettings))
        .optional()
        .describe(
          'clean takes the room’s hum and hiss out, keep leaves the sound as recorded; left out, it stays as it is.',
        ),
    },
    // `noise` is left out when it was not given, so that the sound stays as it is. The whole call
    // is passed as the last argument, of which `restyle` asks for the job and the signal.
    use: ({ noise, style }, call) => restyle(call.project, { style, ...(noise && { noise }) }, call),
  });
}

export function buildSpeakerTool({ captionLooks }: Pick<EpisodeWork, 'captionLooks'>): Tool {
  return tool({
    name: 'podcast.styleSpeakerCaptions',
    teaches: `Give one speaker's captions their own style (${captionStyles}) or color (${captionColors}), or both; null gives that speaker the episode's own back. The episode's captions are set again at once; a color takes the shade the style reads on. It joins this turn's undo step.`,
    looksOnly: false,
    input: {
      speaker: z
        .int()
        .min(0)
        .max(7)
        .describe("The speaker's seat: 0 for the first person the Who's who step names, 1 for the second."),
      style: z.enum(keysOf(speakerCaptionStyles)).nullable().optional().describe(`The style: ${captionStyles}.`),
      color: z.enum(keysOf(speakerCaptionColors)).nullable().optional().describe(`The color: ${captionColors}.`),
    },
    // For speaker 1 with `style` null and no color, this passes {style: null}: the style is given
    // back and the color is not touched. Dropping nulls as well would lose that request.
    use: ({ color, speaker, style }, { project }) => captionLooks(project, speaker, given({ style, color })),
  });
}
