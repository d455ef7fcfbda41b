/*
 * Draws the foot of the compare page, where the person picks which version stays. What stands
 * there follows the stage in the choice's store: notices for a newer version or a saved copy, or
 * else three buttons with hints or a working line below them. The buttons call methods of the
 * choice, and the stage it then reports decides what is drawn next. The sync store adds whether an
 * operation holds the project and how far it has come.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { Notice } from '@vantora/kit/panels/Notice.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useStore } from 'zustand';
import { engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { systemWords } from '../../frame/platform.ts';
import { setProject } from '../../frame/project/projectSession.ts';
import { nameOf } from '../copy/useSyncCopy.ts';
import { syncViewOf } from '../syncView.ts';
import { isHeld, useSync } from '../syncStore.ts';
import { meNow, senderWords } from '../versionSender.ts';
import { newerWords, type Choice } from './choice.ts';
import { choiceColumns } from './columns.ts';
import { closeCompare, openCompare } from './compareStore.ts';
import type { CompareCopies } from './useCompareCopies.ts';

interface ChoiceBarProps {
  project: Folder;
  choice: Choice;
  copies: CompareCopies;
  /** Leaves the copies to the agent. */
  handOver: (isAway: boolean) => void;
}

/** The three ways stand under what they keep. */
export function ChoiceBar({ choice, copies, handOver, project }: ChoiceBarProps) {
  const { failure, sender, stage } = useStore(choice.store);
  const held = useSync(project, isHeld);
  const engine = useAgentChoice((agents) => engineInUse(agents, project));
  const words = senderWords(sender);
  const notice = failure && (
    <Notice tone="failed" className="mx-auto mb-3">
      {failure}
    </Notice>
  );
  // A newer version ends this choice: neither the buttons nor a failure are drawn, just the ways
  // to the latest compare or out.
  if (stage.at === 'newer')
    return (
      <footer className="flex-none pt-3">
        <NewerNotice project={project} status={stage.status} />
      </footer>
    );
  // The copy exists by now, but opening it can still fail. That failure goes to choice.fail, and
  // the failure in the choice's store is drawn above the notice.
  if (stage.at === 'copied')
    return (
      <footer data-compare-copied className="flex flex-none flex-col gap-2 pt-3">
        {notice}
        <CopiedNotice path={stage.path} onFailure={choice.fail} />
        {stage.newer && <NewerNotice project={project} status={stage.newer} />}
      </footer>
    );

  // The confirm stage comes down to here as well: the bar stays drawn with its buttons, and the
  // dialog opens over it.
  const isWorking = stage.at === 'working';
  // Combining needs the fetched copies. If they are neither loading nor ready, blocked can be null
  // while ready is null too: Keep mine and the other version's button stay usable, and Combine
  // both gives a reason of its own.
  const ready = copies.at === 'ready' ? copies : null;
  // One thing at a time: what is fetched for a look is an operation of the project's sync as well.
  const blocked =
    isWorking || held
      ? 'Sync is at work. Wait until it is done.'
      : copies.at === 'loading'
        ? 'The other version is still on its way here.'
        : null;
  return (
    <footer className="flex-none pt-2.5">
      {notice}
      <div className={`${choiceColumns} gap-y-[7px] text-read`}>
        <Button
          kind="line"
          size="home"
          blocked={blocked}
          onClick={() => void choice.keepMine()}
          className="justify-self-end"
        >
          Keep mine
        </Button>
        <Button
          kind="go"
          size="home"
          blocked={blocked ?? (ready ? null : 'The other version could not be fetched.')}
          onClick={() => ready && void choice.combine(ready, handOver)}
          className="justify-self-center"
        >
          Combine both
        </Button>
        <Button kind="line" size="home" blocked={blocked} onClick={choice.askForTheirs} className="justify-self-start">
          {sender.at === 'named' ? `Use ${words.theirs}` : 'Use the other one'}
        </Button>
        {isWorking ? (
          <WorkingLine project={project} what={stage.what} />
        ) : (
          <>
            <TextButton disabled={blocked !== null} onClick={() => void choice.saveMine()} className="justify-self-end">
              Save mine as a separate project
            </TextButton>
            <span className="justify-self-center whitespace-nowrap text-ink-3">
              {engine?.label ?? 'An agent'} makes one film, you look first
            </span>
            <span className="text-ink-3">Both stay saved until you choose</span>
          </>
        )}
      </div>
      <ConfirmTheirs choice={choice} open={stage.at === 'confirm-theirs'} />
    </footer>
  );
}

function WorkingLine({ project, what }: { project: Folder; what: string }) {
  // A percent is picked when the sync view is itself working and has progress. It is tested
  // against undefined below, so 0% is shown too.
  const progress = useSync(project, ({ status }) => {
    const view = status && syncViewOf(status, meNow());
    return view?.at === 'working' ? view.progress?.percent : undefined;
  });
  return (
    <p role="status" className="col-span-3 flex items-center justify-center gap-2 text-ink-2">
      <Spinner /> {what}
      {progress !== undefined && <span className="figures text-ink-3">{progress}%</span>}
    </p>
  );
}

/** Only this way asks again: it takes something from the person's project. */
function ConfirmTheirs({ choice, open }: { choice: Choice; open: boolean }) {
  // Dismissing the dialog counts as Back, since onOpenChange calls choice.back when it reports
  // false. Nothing is replaced until the danger button calls takeTheirs.
  const { theirs, version } = senderWords(useStore(choice.store, ({ sender }) => sender));
  return (
    <Dialog
      open={open}
      onOpenChange={(stays) => stays || choice.back()}
      title={`Use ${version} here?`}
      description={`Your changes on this ${systemWords.computer} are replaced by it. They stay saved in Zentrik until this finishes.`}
      actions={
        <>
          <Button size="home" onClick={choice.back}>
            Back
          </Button>
          <Button kind="danger" size="home" onClick={() => void choice.takeTheirs()}>
            Replace mine with {theirs}
          </Button>
        </>
      }
    >
      <p data-compare-confirm className="mt-3 text-right text-read">
        <TextButton onClick={() => void choice.saveMine()}>Save mine as a separate project</TextButton> instead
      </p>
    </Dialog>
  );
}

/**
 * openCompare is given the newer status, not the one this compare began with. ComparePage keys its
 * content on the latest version and the conflicts, so a new pair starts with fresh players and a
 * fresh choice.
 */
function NewerNotice({ project, status }: { project: Folder; status: Parameters<typeof newerWords>[0] }) {
  return (
    <Notice
      tone="waiting"
      className="mx-auto"
      actions={
        <>
          <TextButton onClick={() => openCompare(project, status)}>Compare latest version</TextButton>
          <TextButton onClick={closeCompare}>Close</TextButton>
        </>
      }
    >
      {newerWords(status)}
    </Notice>
  );
}

function CopiedNotice({ onFailure, path }: { path: Folder; onFailure: (failure: unknown) => void }) {
  async function open() {
    try {
      // The copy is opened before the compare is closed, so a failed opening leaves the page and
      // its notice in place, with somewhere to show the failure.
      const project = await desktop.projects.open(path);
      closeCompare();
      setProject(project);
    } catch (failure) {
      onFailure(failure);
    }
  }
  return (
    <Notice
      tone="done"
      className="mx-auto"
      actions={
        <>
          <TextButton onClick={() => void open()}>Open the copy</TextButton>
          <TextButton onClick={closeCompare}>Done</TextButton>
        </>
      }
    >
      Yours is saved as “{nameOf(path)}”, a project of its own that doesn’t sync. This project’s Sync button shows
      whether your chosen version has arrived.
    </Notice>
  );
}
