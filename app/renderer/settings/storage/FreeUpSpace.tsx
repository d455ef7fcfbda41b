/*
 * Lets a person send projects that were not opened for a chosen number of days to the trash, by
 * way of a sheet with a list, a tick and a confirming button. Opening the sheet or picking another
 * age starts a read and gives its token to the freeUp reducer; the answer comes back later as an
 * event with the same token, so an answer to an older question is dropped. The reducer decides
 * what state the sheet is in, while the component makes the desktop calls and reports their
 * results as events. When the trash call has answered, onMoved lets the parent read its own
 * figures again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useReducer, useRef, useState } from 'react';
import { systemWords } from '../../frame/platform.ts';
import { recentProjects, refreshProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';
import { type Age, ages, canMove, closedSheet, freeUp, type OldProject, unopened } from './freeUpSheet.ts';
import { countWords } from './storageWords.ts';

const { trashName } = systemWords;
/**
 * Milliseconds that the placeholder stays invisible, so a quick answer does not make it flash.
 */
const heldMs = 150;
const namesShown = 3;

/**
 * Refreshes first, because unopened filters whatever recentProjects holds at that moment. Sizes
 * are asked for the filtered paths alone, and a project without an entry in the answer counts as 0
 * bytes, so the total can be too low but the project is still listed.
 */
async function readOld(folder: Folder, days: Age): Promise<OldProject[]> {
  await refreshProjects();
  const projects = unopened(recentProjects(), folder, days, Date.now());
  const sizes = await desktop.projects.sizes(projects.map(({ path }) => path));
  return projects.map(({ name, path }) => ({ name, path, bytes: sizes[path]?.bytes ?? 0 }));
}

/** Takes projects that were not opened for long to the trash. */
export function FreeUpSpace({ folder, onMoved }: { folder: Folder; onMoved: () => void }) {
  const [state, send] = useReducer(freeUp, closedSheet);
  // A ref, as the number has to rise at once within a click and changes nothing on screen by
  // itself.
  const token = useRef(0);
  const { days, isMoving, moved, problem, sheet } = state;

  function read(wanted: Age) {
    // Kept in this call's closure: if opening took 1 and a pick took 2, the answer to the first
    // read still carries 1 and the reducer ignores it.
    const own = (token.current += 1);
    readOld(folder, wanted).then(
      (old) => send({ type: 'listed', token: own, old }),
      (failure: unknown) => send({ type: 'read-failed', token: own, problem: failureSentence(failure) }),
    );
    // Returned before the promise can settle, so the caller's 'open' or 'pick' reaches the reducer
    // ahead of 'listed'. The other way round, the answer would find no sheet waiting for its token
    // and be lost.
    return own;
  }

  async function move(old: OldProject[]) {
    // Locks the sheet through isMoving. It does not hold back the call below, which relies on the
    // button staying disabled until canMove holds.
    send({ type: 'move' });
    try {
      // One call can both succeed and fail: of 3 paths with 2 trashed and 1 failed, the person
      // reads "Moved 2 projects" and "1 could not move" with its reason. With several failures the
      // first reason stands for them all.
      const { failed, trashed } = await desktop.projects.trash(old.map(({ path }) => path));
      send({
        type: 'moved',
        moved: trashed.length > 0 ? `Moved ${countWords(trashed.length)} to the ${trashName}.` : undefined,
        problem: failed.length > 0 ? `${failed.length} could not move: ${failed[0]!.reason}` : undefined,
      });
      // Runs after partial failures too, since some folders may be gone; a rejected call skips it.
      onMoved();
    } catch (failure) {
      send({ type: 'moved', problem: failureSentence(failure) });
    }
  }

  const alert = problem && (
    <p role="alert" className="text-read text-failed">
      {problem}
    </p>
  );
  // A finished move closes the sheet, so its outcome is shown here, below the button that opens it
  // again.
  if (sheet.at === 'closed') {
    return (
      <div data-setting="freeUpSpace" data-free-up-state="closed" className="grid justify-items-start gap-2 pb-[13px]">
        <Button kind="line" onClick={() => send({ type: 'open', token: read(days) })}>
          Free up space…
        </Button>
        {moved && (
          <p role="status" className="text-read text-ink-2">
            {moved}
          </p>
        )}
        {alert}
      </div>
    );
  }
  // Empty while the read is under way, which disables the tick and makes the button say "Move 0".
  const old = sheet.at === 'listed' ? sheet.old : [];
  return (
    <div
      role="group"
      aria-label="Free up space"
      data-setting="freeUpSpace"
      data-free-up-state={sheet.at}
      className="mb-4 grid gap-3 rounded-panel bg-sunk p-4"
    >
      <div className="flex items-center gap-4">
        <h3 className="flex-1 font-strong">Free up space</h3>
        <span className="text-read text-ink-2">Not opened in</span>
        <Segmented
          label="Not opened in"
          value={String(days)}
          options={ages.map((age) => ({ value: String(age), label: `${age} days` }))}
          onChange={(age) => send({ type: 'pick', days: Number(age) as Age, token: read(Number(age) as Age) })}
          disabled={isMoving}
        />
      </div>
      {sheet.at === 'listed' ? <OldProjects old={old} days={days} /> : !problem && <Looking key={sheet.token} />}
      {alert}
      <p className="text-read text-ink-2">They go to the {trashName} with their media and exports.</p>
      <Checkbox
        checked={sheet.at === 'listed' && sheet.isSure}
        disabled={old.length === 0 || isMoving}
        onChange={(isSure) => send({ type: 'sure', isSure })}
      >
        I understand these projects leave Vantora
      </Checkbox>
      <div className="flex gap-2">
        <Button kind="danger" busy={isMoving} disabled={!isMoving && !canMove(state)} onClick={() => void move(old)}>
          Move {old.length} to the {trashName}
        </Button>
        <Button disabled={isMoving} onClick={() => send({ type: 'cancel' })}>
          Cancel
        </Button>
      </div>
    </div>
  );
}

