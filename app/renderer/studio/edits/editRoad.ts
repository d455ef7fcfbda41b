import { UnsafeValues } from '@vantora/sdk/session/scriptOperations.ts';
import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { failureSentence } from '../../frame/reports.ts';
import type { FilmPicture } from '../preview/filmPicture.ts';
import { reportEditFailure, reportSaveFailure } from '../reports/editReports.ts';
import { filesOfFilm } from '../saves/filmFiles.ts';
import { isSameEdit } from '../saves/isSameEdit.ts';
import type { TextChange } from '../saves/projectFiles.ts';
import { StudioFileConflictError, StudioRequestError } from '../saves/saveErrors.ts';
import type { SaveQueue } from '../saves/saveQueue.ts';
import type { FollowCaptions } from '../words/captionsFollow.ts';
import { joinEdits, type Edit } from './edit.ts';

interface EditRoadParts {
  save: (step: StepInfo, changes: readonly TextChange[]) => Promise<unknown>;
  picture: Pick<
    FilmPicture,
    'read' | 'show' | 'showAhead' | 'note' | 'follow' | 'reload' | 'isLoading' | 'loadsBegun' | 'onceCurrent'
  >;
  queue: Pick<SaveQueue, 'run' | 'isFree'>;
  followCaptions: FollowCaptions;
  /** Keeps the film on the screen until the returned release is called. */
  hold: () => () => void;
  /** The file that is shown. */
  page: () => ProjectPath;
  /** A sentence while nothing may be edited. */
  blockReason: () => string | null;
  tell: (sentence: string) => void;
}

/** Milliseconds that an edit leaves the film to answer, before it takes the page's thread for its texts. */
const HEAD_START = 16;

/** Somebody who writes without a pause must not keep an edit waiting for ever. */
const MOST_TRIES = 5;

