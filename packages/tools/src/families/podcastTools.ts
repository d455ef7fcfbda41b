/*
 * Gathers the tools for a project that holds a podcast episode into families that are offered
 * separately. Each family carries a check that asks its feature flags and then whether the project
 * has an episode, so one can be absent while the others are there. The tools for explaining a cut,
 * reading the transcript and saving show notes are defined here, and the rest come from builders
 * that receive the same parts. Control passes straight from a tool to the podcast library, with
 * writes bound to the call.
 */
import { readRows } from '@vantora/podcast/episode/readEpisode.ts';
import { explainCut } from '@vantora/podcast/notes/explainCut.ts';
import { quoteLimits } from '@vantora/podcast/notes/pullQuotes.ts';
import { noteLimits, saveShowNotes } from '@vantora/podcast/notes/showNotes.ts';
import { episodeTranscriptPage } from '@vantora/podcast/notes/transcriptPage.ts';
import { namesOf } from '@vantora/podcast/people/namesOf.ts';
import type { FlagName } from '@vantora/studio-contracts/flags/flags.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { z } from 'zod';
import { writesFor } from '../callWrites.ts';
import { type Tool, type ToolCall, type ToolFamily, tool } from '../tool.ts';
import { chapterList } from './chapterTools.ts';
import { buildRestyleTool, buildSpeakerTool, type EpisodeWork } from './episodeTools.ts';
import { buildGradeTools, type GradeWork } from './gradeTools.ts';
import { buildGraphicsTools, type GraphicsToolParts } from './graphicsTools.ts';
import { buildVerticalClipTools, type ClipWork } from './verticalClipTools.ts';

/**
 * Belongs to the first family, the one that asks for no flag beyond the base one, so it comes with
 * the episode tools even where clips, grading and graphics are switched off.
 */
const about =
  'This project is an episode that was cut out of a recorded talk. Read it with podcast.readEpisodeTranscript, whose seconds are those of the timeline. The cut itself belongs to the podcast tools: never cut, move or rewrite its camera and sound clips in index.html.';
/**
 * Kept apart from the general text so that it goes only with the graphics family; without that
 * flag the tools it names are not offered.
 */
const aboutGraphics =
  'Graphics over the episode (names, figures, quotes, lists, pictures) go through podcast.writeGraphics, never by hand into the film: read podcast.readGraphics and the transcript first, propose a whole list, and let the person approve it on the storyboard. A Moment that was approved is made by you: read its folder in .vantora/refs/moments, write compositions/graphics/ID.html with its root in a <template>, name it as the graphic’s custom source with the Moment’s id, and write the list again.';

/** Offered while the project has an episode, and what the tools are for is switched on. */
const withEpisode =
  (...flags: FlagName[]) =>
  async ({ project }: Pick<ToolCall, 'project'>) => {
    // The base flag is always in the list, so switching it off removes every family.
    // `withEpisode('desktop-podcast-clips')` asks two flags at once and `withEpisode()` just one,
    // anew at each check.
    const areOn = await Promise.all(['desktop-podcast' as const, ...flags].map((flag) => flagOn(flag)));
    // The rows are read only once all flags are on, which spares the disk otherwise. Only
    // undefined means that there is no episode; an empty list would still count as one.
    return areOn.every(Boolean) && (await readRows(project)) !== undefined;
  };

/**
 * Zero is allowed because an episode starts there, while a negative time is refused by the schema
 * before a tool runs. The end of a reading range uses `positive` instead, as stopping at 0 would
 * leave nothing to read.
 */
const time = (what: string) => z.number().min(0).describe(what);
/**
 * Checks the length and nothing more: an empty string is refused, but a line break or a lone space
 * passes this schema.
 */
const line = (most: number) => z.string().min(1).max(most);
/**
 * The limit comes from `quoteLimits` in both the check and the description, so the number the
 * agent is told cannot drift from the one enforced. `occurrence` counts from 1, so 0 is refused.
 */
