/*
 * Shows the message of a creation that failed and offers four ways on: dismiss it, start it again,
 * edit its words or hand it over as a question. Each press closes the box before its work begins.
 * Starting again passes the stored input with the same job id, while editing loads that input into
 * the project's draft and then dismisses the entries.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { kindWords } from './asks.ts';
import { startCreation } from './startCreation.ts';
import { wordsDraft } from './wordsDraft.ts';

interface DidNotComeBackProps {
  job: CreationRow;
  /** All the tries that it stands for. */
  ids: readonly string[];
  project: Folder;
  onAsk: (words: string) => void;
  onClose: () => void;
  /** Opens the words bar; the words are in it. */
  onReword: () => void;
}

/** Why a thing was not made, and the ways on. */
export function DidNotComeBack({ ids, job, onAsk, onClose, onReword, project }: DidNotComeBackProps) {
  // Wraps an act as a click handler: onClose runs first, and the act's promise is not awaited, so
  // the box never stays open waiting for it.
  const close = (act: () => unknown) => () => {
    onClose();
    void act();
  };
  // Dismisses every id in the list, not job.id alone; the spread makes a fresh array from the
  // readonly prop.
  const remove = async () => desktop.assetCreation.dismiss(project, [...ids]);
  return (
    <div data-did-not-come-back className="text-read">
      <div className="flex items-start gap-2">
        <p className="min-w-0 flex-1">{job.message}</p>
        <IconButton size="mini" label="Remove" onClick={close(remove)}>
          <Icon name="close" size={13} />
        </IconButton>
      </div>
      <div className="mt-2.5 -ml-1 flex items-center gap-1">
        {/* Under the same id: what is paid for already is only fetched. */}
        <Button kind="solid" size="tool" onClick={close(() => startCreation(project, job.input, job.id))}>
          Make again
        </Button>
        <Button
          size="tool"
          onClick={close(() => {
            // The draft is filled before onReword opens the bar, so the bar finds the words on its
            // first render.
            wordsDraft(project).load(job.input);
            onReword();
            return remove();
          })}
        >
          Change the words
        </Button>
        <span className="flex-1" />
        <Button
          size="tool"
          onClick={close(() =>
            onAsk(`That ${kindWords[job.input.kind].noun} didn't come back. Can you find out why and make it again?`),
          )}
        >
          Ask Zibbo
        </Button>
      </div>
    </div>
  );
}
