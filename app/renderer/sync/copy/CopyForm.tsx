/*
 * Shows the form for copying a project and, once the copy is made, a message with a button that
 * opens it. `useSyncCopy` holds the stage and the failure and does the work; the name and the
 * chosen version are kept here and handed over on submit. The sync status decides two things: the
 * sentence at the top, and whether there is a second version to choose.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState, type ReactNode } from 'react';
import { systemWords } from '../../frame/platform.ts';
import { Say, SyncNote } from '../panel/PanelParts.tsx';
import { senderOf, senderWords, versionLine } from '../versionSender.ts';
import { nameOf, useSyncCopy } from './useSyncCopy.ts';

interface CopyFormProps {
  project: RecentProject;
  status: SyncStatus;
  me: string | undefined;
  onClose: () => void;
}

/**
 * Worked out once as the module loads, and put into several sentences below.
 */
const here = `this ${systemWords.computer}`;

export function CopyForm({ me, onClose, project, status }: CopyFormProps) {
  const { copy, failure, openMade, stage } = useSyncCopy(project.path);
  // Only the first value comes from the project; a later change of `project.name` leaves what was
  // typed alone.
  const [name, setName] = useState(`${project.name} copy`);
  const [version, setVersion] = useState<'mine' | 'latest'>('mine');
  // Just these two statuses are asked for a `latest`. With null the choice of version is not
  // drawn, and `version` keeps its first value, 'mine', unless it was chosen before.
  const latest = status.at === 'update-available' || status.at === 'both-changed' ? status.latest : null;
  const isWorking = stage.at === 'working';
  // Built once because both stages show it: in the form for a copy that failed, and after it for a
  // copy that could not be opened.
  const problem = failure && (
    <SyncNote tone="danger" icon="warn">
      {failure}
    </SyncNote>
  );

  // The copy exists from here on, so the form is replaced rather than left open for a second
  // submit. Opening stays a step of its own; Done leaves the present project open.
  if (stage.at === 'made')
    return (
      <div data-sync-duplicated>
        {problem}
        <SyncNote icon="check">
          “{nameOf(stage.path)}” is on {here}, a project of its own that doesn’t sync. This one still syncs.
        </SyncNote>
        <Actions>
          <Button onClick={onClose}>Done</Button>
          <Button kind="solid" autoFocus onClick={() => void openMade(stage.path)}>
            Open
          </Button>
        </Actions>
      </div>
    );
  return (
    <form
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew, losing the
        // state.
        event.preventDefault();
        // Spaces around the name are cut off only here, so they can still be typed between words.
        // `copy` turns its own failures into `failure`, which is why its promise may be dropped.
        void copy({ version, name: name.trim() });
      }}
    >
      <Say>{aboutCopy(status)}</Say>
      <Field
        label="Name"
        value={name}
        disabled={isWorking}
        autoFocus
        onFocus={({ currentTarget }) => currentTarget.select()}
        onChange={({ target }) => setName(target.value)}
        className="mb-3"
      />
      {latest && (
        <fieldset disabled={isWorking} className="mb-3">
          <legend className="mb-1 text-tool text-ink-2">Version</legend>
          <VersionChoice
            title={`Yours, as it is on ${here}`}
            detail="Nothing to download"
            chosen={version === 'mine'}
            onChoose={() => setVersion('mine')}
          />
          <VersionChoice
            title={senderWords(senderOf(latest, me)).newVersion}
            detail={versionLine(latest, me)}
            chosen={version === 'latest'}
            onChoose={() => setVersion('latest')}
          />
        </fieldset>
      )}
      {problem}
      <Actions>
        <Button disabled={isWorking} onClick={onClose}>
          Cancel
        </Button>
        <Button kind="go" type="submit" busy={isWorking}>
          {isWorking ? 'Making a copy…' : 'Make a copy'}
        </Button>
      </Actions>
    </form>
  );
}

const Actions = ({ children }: { children: ReactNode }) => (
  <div className="mt-1 mb-1 flex justify-end gap-2">{children}</div>
);

/**
 * The two `off` reasons picked out here promise something else about the copy's own Sync button,
 * so they must be tested before the general sentence at the end. Only the first has a workspace to
 * name on either side.
 */
function aboutCopy(status: SyncStatus): string {
  const copy = `The copy is a new project on ${here}`;
  if (status.at === 'off' && status.reason === 'other-workspace')
    return `${copy}. Its Sync button syncs it to ${status.signedIn.name}; this one stays with ${status.workspace.name}.`;
  if (status.at === 'off' && status.reason === 'no-access')
    return `${copy}. Its Sync button syncs it to the workspace you’re signed in to.`;
  return `${copy} that doesn’t sync. This one keeps syncing, and nothing changes in Zentrik.`;
}

interface VersionChoiceProps {
  title: string;
  detail: string;
  chosen: boolean;
  onChoose: () => void;
}

/**
 * Holds no state: `chosen` comes from the form, and `onChoose` reports back to it. The shared
 * `name` makes the inputs one group for the arrow keys, and the label around them lets a click on
 * the title or detail choose, too.
 */
const VersionChoice = ({ chosen, detail, onChoose, title }: VersionChoiceProps) => (
  <label className="-mx-2 flex items-start gap-2 rounded-control px-2 py-1.5 hover:bg-hover has-checked:bg-chosen has-focus-visible:outline-2 has-focus-visible:outline-focus">
    <input
      type="radio"
      name="sync-duplicate-version"
      checked={chosen}
      onChange={onChoose}
      className="mt-[3px] size-3.5 flex-none accent-ink outline-none"
    />
    <span className="min-w-0">
      <b className="block font-strong">{title}</b>
      <span className="block text-tool text-ink-3">{detail}</span>
    </span>
  </label>
);