const quotes = z
  .array(
    z.object({
      text: line(quoteLimits.length).describe('Exactly as the transcript has it.'),
      speaker: z.string().optional().describe('Who says it, where several do.'),
      occurrence: z.int().min(1).optional().describe('Which one, where it is said more than once; 1 is the first.'),
    }),
  )
  .max(quoteLimits.most)
  .optional()
  .describe(`Up to ${quoteLimits.most} pull quotes that stand by themselves.`);

/** Talks that were cut into an episode. */
export const buildPodcastFamilies = (
  parts: GraphicsToolParts & { work: ClipWork & EpisodeWork & GradeWork },
): ToolFamily[] => [
  {
    isOffered: withEpisode(),
    about,
    tools: [buildRestyleTool(parts.work), ...buildEpisodeTools(parts), buildSpeakerTool(parts.work)],
  },
  { isOffered: withEpisode('desktop-podcast-clips'), tools: buildVerticalClipTools(parts.work) },
  { isOffered: withEpisode('desktop-podcast-grade'), tools: buildGradeTools(parts.work) },
  { isOffered: withEpisode('desktop-footage-graphics'), about: aboutGraphics, tools: buildGraphicsTools(parts) },
];

/**
 * Takes `writes` alone out of the parts, because saving the notes is the one tool here that
 * changes the project. Being a function declaration, it can be used by the list above it.
 */
function buildEpisodeTools({ writes }: Pick<GraphicsToolParts, 'writes'>): Tool[] {
  return [
    tool({
      name: 'podcast.explainCut',
      teaches:
        "Why the episode has a cut at a moment (episode seconds): what the plan took out there, the style's rule for it and the words said either side, or the camera change there and why. Says so where the episode plays straight through. Changes nothing.",
      input: {
        time: time('The moment, in episode seconds as the timeline shows them; a cut within 0.75 s of it counts.'),
      },
      // Renamed to `at`, so that the input does not hide the `time` helper that the schema above
      // uses.
      use: ({ time: at }, { project }) => explainCut(project, at),
    }),
    tool({
      name: 'podcast.readEpisodeTranscript',
      teaches:
        'What the episode says, as turns (who, when, the words) in episode seconds, as the timeline shows them. One call returns up to about 6000 words; when `nextFrom` is a number, call again with it as `from` to read on, and null means that was the end. The words are the episode as made: `edited` is true when the page has been changed since. Changes nothing.',
      // Graphics are tied to what is said.
      isAlwaysNeeded: 'desktop-footage-graphics',
      input: {
        from: time('Where to start reading, in episode seconds.').optional(),
        to: z.number().positive().describe('Where to stop, in episode seconds.').optional(),
      },
      // Names are optional: where none are known an empty list is passed, and the transcript can
      // still be read. Both ends of the range may be missing and are handed on as they came.
      use: async (range, { project }) => episodeTranscriptPage(project, range, (await namesOf(project)) ?? []),
    }),
    tool({
      name: 'podcast.saveShowNotes',
      teaches:
        "Keep the episode's show notes in analysis/show-notes.json: a title, a summary, chapters, key points and pull quotes. Chapter times are episode seconds: three to thirty of them, the first at 0, each at least 10 s after the one before and inside the episode, each title one line of at most 70 characters. Replaces earlier notes. Undone with this turn.",
      looksOnly: false,
      input: {
        title: line(noteLimits.title).describe("The episode's title: one line, at most 100 characters."),
        summary: line(noteLimits.summary).describe('A paragraph on what the episode covers, at most 1500 characters.'),
        chapters: chapterList(
          'Where the chapter starts, in episode seconds.',
          'One line, at most 70 characters.',
        ).describe('The chapters in order: three to thirty, the first at 0.'),
        keyPoints: z
          .array(line(noteLimits.keyPoint))
          .max(noteLimits.keyPoints)
          .optional()
          .describe('Up to ten takeaways, each one line of at most 200 characters.'),
        quotes,
      },
      // The names are fetched before the save begins, with an empty list where there are none.
      // `writesFor` ties the write to this call, which is what lets the notes be undone together
      // with the turn.
      use: async (input, call) =>
        saveShowNotes(call.project, input, {
          names: (await namesOf(call.project)) ?? [],
          writes: writesFor(call, writes),
        }),
    }),
  ];
}