function OldProjects({ days, old }: { old: OldProject[]; days: number }) {
  const bytes = old.reduce((total, project) => total + project.bytes, 0);
  // With 5 projects the first 3 are named and " and 2 more" follows; with 3 or fewer this is zero
  // or negative and nothing is added.
  const more = old.length - namesShown;
  return (
    <div role="status">
      <p className="figures">
        {countWords(old.length)} not opened in {days} days · {fileSize(bytes)}
      </p>
      <p className="text-read break-words text-ink-2">
        {old
          .slice(0, namesShown)
          .map(({ name }) => name)
          .join(', ')}
        {more > 0 && ` and ${more} more`}
      </p>
    </div>
  );
}

/** Keeps its place, and shows only when the answer takes its time. */
function Looking() {
  // Starts hidden at each mount. The parent keys this component by token, so picking another age
  // starts the wait anew.
  const [isShown, setShown] = useState(false);
  useEffect(() => {
    // The third argument is handed to setShown, which makes this setShown(true) after the delay.
    const timer = setTimeout(setShown, heldMs, true);
    // An answer within the delay unmounts the placeholder, and the timer must not outlive it.
    return () => clearTimeout(timer);
  }, []);
  // The held state is invisible rather than absent, so the rows take up their height from the
  // start and nothing jumps when they appear.
  return (
    <div
      role="status"
      aria-busy
      aria-label="Looking for old projects"
      data-skeleton={isShown ? 'shown' : 'held'}
      className={`grid gap-2 py-1 ${isShown ? '' : 'invisible'}`}
    >
      {['w-56', 'w-72', 'w-40'].map((width) => (
        <i key={width} className={`h-2.5 rounded-pill bg-chosen ${width}`} />
      ))}
    </div>
  );
}
