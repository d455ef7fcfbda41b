/*
 * Shows the folder that new projects go to and leads through changing it, bringing earlier
 * projects along and freeing space. The folder record and the home path are read together, and
 * read again after a change, a check, a trashing or a move that came to rest. The component then
 * returns the first view that fits: a picked folder awaiting its yes, a move under way, the
 * question whether to move, or the ordinary rows. Move status and move errors come from useMove,
 * while errors of the folder calls are kept here.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { failureText } from '@vantora/kit/failureText.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { ProjectsFolder } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { SettingRow } from '../rows/SettingRow.tsx';
import { FreeUpSpace } from './FreeUpSpace.tsx';
import { MoveProgress, SkippedList } from './MoveProgress.tsx';
import { countWords, fromHome } from './storageWords.ts';
import { useMove } from './useMove.ts';

/**
 * Phases that take over the whole section. 'idle' and 'done' are not among them, so the ordinary
 * rows stay visible then.
 */
const underWay = ['checking', 'moving', 'paused', 'stopped'];

/** Where projects lie, and the way of all of them to another drive. */
export function ProjectsFolderSection({ onFreed }: { onFreed?: () => void }) {
  const [folder, setFolder] = useState<ProjectsFolder>();
  const [home, setHome] = useState('');
  const [picked, setPicked] = useState<Folder>();
  const [isMoveAsked, setMoveAsked] = useState(false);
  const [failure, setFailure] = useState<string>();
  // Shared by all folder calls, so a failed dialog or change also falls back to this sentence when
  // failureText has nothing better.
  const tell = (reason: unknown) => setFailure(failureText(reason, 'Could not read the projects folder. Try again.'));

  // Waits for both answers, because the path can be shortened to ~ only when the home folder is
  // known. Failures end in tell, so callers may ignore the promise.
  const load = () =>
    Promise.all([desktop.projects.folder(), desktop.projects.root()]).then(([read, root]) => {
      // A good read takes away an older error.
      setFailure(undefined);
      setFolder(read);
      setHome(root.home);
    }, tell);
  // The void keeps the promise from being returned to React, which would take it for a cleanup
  // function.
  useEffect(() => void load(), []);
  // A move at rest has changed the counts, so the folder is read again.
  const move = useMove(() => void load());
  // One alert serves both sources, and a folder error hides a move error while it lasts.
  const problem = failure ?? move.problem;
  const alert = problem && (
    <p role="alert" className="py-2 text-read text-failed">
      {problem}
    </p>
  );
  // Before the first good read there is nothing but a possible alert. A later failed read leaves
  // the old folder in state, so the rows stay and the alert joins them.
  if (!folder) return alert;

  // The system's dialog belongs to the app's own window.
  const choose =
    'chooseSaveFolder' in desktop.projects && !folder.overridden
      ? () => {
          setFailure(undefined);
          // An empty answer from the dialog changes nothing; a path is held as a question and is
          // not saved yet.
          desktop.projects.chooseSaveFolder().then((path) => path && setPicked(path), tell);
        }
      : undefined;
  async function change(path: Folder) {
    // Closes the question before saving, so a failure is told above or below the ordinary view and
    // not inside the question.
    setPicked(undefined);
    // Reads the folder again only after the save succeeded; a rejected save goes to tell and the
    // shown folder stays as it was.
    await desktop.projects.setSaveFolder(path).then(load, tell);
  }

  const { status } = move;
  const isOk = folder.state === 'ok';
  const left = folder.left ?? [];
  // Sums over all earlier folders: 3 projects in one and 2 in another make "Move 5 projects".
  const earlier = left.reduce((sum, { count }) => sum + count, 0);
  // Comes before the move panel, since choosing another folder is offered there too and its
  // question has to win.
  if (picked)
    return (
      <SettingRow
        label={`Keep new projects in ${fromHome(picked, home)}?`}
        hint="Those that you have stay where they are."
      >
        <Button kind="solid" onClick={() => void change(picked)}>
          Use this folder
        </Button>
        <Button onClick={() => setPicked(undefined)}>Cancel</Button>
      </SettingRow>
    );
  // A stopped move that moved nothing steps aside when the folder is not usable, so the drive's
  // own trouble is shown instead. With the state 'missing', 'stopped' and 0 moved falls through,
  // while 1 moved keeps the panel, which tells where the projects are.
  if (status && underWay.includes(status.phase) && (isOk || status.phase !== 'stopped' || status.moved > 0))
    return (
      <>
        <MoveProgress
          status={status}
          home={home}
          onPause={() => void move.pause()}
          onAgain={() => void move.start(status.sources)}
          onChoose={choose}
        />
        {alert}
      </>
    );
  // Compared with undefined so that 0 free bytes are still shown; 5e9 gives " · 5 GB free".
  const room = isOk && folder.freeBytes !== undefined ? ` · ${fileSize(folder.freeBytes)} free` : '';
  // Checked again on each render: when the folder stops being usable or nothing is left elsewhere,
  // the question gives way even though it was asked.
  if (isMoveAsked && isOk && left.length > 0)
    return (
      <>
        <SettingRow
          label={`Move ${countWords(earlier)} to ${fromHome(folder.path, home)}?`}
          hint={`They leave ${left.map(({ path }) => fromHome(path, home)).join(', ')}. You can pause at any time, and every project opens from either place.`}
        >
          <Button
            kind="solid"
            onClick={() => void move.start(left.map(({ path }) => path)).then(() => setMoveAsked(false))}
          >
            Move {countWords(earlier)}
          </Button>
          <Button onClick={() => setMoveAsked(false)}>Cancel</Button>
        </SettingRow>
        {alert}
      </>
    );
  // Joined with line breaks into one hint: the folder, its count with the free room, then a line
  // for each earlier folder.
  const lines = [
    fromHome(folder.path, home),
    countWords(folder.count) + room,
    ...left.map(
      ({ path, count }) => `${countWords(count)} ${count === 1 ? 'stays' : 'stay'} in ${fromHome(path, home)}`,
    ),
  ];
  return (
    <>
      <SettingRow setting="projectsFolder" hint={lines.join('\n')} stacked={!isOk}>
        {isOk ? (
          choose && (
            <Button kind="line" onClick={choose}>
              Change…
            </Button>
          )
        ) : (
          <DriveProblem folder={folder} home={home} onCheck={() => void load()} onChoose={choose} />
        )}
      </SettingRow>
      {isOk && left.length > 0 && (
        <SettingRow label="Bring earlier projects here" hint="They stay whole, and can be opened all the while.">
          <Button kind="line" onClick={() => setMoveAsked(true)}>
            Move {countWords(earlier)}…
          </Button>
        </SettingRow>
      )}
      {isOk && 'trash' in desktop.projects && (
        <FreeUpSpace
          folder={folder.path}
          onMoved={() => {
            // The trashed projects have to leave the count above.
            void load();
            // Optional, as the section also works without anything around it that shows disk
            // usage.
            onFreed?.();
          }}
        />
      )}
      {status?.phase === 'done' && (
        <div role="status" className="grid gap-2 py-2 text-read text-ink-2">
          Moved {countWords(status.moved)}.
          <SkippedList skipped={status.skipped} />
          {status.leftovers.length > 0 && (
            <span>
              These old folders could not be removed: {status.leftovers.map((path) => fromHome(path, home)).join(', ')}
            </span>
          )}
        </div>
      )}
      {alert}
    </>
  );
}

