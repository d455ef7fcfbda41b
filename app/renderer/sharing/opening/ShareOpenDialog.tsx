/*
 * Shows one shared project on its way into the app, from looking it up to choosing, fetching or
 * failing. The opening lives in the openingStore; contentOf turns its stage into a title, a body
 * and buttons, and a button calls the store with the id of the opening. The dialog keeps no state
 * of its own and follows what the store says next. Ways draws the choice between working on the
 * project and copying it, WayOut the buttons after a failure.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import type { ShareOpening, WorkCard } from '@vantora/studio-contracts/bridge/areas/shareOpen.ts';
import type { ReactNode } from 'react';
import { systemWords } from '../../frame/platform.ts';
import { canUpdate } from '../../updates/updateStore.ts';
import {
  copyIt,
  dismissOpening,
  retryOpening,
  signInForOpening,
  updateForOpening,
  useOpening,
  workOnIt,
} from './openingStore.ts';

/**
 * The member of the union with that `at`, so a component gets the fields of its stage without
 * checking for them.
 */
type Opening<At> = Extract<ShareOpening, { at: At }>;

/**
 * “Editor” gives “Editor’s” and “Editors” gives “Editors’”; null or blanks give “the owner’s”, in
 * lower case to fit inside a sentence.
 */
const possessive = (owner: string | null) => {
  const name = owner?.trim();
  return name ? `${name}${/s$/i.test(name) ? '’' : '’s'}` : 'the owner’s';
};
const atStart = (words: string) => words.charAt(0).toUpperCase() + words.slice(1);

/** A film that somebody handed over: to work on with them, or to copy. */
export function ShareOpenDialog() {
  const { isAside, opening } = useOpening();
  if (!opening) return null;
  const { actions, body, description, title } = contentOf(opening);
  // The key holds the stage as well as the id, so each stage mounts a fresh dialog. While the
  // opening is aside the dialog is closed but the opening is kept: a close reported then must not
  // dismiss it.
  return (
    <Dialog
      key={`${opening.id} ${opening.at}`}
      open={!isAside}
      onOpenChange={(isOpen) => isOpen || isAside || dismissOpening(opening.id)}
      title={title}
      description={description}
      className="w-[480px]"
      actions={actions}
    >
      {body}
    </Dialog>
  );
}

interface Content {
  title: string;
  description?: ReactNode;
  body?: ReactNode;
  actions: ReactNode;
}

function contentOf(opening: ShareOpening): Content {
  // The words differ by stage, the act does not: Cancel, Not now, Stop and Close dismiss the
  // opening alike.
  const leave = (words: string) => (
    <Button size="home" onClick={() => dismissOpening(opening.id)}>
      {words}
    </Button>
  );
  switch (opening.at) {
    case 'loading':
      return {
        title: 'Opening a shared project',
        body: (
          <p role="status" className="mt-3 flex items-center gap-2 text-read text-ink-2">
            <Spinner /> Looking at what was shared
          </p>
        ),
        actions: leave('Cancel'),
      };
    case 'choose': {
      // Empty parts drop out with their separator: owner “Editor”, an empty space and label “v3”
      // give “From Editor · opened from v3”.
      const { owner, space, title, versionLabel } = opening;
      return {
        title: `Open “${title}”`,
        description: [owner?.trim() && `From ${owner.trim()}`, space, `opened from ${versionLabel}`]
          .filter(Boolean)
          .join(' · '),
        body: <Ways opening={opening} />,
        actions: leave('Not now'),
      };
    }
    // No fraction is shown at this stage, so the bar is a pulsing third and tells no value.
    case 'linking': {
      const whose = possessive(opening.owner);
      return {
        title: `Opening ${whose} project`,
        description: `Getting ${whose} latest sync of “${opening.title}”. It opens here when it’s in, and joins Home even if you close this.`,
        body: (
          <span
            role="progressbar"
            aria-label="Getting the project"
            className="mt-4 block h-[3px] overflow-hidden rounded-[2px] bg-line-strong"
          >
            <span className="block h-full w-1/3 animate-pulse bg-running motion-reduce:animate-none" />
          </span>
        ),
        actions: leave('Close'),
      };
    }
    case 'copying':
      return {
        title: `Copying “${opening.title}”`,
        description: `Downloading ${opening.label}’s files…`,
        body: <ProgressBar label="Copy progress" fraction={opening.fraction} className="mt-4" />,
        actions: leave('Stop'),
      };
    case 'failed':
      return { title: 'Couldn’t open the project', description: opening.sentence, actions: <WayOut {...opening} /> };
  }
}

