/*
 * Finds the person's films and reads and writes their text files for outside programs. A write is
 * planned from the file's present text, then carried out within `runs.change`, which makes it part
 * of the program's job in the chat. Reading answers with a version of the text, and a write that
 * names this version is refused if the text differs by then. Reading and planning go through
 * `textIfThere`, so the same limits on private and non-text files hold for both.
 */
import { type ToolFamily, tool } from '../tool.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isProtected, listFiles } from '@vantora/studio-server/files/projectFiles.ts';
import { isHidden, isShown } from '@vantora/studio-server/files/shownFiles.ts';
import { openInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { admitWhile } from '@vantora/projects/projectHolds.ts';
import { contentVersion } from '@vantora/system/files/contentVersion.ts';
import { posix } from 'node:path';
import { z } from 'zod';
import type { OutsideRuns } from './outsideRuns.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';

/**
 * Exactly one of `replace` and `text` has to be given. The type does not say so; `planWrite`
 * checks it.
 */
interface FileChange {
  file: string;
  version?: string;
  replace?: { old: string; new: string };
  text?: string;
}

/**
 * Bounds the file size in bytes on reading, and the string length of `text` on writing.
 */
const mostText = 400_000;
/**
 * Counts the first attempt too, so a replacement is repeated twice at most.
 */
const mostTries = 3;
/** In its one spelling, by which guards and the history know a file: both kinds of slashes separate, on every system. */
const file = z
  .string()
  .min(1)
  .max(1000)
  .describe('Path in the project, as in "index.html"')
  .transform((path) => posix.normalize(path.replaceAll('\\', '/')));

/** Finding the person's films, and reading and writing their files. */
export function buildProjectTools(
  projects: { home: { list: () => Promise<RecentProject[]> } },
  { writes }: { writes: Pick<ProjectWrites, 'write'> },
  runs: OutsideRuns,
): {
  /**
   * Needs no project, since projects.list is how a program learns the ids in the first place.
   */
  anywhere: ToolFamily;
  inProject: ToolFamily;
} {
  // Plans and writes until it succeeds or refuses. A whole `text` gets one attempt, because
  // repeating it would overwrite what somebody else has just written. A `replace` gets three, each
  // planned anew from the current file; if the piece no longer stands there exactly once,
  // `planWrite` refuses and the loop ends.
  async function write(project: Folder, caller: string, label: string, change: FileChange) {
    const who = { kind: 'outside' as const, name: caller };
    for (let tries = 1; ; tries++) {
      // A piece fits also into what somebody else has written in the same moment.
      const planned = await planWrite(project, tries === 1 ? change : { ...change, version: undefined });
      const written = await admitWhile(project, () =>
        runs.change(project, caller, label, (info) => writes.write(project, info, [planned], { who })),
      );
      // One plan goes in, so the first file of the answer is the one that was asked for. Its
      // version lets the program write again without reading first.
      if (written.ok) return { changed: written.files[0]!.changed, version: written.files[0]!.version };
      if (!change.replace || tries === mostTries)
        throw new Refusal(`${JSON.stringify(change.file)} has just been changed. Read it again.`);
    }
  }

  return {
    anywhere: {
      tools: [
        tool({
          name: 'projects.list',
          teaches:
            "The person's films, the last opened first, each with the id that every other tool wants. Match the words of the request with a name; when two could be meant, ask.",
          input: { search: z.string().max(200).optional().describe('A part of the name') },
          async use({ search = '' }) {
            const list = await projects.home.list();
            // Upper and lower case count as equal, and an empty search matches every name. The
            // order of the list is kept, so the cut below keeps its first 50.
            const found = list.filter(({ name }) => name.toLowerCase().includes(search.toLowerCase()));
            return found.slice(0, 50).map(({ id, name, openedAt, path }) => ({ id, name, openedAt, path }));
          },
        }),
      ],
    },
    inProject: {
      tools: [
        tool({
          name: 'file.list',
          teaches: 'The files of a film. index.html is the film itself, compositions/ holds its scenes.',
          input: {},
          // Hidden files go before the cut, so they use up none of the 2000 places.
          use: async (_input, { project }) =>
            (await listFiles(project))
              .filter(({ path }) => !isHidden(path))
              .slice(0, 2000)
              .map(({ path, size }) => `${path} (${size} bytes)`)
              .join('\n'),
        }),
        tool({
          name: 'file.read',
          teaches:
            'Read a text file of a film, with the version that file.write wants. Read skill.read once before you change a film for the first time.',
          input: { file },
          // The text is a part of its own and not a JSON field, so it arrives without escapes and
          // a piece can be copied into `replace.old` letter for letter. The version is computed
          // from this very text.
          async use({ file: path }, { project }) {
            const text = await readText(project, path);
            const facts = JSON.stringify({ file: path, version: contentVersion(text) });
            return { parts: [facts, text].map((part) => ({ type: 'text', text: part })) };
          },
        }),
        tool({
          name: 'file.write',
          teaches:
            'Change a text file of a film. The person sees it at once and can take it back as one step. Prefer `replace` with a piece of the file that stands there exactly once; `text` writes the whole file. Change only what was asked for, then look at it with preview.frame.',
          looksOnly: false,
          input: {
            file,
            version: z.string().optional().describe('From file.read; refuses when somebody has changed the file since'),
            replace: z.strictObject({ old: z.string().min(1), new: z.string() }).optional(),
            text: z.string().max(mostText).optional(),
            label: z.string().min(1).max(80).describe('What changes, in a few words for the person: "Larger title"'),
          },
          // The label describes the step to the person; what remains after it is split off is the
          // `FileChange`.
          use: ({ label, ...change }, { project, caller = 'another app' }) => write(project, caller, label, change),
        }),
      ],
    },
  };
}

/** Null where there is no such file. Footage is refused before it is read, and so is what a link would bring out. */
async function textIfThere(project: Folder, path: string): Promise<string | null> {
  // A function, so that the refusal is built only where one of the two checks fails.
  const isPrivate = () => new Refusal(`${JSON.stringify(path)} is private, like all whose name begins with a dot.`);
  if (isHidden(path)) throw isPrivate();
  const opened = await unlessMissing(openInside(project, path));
  // Null means only that the file is missing. An empty file gives an empty string, so callers have
  // to compare with null and not test for truth.
  if (!opened) return null;
  try {
    if (!(await isShown(project, path))) throw isPrivate();
    const facts = await opened.stat();
    // Type and size are asked of the opened handle, before any content is loaded. Folders and
    // files above 400,000 bytes leave `bytes` undefined and end in the refusal below.
    const bytes = facts.isFile() && facts.size <= mostText ? await opened.readFile() : undefined;
    // A zero byte is taken as the mark of a binary file. An empty buffer is still an object and
    // passes, which gives the empty string.
    if (bytes && !bytes.includes(0)) return bytes.toString('utf8');
    throw new Refusal(`${JSON.stringify(path)} is no text to read.`);
  } finally {
    // Runs after the refusals above as well as after a good read, so no handle stays open.
    await opened.close();
  }
}

async function readText(project: Folder, path: string): Promise<string> {
  const text = await textIfThere(project, path);
  if (text !== null) return text;
  throw new Refusal(`There is no file ${JSON.stringify(path)} in this project. file.list names them all.`);
}

/**
 * Works out the new content without writing it. `before` goes along in the plan next to `after`,
 * and is null for a file that is yet to be made.
 */
async function planWrite(project: Folder, { file: path, version, replace, text }: FileChange) {
  if (isProtected(path)) throw new Refusal(`${JSON.stringify(path)} belongs to Vantora and stays as it is.`);
  // The two tests are equal when both fields are missing or both are given, and either case is
  // refused.
  if ((replace === undefined) === (text === undefined)) throw new Refusal('Give either `replace` or `text`.');
  // A replacement needs a file to stand in, so a missing one is refused; a whole text may create
  // it.
  const before = await (replace ? readText : textIfThere)(project, path);
  // A version given for a file that is gone is refused too. Without a version, nothing is compared
  // here.
  if (version !== undefined && (before === null || version !== contentVersion(before)))
    throw new Refusal(`${JSON.stringify(path)} has changed since you read it. Read it again.`);
  if (!replace) return { path, before, after: text! };
  // Splitting counts the piece: one part means it is absent, two that it stands there once, three
  // or more that it is repeated. Joining puts the new text in literally, where `String.replace`
  // would give signs such as `$&` a meaning; an empty `new` removes the piece.
  const around = before!.split(replace.old);
  if (around.length !== 2) throw new Refusal('`old` must stand in the file exactly once, letter for letter.');
  return { path, before, after: around.join(replace.new) };
}
