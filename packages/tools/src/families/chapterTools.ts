/*
 * Lets an agent save chapters for the finished film, and exports the list schema so that other
 * tools can describe their own times and titles with the same limits. The schema checks each
 * entry's form and the number of entries; the film's length is measured from its page at each call
 * and goes with the chapters to `saveChapters`.
 */
import { measurePageLength } from '@vantora/core/facts/compositionFacts.ts';
import { chapterLimits } from '@vantora/podcast/notes/checkTexts.ts';
import { saveChapters } from '@vantora/podcast/notes/saveChapters.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { z } from 'zod';
import { writesFor } from '../callWrites.ts';
import { type ToolFamily, tool } from '../tool.ts';

/** A list of chapters; `time` and `title` say of what. */
export const chapterList = (time: string, title: string) =>
  z
    .array(
      z.object({
        time: z.number().min(0).describe(time),
        title: z.string().min(1).max(chapterLimits.title).describe(title),
      }),
    )
    .min(chapterLimits.fewest)
    .max(chapterLimits.most);

/** What any finished film can say about itself where it is published. */
export const buildChapterTools = ({ writes }: { writes: Pick<ProjectWrites, 'change'> }): ToolFamily => ({
  tools: [
    tool({
      name: 'chapters.save',
      teaches:
        'Save YouTube chapters; Publish puts them in the video description. Times are film seconds: 3 to 30 chapters, the first at 0, each at least 10 s after the last and inside the film; titles are plain text, 70 characters at most, without < or >. Replaces earlier chapters; save again after the cut changes.',
      looksOnly: false,
      input: {
        chapters: chapterList('Film seconds.', 'Plain text, without < or >.').describe('In order; the first at 0.'),
      },
      async use({ chapters }, call) {
        // A missing film page becomes an empty text instead of a file error, so that it is
        // measured like any other page.
        const length = measurePageLength(String((await unlessMissing(readInside(call.project, FILM_PAGE))) ?? ''));
        // Compared with null and not by falsiness, so a measured length of 0 is not mistaken for a
        // missing one.
        if (length === null)
          throw new Refusal(
            "The film's length is not set (index.html's root composition has no data-duration), so chapters cannot be timed. Give the root a data-duration, then save the chapters again.",
          );
        // `writesFor` ties the writes to this call before they are handed on.
        return saveChapters(call.project, chapters, { length, writes: writesFor(call, writes) });
      },
    }),
  ],
});
