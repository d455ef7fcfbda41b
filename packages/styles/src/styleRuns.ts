/*
 * Extracts a style from a project's agent chats, one run at a time, and publishes its progress on
 * the way. `start` passes a copy of the request to `finish`, which wraps `run` and turns its
 * result or failure into the last progress value. Two closure variables carry the state: `current`
 * is the latest progress told, and `last` holds the request, the abort controller and the promise
 * of the newest run. `cancel`, `follow` and `end` reach a run under way through these two.
 */
import type { SessionFolders } from '@vantora/runs/sessions/sessionFiles.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { StyleProgress } from '@vantora/studio-contracts/styles/savedStyle.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { findStyleSources } from './extraction/findSources.ts';
import { createPace, firstPace } from './extraction/pace.ts';
import type { AskModel } from './extraction/stylePass.ts';
import { type StyleLibrary, StyleNameTaken } from './styleLibrary.ts';

interface StyleRunParts {
  library: Pick<StyleLibrary, 'checkName' | 'find' | 'list' | 'save'>;
  /** Keeps what the last run has written, for those who want to know why a style came out as it did. */
  folder: Folder;
  sessionFolders: () => Promise<SessionFolders>;
  publish: (progress: StyleProgress) => void;
}

interface Asked {
  project: Folder;
  name: string;
  replaceId?: string;
  ask: AskModel;
}

/** Takes styles from finished films, one at a time. */
export function createStyleRuns({ folder, library, publish, sessionFolders }: StyleRunParts) {
  let current: StyleProgress | null = null;
  let last: { asked: Asked; stop: AbortController; ended: Promise<StyleProgress> } | undefined;

  // Sets `current` before publishing, so a listener that calls `current()` or `isBusy()` finds the
  // value it was just told.
  function tell<Progress extends StyleProgress>(progress: Progress): Progress {
    current = progress;
    publish(progress);
    return progress;
  }

  async function run(asked: Asked, signal: AbortSignal) {
    const { ask, name, project, replaceId } = asked;
    // A rejection from either check ends the run here, before earlier files are deleted or the
    // model is asked.
    if (replaceId !== undefined) await library.find(replaceId);
    await library.checkName(name, replaceId);
    const { sessions } = await findStyleSources(project, sessionFolders);
    if (!sessions.length) throw new Refusal('This project has no Claude Code or Vantora agent chat to read.');
    // Earlier folders go only after the checks above, so a refused request leaves the last run's
    // files in place. A folder that can't be listed counts as empty.
    for (const earlier of await readdir(folder).catch(() => []))
      await rm(join(folder, earlier), { recursive: true, force: true });
    const work = { ask, signal, folder: join(folder, String(Date.now())) };
    // Reads `asked.project` at each step and not the `project` taken out above, because `follow`
    // may have changed it; the older value would put the former folder back into `current`.
    const pace = createPace((now) => tell({ at: 'running', projectPath: asked.project, name, ...now }));
    const chats = sessions.map(({ records }) => records);
    const { extractStyle } = await import('./extraction/extractStyle.ts');
    const { claims, packageDir } = await extractStyle(project, chats, work, pace);
    // The last point where a cancel prevents the save: `keep` doesn't look at the signal, so a
    // style saved after this is told as done.
    signal.throwIfAborted();
    return { claims, style: await keep(asked, packageDir) };
  }

  /** Minutes have passed, and work was paid for: it is kept, also when the old style or the name are gone by now. */
  async function keep({ name, project, replaceId }: Asked, packageDir: Folder) {
    // With no `replaceId`, or with one that has left the list, the style is saved as a new one.
    const isThere = (await library.list()).some(({ id }) => id === replaceId);
    const style = { name, projectPath: project, packageDir, ...(isThere && { replaceId }) };
    return library.save(style).catch((failure: unknown) => {
      if (!(failure instanceof StyleNameTaken)) throw failure;
      // The first 19 characters of the ISO time end at the seconds, so the new name has at most 50
      // + 1 + 19 = 70 characters. There is one retry; a second failure goes to the caller.
      const time = new Date().toISOString().slice(0, 19).replace('T', ' ');
      return library.save({ ...style, name: `${name.trim().slice(0, 50)} ${time}` });
    });
  }

  async function finish(asked: Asked, stop: AbortController): Promise<StyleProgress> {
    const began = Date.now();
    const saved = await run(asked, stop.signal).catch((failure: unknown) => {
      const of = { projectPath: asked.project, name: asked.name };
      // Looks at the abort first: whatever error the stopped work threw, the outcome is a cancel
      // and isn't noted as an error.
      if (stop.signal.aborted) return { ...of, at: 'cancelled' } as const;
      const takenId = failure instanceof StyleNameTaken ? failure.style.id : undefined;
      if (takenId === undefined) noteError(failure, 'styles', { what: 'extraction' });
      return { ...of, at: 'failed', message: sentenceOf(failure), ...(takenId !== undefined && { takenId }) } as const;
    });
    // Only the values built in the catch above have `at`; a successful run gives `claims` and
    // `style`.
    if ('at' in saved) return tell(saved);
    const { claims, style } = saved;
    const replaced = asked.replaceId !== undefined;
    track('desktop_style_saved', { replaced, claims, duration_ms: Date.now() - began });
    return tell({ at: 'done', projectPath: style.projectPath, name: style.name, styleId: style.id, claims });
  }

  // A cancelled run stays busy until `finish` has told its end, so a new one can't start beside
  // it.
  const isBusy = () => current?.at === 'running';
  return {
    sessionFolders,
    current: () => current,
    isBusy,
    async start(given: Asked): Promise<StyleProgress> {
      if (isBusy()) throw new Refusal('A style is already being extracted. Wait for it or cancel it first.');
      // Copied because `follow` writes to `asked.project`, which would otherwise change the
      // caller's object.
      const [asked, stop] = [{ ...given }, new AbortController()];
      // Told without an await since the busy check, so a second `start` right after this one is
      // refused.
      tell({ at: 'running', projectPath: asked.project, name: asked.name, ...firstPace() });
      last = { asked, stop, ended: finish(asked, stop) };
      return last.ended;
    },
    /** Nothing where another film's style is taken. */
    cancel(project: Folder): void {
      if (current?.projectPath === project) last?.stop.abort();
    },
    /** The film has another folder now: all that was needed of it has been read. */
    follow(from: Folder, to: Folder): void {
      if (last?.asked.project === from) last.asked.project = to;
      // A finished progress is moved and published again as well, not only a running one.
      if (current?.projectPath === from) tell({ ...current, projectPath: to });
    },
    async end(): Promise<void> {
      last?.stop.abort();
      // Waits until the aborted run has told its last progress.
      await last?.ended;
    },
  };
}

/** What the system says of a file is nothing for the person. */
const sentenceOf = (failure: unknown): string =>
  failure instanceof Error && codeOf(failure) === undefined
    ? failure.message
    : 'The style could not be saved. See that the disk has room, then try again.';
