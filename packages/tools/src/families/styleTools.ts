/*
 * Lets an agent read the saved styles and, once the person has agreed, take one for the film it
 * works on. Two families share the same reader: runs of the app get it together with the applying
 * tool, outside programs get it alone. Applying changes no file here: it asks the person, marks
 * the job through `apply`, and answers with a note that tells the agent to do the restyling.
 */
import type { JobTable } from '@vantora/runs/jobTable.ts';
import { askRunApproval } from '@vantora/runs/runApproval.ts';
import type { SavedStyle } from '@vantora/studio-contracts/styles/savedStyle.ts';
import type { StyleLibrary } from '@vantora/styles/styleLibrary.ts';
import { track } from '@vantora/system/reports/track.ts';
import { z } from 'zod';
import { declinedAnswer } from '../declinedAnswer.ts';
import { type Tool, type ToolFamily, tool } from '../tool.ts';

type Library = Pick<StyleLibrary, 'files' | 'find' | 'list' | 'readFile'>;

const styleId = z.string().min(1).describe('From read_style');
/**
 * Trimmed before the length is checked, so a line of spaces is refused and the person does not
 * face an empty reason.
 */
const summary = (what: string) =>
  z
    .string()
    .trim()
    .min(1)
    .max(200)
    .describe(`One line for the person: how the style changes the ${what} of this video`);

/** `via`: an agent of the app, or a program of the person's own. */
function readStyle(library: Library, via: 'run' | 'external'): Tool {
  return tool({
    name: 'read_style',
    teaches:
      "The looks that the person has saved from finished videos. Without `styleId` it lists them; with one it gives `template.md`, which tells how to make a video look so, and the names of the style's other files. Read those that template.md names before you use the style.",
    input: {
      styleId: styleId.optional(),
      path: z.string().min(1).default('template.md').describe('A file of the style'),
    },
    async use({ path, styleId: id }) {
      // Without an id the answer is the list, and `path` plays no part, though it has its default
      // by then.
      if (id === undefined) return { styles: (await library.list()).map(listed) };
      const { name } = await library.find(id);
      const content = await library.readFile(id, path);
      // Counts a use only for `template.md`, where reading a style begins, so opening its other
      // files does not count the same style again. It stands after the read, so a failed read is
      // not counted.
      if (path === 'template.md') track('desktop_style_used', { via });
      return { styleId: id, name, path, content, files: await library.files(id) };
    },
  });
}

/**
 * Passes on three fields and drops the rest, such as the project path, which the agent does not
 * need. The time in milliseconds becomes an ISO date: 0 gives `1970-01-01T00:00:00.000Z`.
 */
const listed = ({ id, name, savedAt }: SavedStyle) => ({
  styleId: id,
  name,
  savedAt: new Date(savedAt).toISOString(),
});

export const buildStyleReader = (library: Library): ToolFamily => ({ tools: [readStyle(library, 'external')] });

interface StyleToolParts {
  library: Library;
  table: Pick<JobTable, 'find' | 'publish'>;
  /** From now on the film may change in its look alone. */
  apply: (job: string) => void;
}

export function buildStyleTools({ apply, library, table }: StyleToolParts): ToolFamily {
  return {
    tools: [
      readStyle(library, 'run'),
      tool({
        name: 'apply_style',
        teaches:
          'Give the whole video the look of a saved style, when the person wants that. Read its template.md first, and say in a line each what becomes of the colours, the type and the motion: the person sees these lines and says yes or no. Change nothing before this tool has told you to.',
        looksOnly: false,
        input: { styleId, colours: summary('colours'), type: summary('type'), motion: summary('motion') },
        async use({ colours, motion, styleId: id, type }, { job = '', signal }) {
          // Looked up before asking, since the question shows the style's name and not its id.
          const { name } = await library.find(id);
          const question = {
            header: 'Restyle',
            question: `Restyle with ${name}?`,
            details: [`Colors: ${colours}`, `Type: ${type}`, `Motion: ${motion}`],
            yes: { label: 'Apply', description: 'Words, timing and media stay' },
          };
          // The call rests here until there is an answer. The signal is handed on so that a
          // stopped run need not keep waiting.
          const answer = await askRunApproval(table, job, question, { signal });
          // Anything but an approval ends here, before `apply`, so the job is left unmarked.
          if (answer !== 'approved') return declinedAnswer(answer, 'the video');
          // Has to come before the answer, because the note tells the agent to start changing the
          // film and the job must be marked by then.
          apply(job);
          track('desktop_style_applied');
          return {
            approved: true,
            note: `Restyle the whole video with ${name} now, as its template.md says, keeping the words, timing and media. Then say in one line that it's restyled.`,
          };
        },
      }),
    ],
  };
}