/** The road of every edit by hand: shown at once, written as text, one step of the history, taken back when it fails. */
export function createEditRoad({ save, picture, queue, followCaptions, hold, page, blockReason, tell }: EditRoadParts) {
  async function plan(files: Edit['files']): Promise<TextChange[]> {
    const changes = await Promise.all(
      [...files].map(async ([path, change]) => {
        const before = await picture.read(path);
        return { path, before, after: await change(before) };
      }),
    );
    return changes.filter(({ before, after }) => after !== before);
  }

  /** Which file an element stands in is the film's own word, and a film may be a stranger's. */
  async function checkTargets({ targets = [] }: StepInfo) {
    if (targets.every(({ file }) => file === page())) return;
    const own = await filesOfFilm(page(), picture.read);
    const foreign = targets.find(({ file }) => !own.has(file));
    if (foreign) throw new Refusal(`“${foreign.name}” is not in a file of this film.`);
  }

  async function write({
    files,
    clips,
    shown,
    hasCaptions,
    revert: _revert,
    onWritten: _onWritten,
    failing: _failing,
    about: _about,
    mutation: _mutation,
    ...step
  }: Omit<Edit, 'ahead'>): Promise<boolean> {
    const [wasLoading, loadsBefore] = [picture.isLoading(), picture.loadsBegun()];
    await checkTargets(step);
    const planned = await plan(files);
    if (planned.length === 0) return false;
    const { changes, told } = hasCaptions ? { changes: planned, told: [] } : await followCaptions(planned);
    const isShown = shown === true && changes === planned;
    // The picture does not wait for the disk.
    const showing = isShown ? undefined : picture.show(changes);
    void showing?.then((done) => done && clips?.reached());
    if (isShown) picture.note(changes);
    // What is posted to the film leaves as this task ends, so the request to write begins in the next one.
    else await new Promise((settle) => setTimeout(settle));
    try {
      await save(step, changes);
    } catch (failure) {
      const back = changes.map(({ path, before, after }) => ({ path, before: after, after: before }));
      if (isShown) picture.note(back);
      else if ((await showing) && !(await picture.show(back))) picture.reload();
      throw failure instanceof StudioFileConflictError ? new Overtaken(failure, planned, changes) : failure;
    }
    if (told.length > 0) tell(told.join(' '));
    // A page that was asked for before the files were written may have been built without the edit.
    const isOvertaken = wasLoading || picture.loadsBegun() !== loadsBefore;
    if ((await showing) !== false && !isOvertaken) {
      clips?.kept();
      return true;
    }
    picture.reload(changes);
    picture.onceCurrent(() => {
      clips?.reached();
      clips?.kept();
    });
    return true;
  }

  /** An edit is made again on what another program has written meanwhile, unless both are about the same lines. */
  async function writeOnNewest(change: Omit<Edit, 'ahead'>): Promise<boolean> {
    for (let tries = 1; ; tries += 1) {
      try {
        return await write(tries === 1 ? change : { ...change, shown: false });
      } catch (failure) {
        if (!(failure instanceof Overtaken)) throw failure;
        await picture.follow([...new Set([...change.files.keys(), ...failure.paths])]);
        const fits = failure.changes.map(async ({ path, before, after }) => {
          const now = await picture.read(path);
          return now === before || isSameEdit([before, after], [now, await change.files.get(path)!(now)]);
        });
        if (tries === MOST_TRIES || !(await Promise.all(fits)).every(Boolean)) throw failure.conflict;
      }
    }
  }

  const showAhead = ({ ahead = [] }: Edit) => (ahead.length > 0 ? picture.showAhead(ahead) : undefined);

  async function showFirst({ change: all, showing = showAhead(all) }: WaitingEdit): Promise<void> {
    const { ahead: _ahead, ...change } = all;
    if (showing) await Promise.race([showing, new Promise((settle) => setTimeout(settle, HEAD_START))]);
    let isWritten = false;
    try {
      isWritten = await writeOnNewest(change);
      if (isWritten) change.onWritten?.();
    } finally {
      if (!isWritten) change.clips?.takenBack();
      if (!isWritten) (await showing)?.();
    }
  }

  /** The last edit, until its turn comes. */
  let waiting: WaitingEdit | undefined;

  /** A key that is held makes edits faster than they can be written: all that wait together are one write. */
  return function edit(change: Edit): Saved {
    const joined = waiting && joinEdits(waiting.change, change);
    if (waiting && joined) {
      waiting.change = joined;
      if (waiting.showing) waiting.showing = both(waiting.showing, showAhead(change));
      return waiting.saved;
    }
    const own: WaitingEdit = { change, saved: Promise.resolve({ status: 'saved' }) };
    // At once, since the page draws its own timeline anew when this task ends.
    if (queue.isFree() && blockReason() === null) own.showing = showAhead(change);
    waiting = own;
    own.saved = send(own);
    return own.saved;
  };

  async function send(own: WaitingEdit): Saved {
    const reason = blockReason();
    // A film that was asked for before the edit is written does not show it.
    const letGo = hold();
    try {
      if (reason !== null) throw new Refusal(reason);
      await queue.run(() => {
        if (waiting === own) waiting = undefined;
        return showFirst(own).catch(refuseUnsafeValues);
      });
      return { status: 'saved' };
    } catch (failure) {
      const { change } = own;
      change.clips?.takenBack();
      change.revert?.();
      // The hand has left something in the film that no file holds.
      if (change.shown) picture.reload();
      const isRefused = isRefusal(failure) || failure instanceof StudioFileConflictError;
      const isWorded = isRefused || (failure instanceof StudioRequestError && !change.failing);
      const told = `${isWorded ? '' : `${change.failing ?? 'Could not save it'}: `}${failureSentence(failure)}`;
      reportEditFailure(told, change.about);
      if (!isRefusal(failure)) reportSaveFailure(failure, [...change.files.keys()], change);
      tell(told);
      return { status: isRefused ? 'refused' : 'failed', reason: told };
    } finally {
      if (waiting === own) waiting = undefined;
      letGo();
    }
  }
}

export type EditRoad = ReturnType<typeof createEditRoad>;

interface WaitingEdit {
  change: Edit;
  saved: Saved;
  /** The film has been told of what is ahead; answers the way back. */
  showing?: Promise<() => void> | undefined;
}

const both = async (first: Promise<() => void>, later: Promise<() => void> | undefined) => {
  const ways = [await later, await first];
  return () => ways.forEach((back) => back?.());
};

/** Somebody else wrote first: nothing of the edit is on the disk. */
class Overtaken extends Error {
  readonly conflict: StudioFileConflictError;
  /** The edit alone, without what follows it. */
  readonly changes: readonly TextChange[];
  readonly paths: readonly ProjectPath[];
  constructor(conflict: StudioFileConflictError, changes: readonly TextChange[], all: readonly TextChange[]) {
    super(conflict.message);
    this.conflict = conflict;
    this.changes = changes;
    this.paths = all.map(({ path }) => path);
  }
}

function refuseUnsafeValues(cause: unknown): never {
  if (!(cause instanceof UnsafeValues)) throw cause;
  throw new Refusal("Couldn't read element layout. Try again at a different playhead time", { cause });
}
