/*
 * Shows the panel in which a public link is created, updated, copied, opened and taken back. The
 * link store holds the status, the failure and the upload's progress; the receipt of the last
 * press is kept here and sets the title and the closing timer. `publish` asks for the sign-in,
 * clears the receipt, uploads and then copies, so a success ends with the link on the clipboard
 * and a panel that closes by itself. While an upload runs, its progress takes the place of the
 * link and the buttons.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { SharePanel, SharePicture } from '@vantora/kit/share/SharePanel.tsx';
import type { Publishing } from '@vantora/studio-contracts/bridge/areas/share.ts';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useEffect, useState, type RefObject } from 'react';
import { useStore } from 'zustand';
import { signInFor } from '../../account/signInFor.ts';
import { pictureAddress } from '../../exports/exportFiles.ts';
import { copyText } from '../../frame/copyText.ts';
import { relativeTime } from '../../frame/relativeTime.ts';
import { track } from '../../frame/reports.ts';
import { LinkField } from '../LinkField.tsx';
import { Note } from '../Note.tsx';
import type { PublicLink } from './createPublicLink.ts';

/**
 * Used for both the closing timer and the bar that shows it running down.
 */
const shownMs = 8_000;

/** How the last press ended. */
type Receipt = 'copied' | 'updated' | 'not-copied';
const titles: Record<Receipt, string> = {
  copied: 'Link copied',
  updated: 'Link updated and copied',
  'not-copied': "Couldn't copy the link",
};

interface PublicLinkPanelProps {
  anchor: RefObject<HTMLElement | null>;
  project: RecentProject;
  link: PublicLink;
  isOpen: boolean;
  onClose: () => void;
  onCopied: (isCopied: boolean) => void;
}

export function PublicLinkPanel({ anchor, isOpen, link, onClose, onCopied, project }: PublicLinkPanelProps) {
  const { failure, isChanging, status } = useStore(link.store);
  const [receipt, setReceipt] = useState<Receipt | null>(null);
  const shared = status?.link;
  // No link counts as stale too, so one button serves for creating and updating.
  const isStale = shared ? shared.changedFiles > 0 : true;
  // 'not-copied' is left out, so the panel stays open after a failed copy.
  const leaves = isOpen && (receipt === 'copied' || receipt === 'updated');

  // The cleanup drops the timer once the receipt is cleared or the panel closes, so an old timer
  // cannot close the panel over a later press. A new `onClose` function starts the wait again.
  useEffect(() => {
    if (!leaves) return undefined;
    const timer = setTimeout(onClose, shownMs);
    return () => clearTimeout(timer);
  }, [leaves, onClose]);

  async function copy(kind: 'copied' | 'updated') {
    // Taken from the store, because after a first upload the `shared` of this render still stands
    // for no link.
    const url = link.store.getState().status?.link?.url;
    const isCopied = url ? await copyText(url) : false;
    setReceipt(isCopied ? kind : 'not-copied');
    onCopied(isCopied);
    if (isCopied) track('share_link_copied:copy');
    return isCopied;
  }

  /** What the last press did is no longer told, nor does the panel close over the next one. */
  function forgetReceipt() {
    setReceipt(null);
    // The button outside keeps its own copied label, which has to go together with the receipt.
    onCopied(false);
  }

  async function publish() {
    // Without a sign-in the press ends here, and the earlier receipt stays as it was.
    if (!(await signInFor('share your film'))) return;
    forgetReceipt();
    // `shared` belongs to the render in which the button was pressed, so it tells whether there
    // was a link before this upload.
    const kind = shared ? 'updated' : 'copied';
    if (await link.publish()) await copy(kind);
  }

  function unshare() {
    // Clearing the receipt first also stops the closing timer, so the panel stays while the link
    // is taken back.
    forgetReceipt();
    return link.unshare();
  }

  // A running upload goes before the receipt, and the receipt before the project's name.
  const title = status?.publishing
    ? shared
      ? 'Updating your link'
      : 'Publishing'
    : receipt
      ? titles[receipt]
      : `Share “${project.name}”`;
  return (
    <SharePanel
      open={isOpen}
      onOpenChange={(open, { event }) => {
        // A press on the toggle is left to its own click handler. Closing here as well would let
        // that click find the panel closed and open it again.
        const isOwnButton = event.target instanceof Node && anchor.current?.contains(event.target);
        if (open || isOwnButton) return;
        setReceipt(null);
        onClose();
      }}
      anchor={anchor}
      finalFocus={anchor}
      picture={<SharePicture src={pictureAddress(project, 224)} />}
      title={title}
      detail={shared ? `Shared ${relativeTime(shared.sharedAt)}` : 'Not shared yet'}
    >
      <div id="share-receipt" aria-live="polite" className="grid gap-3 pb-1">
        {failure && <Note tone="failed">{failure}</Note>}
        {status?.publishing ? (
          <UploadProgress {...status.publishing} />
        ) : (
          <>
            {shared && <PublicLinkRow url={shared.url} leads={!isStale} onCopy={() => copy('copied')} />}
            {!shared && <AnyoneNote />}
            {shared && (
              <p className="text-ink-2">
                {receipt === 'updated'
                  ? 'Same link. Everyone who has it now sees this version.'
                  : isStale
                    ? `The project changed since you shared it ${relativeTime(shared.sharedAt)}.`
                    : `No changes since you shared ${relativeTime(shared.sharedAt)}.`}{' '}
                Anyone with the link can open it.
              </p>
            )}
            {isStale && (
              <Button kind="go" size="home" data-share-first disabled={isChanging} onClick={() => void publish()}>
                {failure ? 'Try again' : shared ? 'Update link' : 'Create link'}
              </Button>
            )}
            {shared && <LinkActions url={shared.url} onUnshare={unshare} />}
          </>
        )}
      </div>
      {leaves && <TimerBar />}
    </SharePanel>
  );
}

