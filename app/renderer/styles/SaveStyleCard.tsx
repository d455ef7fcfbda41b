/*
 * Draws the form that saves a film's look under a name and, beneath it, the styles already saved
 * from that film. useStyleProgress tells what the app is saving, useStyleSave starts a save and
 * holds its outcome, and styleBlockReason gives the sentence that keeps the button blocked. When
 * the name is taken, the button gives way to three choices: rename, keep both or replace. A
 * changed outcome also makes the list below read again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { noteError } from '../frame/reports.ts';
import { freeName } from './freeName.ts';
import { SavedStyles } from './SavedStyles.tsx';
import { type SourceStatus, styleBlockReason } from './styleBlockReason.ts';
import { StyleSavingRow } from './StyleSavingRow.tsx';
import { useStyleProgress } from './useStyleProgress.ts';
import { type StyleOutcome, useStyleSave } from './useStyleSave.ts';

interface SaveStyleCardProps {
  projectPath: Folder;
  projectName: string;
  /** Shows how far it is; another part of the page may do so already. */
  showSaving: boolean;
}

/** Keeps a finished film's look under a name, so that agents can give it to other films. */
export function SaveStyleCard({ projectPath, projectName, showSaving }: SaveStyleCardProps) {
  const progress = useStyleProgress();
  const { edit, isPending, outcome, refusal, save } = useStyleSave(projectPath, progress);
  const sources = useSources(projectPath);
  const [name, setName] = useState(projectName);
  const field = useRef<HTMLInputElement>(null);

  const running = progress?.at === 'running' ? progress : null;
  const isOwn = running?.projectPath === projectPath;
  // `isPending` covers the time before the first progress arrives, `isOwn` a save of this project
  // that was begun elsewhere.
  const isSaving = isPending || isOwn;
  // A run for another project blocks the form with a reason; a run for this one shows as saving
  // instead.
  const reason = styleBlockReason(sources, name, running !== null && !isOwn);
  // Only a failure that carries the id of the style holding the name is a clash. Replace hands
  // that id back to `save`; other failures are shown as a message.
  const clash = outcome?.at === 'failed' && outcome.takenId !== undefined ? outcome : null;

  async function keepBoth() {
    // A name that is taken after all is asked about once more.
    const styles = await desktop.styles.list().catch((failure: unknown) => (noteStyles(failure), []));
    // A list that could not be read counts as empty, so "Ferry" then becomes "Ferry 2" unchecked.
    const free = freeName(
      name.trim(),
      styles.map((style) => style.name),
    );
    // The new name is also passed to `save` directly, because `name` within this call still holds
    // the old one.
    setName(free);
    await save(free);
  }

  return (
    <div data-save-style className="flex flex-col gap-3">
      {isSaving && showSaving && isOwn ? (
        <StyleSavingRow running={running} whole />
      ) : (
        <form
          className="flex flex-col gap-3"
          onSubmit={(event) => {
            event.preventDefault();
            // Checked here as well as on the button, since a submit by click or by Enter ends up
            // in this handler.
            if (!reason && !isSaving) void save(name);
          }}
        >
          <Field
            ref={field}
            label="Name of the style"
            value={name}
            maxLength={80}
            disabled={isSaving}
            onChange={(event) => {
              // An outcome belongs to the name it was given for, so typing clears it, and the
              // clash choices with it.
              setName(event.target.value);
              edit();
            }}
          />
          {clash ? (
            <div role="alert" className="flex flex-wrap items-center gap-2 text-tool">
              <span className="min-w-0 flex-1 break-words">
                <b className="font-strong">{clash.name}</b> already exists.
              </span>
              <Button
                kind="line"
                size="tool"
                onClick={() => {
                  // Clearing the outcome takes this row away, but the field stays mounted, so its
                  // text can be selected for typing over.
                  edit();
                  field.current?.select();
                }}
              >
                Rename
              </Button>
              <Button kind="line" size="tool" onClick={() => void keepBoth()}>
                Keep both
              </Button>
              <Button kind="line" size="tool" onClick={() => void save(name, clash.takenId)}>
                Replace
              </Button>
            </div>
          ) : (
            <div className="flex items-center gap-3">
              <div className="min-w-0 flex-1 text-tool">
                {refusal ? (
                  <p role="alert" className="text-failed">
                    {refusal}
                  </p>
                ) : outcome && outcome.at !== 'cancelled' ? (
                  <Ended outcome={outcome} />
                ) : (
                  !isSaving && <p className="text-ink-2">{reason}</p>
                )}
              </div>
              <Button type="submit" kind="solid" size="control" busy={isSaving} blocked={isSaving ? null : reason}>
                {isSaving ? 'Saving' : 'Save'}
              </Button>
            </div>
          )}
        </form>
      )}
      <SavedStyles project={projectPath} changed={outcome} />
    </div>
  );
}

function Ended({ outcome }: { outcome: StyleOutcome }) {
  if (outcome.at === 'done')
    return (
      <p role="status">
        Saved <b className="font-strong">{outcome.name}</b>.
      </p>
    );
  return (
    outcome.at === 'failed' && (
      <p role="alert" className="text-failed">
        {outcome.message}
      </p>
    )
  );
}

const noteStyles = (failure: unknown) => noteError(failure, 'styles');

/** Whether there are chats from which the style can be taken. */
function useSources(project: Folder): SourceStatus {
  // Kept with its project, so that an answer for the project shown before is not taken for this
  // one.
  const [found, setFound] = useState<{ project: Folder; status: SourceStatus }>();
  useEffect(() => {
    let isGone = false;
    // Drops an answer that comes after the card has gone or the project has changed.
    const tell = (status: SourceStatus) => isGone || setFound({ project, status });
    desktop.styles.sources(project).then(tell, (failure: unknown) => {
      noteStyles(failure);
      tell('failed');
    });
    return () => void (isGone = true);
  }, [project]);
  return found?.project === project ? found.status : 'checking';
}