interface DriveProblemProps {
  folder: ProjectsFolder;
  home: string;
  onCheck: () => void;
  onChoose: (() => void) | undefined;
}

/**
 * Rendered when the folder's state is not 'ok'. A folder that is overridden gets the explanation
 * without buttons, as neither checking nor choosing is offered for it.
 */
function DriveProblem({ folder, home, onCheck, onChoose }: DriveProblemProps) {
  const path = fromHome(folder.path, home);
  // Any state other than 'missing' and 'readonly' ends in the text about too little room, so a new
  // state needs its own branch here. An unknown amount of free space is shown as 0.
  const [title, body] =
    folder.state === 'missing'
      ? [`${path} isn't available.`, 'Your projects are safe on that drive. Plug it in, or choose another folder.']
      : folder.state === 'readonly'
        ? [
            `Vantora can't save to ${path}.`,
            "The folder is read-only. You can open projects but changes won't stick. Fix its permissions, or choose another folder.",
          ]
        : [
            `${path} has ${fileSize(folder.freeBytes ?? 0)} free.`,
            'New projects and exports need room. Free up space there, or choose another folder.',
          ];
  return (
    <div role="alert" className="flex gap-2.5 rounded-panel bg-waiting-soft p-3 text-read text-waiting">
      <Icon name="warn" size={17} className="flex-none" />
      <div className="grid gap-2">
        <b className="font-title">{title}</b>
        {body}
        {!folder.overridden && (
          <span className="flex gap-2">
            <Button kind="line" className="text-waiting! inset-ring-current!" onClick={onCheck}>
              Check again
            </Button>
            {onChoose && (
              <Button className="text-waiting!" onClick={onChoose}>
                Choose folder…
              </Button>
            )}
          </span>
        )}
      </div>
    </div>
  );
}
