import { clipboardFiles, type PastedFiles, type ReadClipboard } from '@vantora/media/clipboardFiles.ts';
import type { PageInput } from '@vantora/shell/types.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';

const pressedMs = 1000;
const readyMs = 5000;

type Stage =
  | { at: 'pressed'; until: number }
  | { at: 'ready'; until: number; token: string; files: PastedFiles; project: string | undefined };

/** What is pasted into a text is none of the film's files. */
function isPaste({ key = '', control, meta, shift, alt, inText }: PageInput): boolean {
  const command = process.platform === 'darwin' ? meta : control;
  return !inText && !alt && ((key.toLowerCase() === 'v' && command === true) || (key === 'Insert' && shift === true));
}

/**
 * A page gets at the clipboard's files only right after the person has pressed the paste key, which the shell itself has
 * seen; and what it then holds for the page is there for a few seconds, once, and for the project that is `shown`.
 */
export function createProjectPaste(
  read: ReadClipboard,
  shown: () => Promise<string | undefined>,
  now = () => performance.now(),
) {
  let stage: Stage | undefined;
  let expiry: NodeJS.Timeout | undefined;

  function enter(next: Stage | undefined) {
    clearTimeout(expiry);
    if (stage?.at === 'ready') forget(stage.files);
    stage = next;
    if (next) expiry = setTimeout(() => enter(undefined), next.until - now()).unref();
  }

  return {
    hear(input: PageInput) {
      if (input.type !== 'rawKeyDown' || input.repeat || ['Control', 'Meta', 'Shift', 'Alt'].includes(input.key ?? ''))
        return;
      enter(isPaste(input) ? { at: 'pressed', until: now() + pressedMs } : undefined);
    },
    /** The person has turned to something else, or the page that they pressed the key in is gone. */
    end: () => enter(undefined),
    /** Nothing when no key was pressed, or the clipboard holds no files. */
    async prepare(): Promise<string | null> {
      const pressed = stage;
      if (pressed?.at !== 'pressed') return null;
      const [files, project] = await Promise.all([clipboardFiles(read), shown()]);
      if (!files.paths.length || stage !== pressed) {
        forget(files);
        return null;
      }
      const token = randomUUID();
      enter({ at: 'ready', until: now() + readyMs, token, files, project });
      return token;
    },
    /** Whoever takes them calls `forget` when done. */
    take(token: string, project: string): PastedFiles | undefined {
      if (stage?.at !== 'ready' || stage.token !== token || stage.project !== project) return undefined;
      const { files } = stage;
      stage = undefined;
      clearTimeout(expiry);
      return files;
    },
    forget,
  };
}

function forget({ folder }: PastedFiles): void {
  if (folder) rm(folder, { recursive: true, force: true }).catch((failure: unknown) => noteError(failure, 'paste'));
}

export type ProjectPaste = ReturnType<typeof createProjectPaste>;