function UploadProgress({ sent, total }: Publishing) {
  // Until there is a total, the words speak of preparing and the bar stands at 0, which also
  // avoids a division by zero.
  const words = total > 0 ? `Uploading ${fileSize(sent)} of ${fileSize(total)}` : 'Preparing files';
  return (
    <>
      <p className="figures">{words}</p>
      <ProgressBar label={words} fraction={total > 0 ? sent / total : 0} />
      <p className="text-ink-2">You can keep working. The link is copied when it's ready.</p>
    </>
  );
}

function AnyoneNote() {
  return (
    <p className="flex gap-2.5">
      <Icon name="globe" className="mt-0.5 flex-none text-ink-2" />
      <span>
        <b className="block font-strong">Anyone with the link can open it</b>
        <span className="text-ink-2">They get their own copy in Vantora Studio. Nothing they do changes yours.</span>
      </span>
    </p>
  );
}

function PublicLinkRow({ leads, onCopy, url }: { url: string; leads: boolean; onCopy: () => Promise<boolean> }) {
  const [isCopied, setCopied] = useState(false);
  async function copy() {
    // A failed copy leaves the field unmarked; the panel's title tells of it.
    if (!(await onCopy())) return;
    setCopied(true);
    // The mark in the field goes after a second and a half, while the panel's receipt stays
    // longer.
    setTimeout(() => setCopied(false), 1_500);
  }
  return <LinkField url={url} leads={leads} isCopied={isCopied} onCopy={copy} />;
}

function LinkActions({ onUnshare, url }: { url: string; onUnshare: () => Promise<boolean> }) {
  const [isStopping, setStopping] = useState(false);
  return (
    <span className="-mx-2 flex">
      <Button icon={<Icon name="externalLink" size={15} />} onClick={() => window.open(url, '_blank', 'noreferrer')}>
        Open page
      </Button>
      <Button
        className="ml-auto text-ink-2"
        disabled={isStopping}
        onClick={() => {
          setStopping(true);
          // `finally` frees the button after a failure as well, so that stopping can be tried
          // again.
          void onUnshare().finally(() => setStopping(false));
        }}
      >
        {isStopping ? 'Stopping…' : 'Stop sharing'}
      </Button>
    </span>
  );
}

const TimerBar = () => (
  <span aria-hidden className="absolute inset-x-3.5 bottom-1 h-0.5 overflow-hidden rounded-full">
    <span
      ref={(bar) => {
        // React passes null when the bar is removed, hence the `?.`. 'forwards' holds the bar at
        // zero width after its run instead of letting it jump back to full.
        bar?.animate([{ transform: 'scaleX(1)' }, { transform: 'scaleX(0)' }], { duration: shownMs, fill: 'forwards' });
      }}
      className="block h-full origin-left bg-line-strong"
    />
  </span>
);