/**
 * An offer adds one button beside the one that leaves. “update” needs canUpdate() too; where that
 * says no, only “Not now” is left.
 */
function WayOut({ id, offers }: Opening<'failed'>) {
  return (
    <>
      <Button size="home" onClick={() => dismissOpening(id)}>
        {offers === 'none' ? 'Close' : 'Not now'}
      </Button>
      {offers === 'try_again' && (
        <Button size="home" kind="solid" onClick={() => retryOpening(id)}>
          Try again
        </Button>
      )}
      {offers === 'update' && canUpdate() && (
        <Button size="home" kind="solid" onClick={() => void updateForOpening(id)}>
          Update
        </Button>
      )}
      {offers === 'sign_in' && (
        <Button size="home" kind="go" onClick={() => void signInForOpening(id)}>
          Sign in
        </Button>
      )}
    </>
  );
}

/**
 * `work` and `copy` each bring their own card, and with neither the text sends the person to the
 * owner. Opened from “v5” with a copy labelled “v4”, the copy card says that it is of v4; with
 * equal labels it leaves that out.
 */
function Ways({ opening: { copy, id, owner, versionLabel, work } }: { opening: Opening<'choose'> }) {
  const whose = possessive(owner);
  return (
    <div className="-mx-2.5 mt-3.5 grid gap-0.5">
      {work && (
        <Way
          kind="work"
          title={work.at === 'linked' ? 'Open your linked project' : `Work on ${whose} project`}
          onPick={() => workOnIt(id)}
        >
          {workWords(work, owner?.trim() || 'the owner', whose, versionLabel)}
        </Way>
      )}
      {copy && (
        <Way kind="copy" title="Make your own copy" onPick={() => copyIt(id, copy.versionId)}>
          {copy.label === versionLabel ? '' : `Of ${copy.label}, the latest with its files. `}
          Nothing you do changes {owner?.trim() ? `${whose} project` : 'the original'}.
        </Way>
      )}
      {!work && !copy && (
        <p className="px-2.5 text-read text-ink-2">
          None of its versions has the project’s files yet. Ask {owner?.trim() || 'its owner'} to sync it.
        </p>
      )}
    </div>
  );
}

function workWords(work: WorkCard, owner: string, whose: string, versionLabel: string): string {
  // A linked project is on this computer already, so its words tell of unsent changes and not of
  // where the work starts.
  if (work.at === 'linked') {
    const unsent = work.unsent ? ' It has changes that you haven’t sent.' : '';
    return `You're already working on ${whose} project on this ${systemWords.computer}.${unsent}`;
  }
  // The full stop belongs to this piece: opened from “v3” the text ends “latest sync, which is
  // newer than v3.”, otherwise “latest sync.”
  const newer = work.newer ? `, which is newer than ${versionLabel}.` : '.';
  return `Your edits sync back to ${owner}. You start from ${whose} latest sync${newer}`;
}

interface WayProps {
  kind: 'work' | 'copy';
  title: string;
  onPick: () => void;
  children: ReactNode;
}

function Way({ children, kind, onPick, title }: WayProps) {
  return (
    <button
      type="button"
      data-share-open-card={kind}
      onClick={onPick}
      className="flex items-center gap-3 rounded-control px-2.5 py-2 text-left text-read transition-colors hover:bg-hover active:bg-press"
    >
      <span className="min-w-0 flex-1">
        <b className="block font-strong">{atStart(title)}</b>
        <span className="text-ink-2">{children}</span>
      </span>
      <Icon name="chevronRight" size={15} className="flex-none text-ink-3" />
    </button>
  );
}
