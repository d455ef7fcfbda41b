/*
 * Gives an agent two tools for short clips of an episode: cutting a new one and changing one that
 * exists. Both take the same fields for range and text, which `spanOf` and `copyOf` turn into a
 * plain span in episode seconds and a tidy set of texts. The actual cutting is left to the
 * `ClipWork` that is passed in, and it is reached only after the input has been accepted.
 */
import { readRows } from '@vantora/podcast/episode/readEpisode.ts';
import { findQuote } from '@vantora/podcast/notes/findQuote.ts';
import { noEpisode } from '@vantora/podcast/notes/showNotes.ts';
import { namesOf } from '@vantora/podcast/people/namesOf.ts';
import type { EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { PodcastClip } from '@vantora/studio-contracts/podcast/episode.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { type Tool, tool } from '../tool.ts';

interface Copy {
  title?: string;
  description?: string;
}

export interface ClipWork {
  addClip: (project: Folder, range: EpisodeSpan, copy: Copy) => Promise<PodcastClip>;
  /** `range`: null leaves it. */
  adjustClip: (project: Folder, id: string, range: EpisodeSpan | null, copy: Copy) => Promise<PodcastClip>;
}

const seconds = (which: string) => z.number().min(0).optional().describe(`Where it ${which}, in episode seconds.`);
const words = (which: string) =>
  z.string().min(1).optional().describe(`In place of seconds: the words it ${which} on, as the transcript has them.`);

/**
 * Every field is optional because the schema cannot say which ones belong together; `spanOf`
 * enforces that. It is a plain object so that both tools can spread it into their input.
 */
const range = {
  start: seconds('begins'),
  end: seconds('ends'),
  startQuote: words('opens'),
  endQuote: words('ends'),
  speaker: z.string().optional().describe('Who says the first words, where several do.'),
  occurrence: z.int().min(1).optional().describe('Which one, where they are said more than once; 1 is the first.'),
};
const copy = {
  title: z.string().max(120).optional().describe('A few words that make somebody stop, true to what is said.'),
  description: z.string().max(600).optional().describe('For the post.'),
};

type Asked = { [Key in keyof typeof range]?: z.output<(typeof range)[Key]> };

/**
 * `speaker` and `occurrence` are left out on purpose: they only narrow down a quote, so on their
 * own they do not name a new range.
 */
const rangeKeys = ['start', 'end', 'startQuote', 'endQuote'] as const;
const isRangeGiven = (asked: Asked) => rangeKeys.some((key) => asked[key] !== undefined);

/**
 * Accepts exactly one way of naming the range and needs both of its ends. Seconds are returned as
 * given; quotes are looked up in the episode's words first.
 */
async function spanOf(project: Folder, asked: Asked): Promise<EpisodeSpan> {
  const { end, endQuote, occurrence, speaker, start, startQuote } = asked;
  // Each flag says whether at least one end was given that way. The test is against `undefined`,
  // so a start of 0 counts as given.
  const [bySeconds, byWords] = [start ?? end, startQuote ?? endQuote].map((value) => value !== undefined);
  // Equal flags mean both ways or neither. With `start: 5` and `endQuote` both are true and the
  // call is refused; with `start: 0, end: 30` they differ and the seconds are used.
  if (bySeconds === byWords)
    throw new Refusal('Give the clip either start and end, or startQuote and endQuote, not both and not neither.');
  if (bySeconds) {
    if (start === undefined || end === undefined) throw new Refusal('Give both start and end.');
    return { start, end };
  }
  if (startQuote === undefined || endQuote === undefined) throw new Refusal('Give both startQuote and endQuote.');
  // The episode is read only for quotes; a range in seconds returns before this.
  const rows = await readRows(project);
  if (!rows) throw new Refusal(noEpisode);
  // The names of the people go along for matching `speaker`, and an empty list takes their place
  // where there are none.
  const quote = findQuote(rows.words, { startQuote, endQuote, speaker, occurrence }, (await namesOf(project)) ?? []);
  return { start: quote.start, end: quote.end };
}

/**
 * A text that is missing or blank yields no key at all, since spreading `undefined` or an empty
 * string adds nothing. `{ title: ' Hi ', description: ' ' }` becomes `{ title: 'Hi' }`, and the
 * adjusting tool relies on this when it counts the keys.
 */
const copyOf = ({ description, title }: { title?: string | undefined; description?: string | undefined }): Copy => ({
  ...(title?.trim() && { title: title.trim() }),
  ...(description?.trim() && { description: description.trim() }),
});

/** Short upright films out of an episode. */
export function buildVerticalClipTools({ addClip, adjustClip }: ClipWork): Tool[] {
  // A bare list and not a family, so whoever takes these tools in decides when they are offered.
  return [
    tool({
      name: 'podcast.cutVerticalClip',
      teaches:
        'Cut a vertical clip (3 to 90 seconds) from the episode, named in episode seconds or by the words it opens and ends on; quotes missing or said twice are refused with where they are said. It opens on the words it holds and joins the clips; you get its id and file. Undone with this turn.',
      looksOnly: false,
      input: { ...range, ...copy },
      async use(asked, { project }) {
        // The span is settled first, so a refused range or quote means that no clip is begun.
        const { file, id } = await addClip(project, await spanOf(project, asked), copyOf(asked));
        return { id, file };
      },
    }),
    tool({
      name: 'podcast.adjustClipRange',
      teaches:
        'Move a clip (3 to 90 seconds), in episode seconds or by the words it opens and ends on: it is cut again and pinned, so a restyle leaves it. Title or description alone changes only them. Undone with this turn.',
      looksOnly: false,
      input: {
        id: z.string().min(1).describe("The clip's id, from the clip list or the answer that made it."),
        ...range,
        ...copy,
      },
      async use({ id, ...asked }, { project }) {
        const texts = copyOf(asked);
        const isMoved = isRangeGiven(asked);
        // A blank title or a lone `speaker` counts as nothing to change and is refused, rather
        // than passed on as an empty adjustment.
        if (!isMoved && !Object.keys(texts).length)
          throw new Refusal('Give the clip a new range, a title or a description.');
        // With only a title given the range is `null`, which leaves the cut as it is; `spanOf`
        // must not run then, as it refuses an empty range.
        const clip = await adjustClip(project, id, isMoved ? await spanOf(project, asked) : null, texts);
        return { id: clip.id, file: clip.file, start: clip.start, end: clip.end };
      },
    }),
  ];
}
