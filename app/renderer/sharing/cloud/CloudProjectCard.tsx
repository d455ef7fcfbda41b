/*
 * Shows one cloud project with its download, copy and open actions. The card keeps little state
 * itself: downloads and copies live in the cloud store under a key of workspace and composition,
 * so they outlast the card when a search or another place removes it. Pressing a button calls the
 * store, whose changes come back as progress, a failure or a path to open. A download and a copy
 * of the same project may run side by side, so their wording tells them apart whenever both have
 * something to say.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import type { CloudProject } from '@vantora/studio-contracts/sync/cloudProjects.ts';
import type { TransferProgress } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { useState } from 'react';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { systemWords } from '../../frame/platform.ts';
import { relativeTime } from '../../frame/relativeTime.ts';
import { useMe, versionLine } from '../../sync/versionSender.ts';
import { CloudCard } from './CloudCard.tsx';
import { cloudKey, copyFromCloud, getFromCloud, useCloud } from './cloudStore.ts';

interface CloudProjectCardProps {
  workspaceId: string;
  project: CloudProject;
  layout: 'grid' | 'list';
}

/**
 * Not awaited: the press is done once navigation has begun.
 */
const open = (path: string) => void navigateTo({ kind: 'project', path });

export function CloudProjectCard({ layout, project, workspaceId }: CloudProjectCardProps) {
  const { compositionId, latest, previewUrl, projectPath } = project;
  const title = project.title || 'Untitled';
  // The same key under which the store files progress and results; a different one would leave the
  // card without news.
  const key = cloudKey(workspaceId, compositionId);
  const getting = useCloud(({ gets }) => gets[key]);
  const copying = useCloud(({ copies }) => copies[key]);
  const [isCopied, setCopied] = useState(false);
  const me = useMe();
  // A finished download has its path in the store before the list is read again. Once a new list
  // arrives, the store drops its 'got' entries and the path from the list takes over.
  const path = getting?.at === 'got' ? getting.projectPath : projectPath;

  async function download() {
    // Undefined when the download failed, was already running or the account changed meanwhile.
    // Then nothing opens, and a failure shows on the card through the store.
    const here = await getFromCloud(workspaceId, compositionId);
    if (here) open(here);
  }
  async function copy(name: string) {
    // Closes the dialog before the transfer begins, as progress and failure show on the card.
    // After a failure the store still holds the name, so reopening the dialog offers it again.
    setCopied(false);
    const made = await copyFromCloud(workspaceId, compositionId, name);
    if (!made) return;
    const words = `“${name}” is on this ${systemWords.computer}. It doesn't sync.`;
    // The store forgets a copy that succeeded, so this notice is what offers the way to it.
    noticeChannel('sync').showNotice(words, 'info', { label: 'Open', run: () => open(made) });
  }

  const isGetting = getting?.at === 'getting';
  const again = getting?.at === 'failed';
  // The first word is on the button, the second goes before the title for screen readers. After a
  // failed download with a copy also running or failed, the button says 'Retry download', since a
  // bare 'Try again' could mean either one.
  const [press, named] = !again
    ? ['Download', 'Download']
    : copying
      ? ['Retry download', 'Retry download of']
      : ['Try again', 'Try again to download'];
  return (
    <CloudCard
      title={title}
      picture={previewUrl}
      layout={layout}
      note={latest && relativeTime(latest.createdAt)}
      actions={
        <>
          {path ? (
            <Button size="tool" kind="line" autoFocus={getting?.at === 'got'} onClick={() => open(path)}>
              Open
            </Button>
          ) : (
            !isGetting && (
              <Button
                size="tool"
                kind="line"
                icon={<Icon name="download" size={13} />}
                title={`Download to this ${systemWords.computer}`}
                aria-label={`${named} ${title}`}
                onClick={() => void download()}
              >
                {press}
              </Button>
            )
          )}
          <IconButton
            label={`Make a copy of ${title}`}
            size="tool"
            busy={copying?.at === 'copying'}
            onClick={() => setCopied(true)}
          >
            <Icon name="copy" size={14} />
          </IconButton>
        </>
      }
    >
      {isGetting && <Progress kind="get" progress={getting.progress} isOneOfTwo={copying !== undefined} />}
      {copying?.at === 'copying' && <Progress kind="duplicate" progress={copying.progress} isOneOfTwo />}
      {getting?.at === 'failed' && (
        <Failure of="get" words={copying ? `Download: ${getting.message}` : getting.message} />
      )}
      {copying?.at === 'failed' && (
        <Failure of="duplicate" words={getting ? `Copy: ${copying.message}` : copying.message} />
      )}
      {isCopied && (
        <CopyDialog
          title={title}
          name={copying?.at === 'failed' ? copying.name : `${title} copy`}
          version={latest && versionLine({ id: '', ...latest, createdAt: String(new Date(latest.createdAt)) }, me)}
          onClose={() => setCopied(false)}
          onCopy={(name) => void copy(name)}
        />
      )}
    </CloudCard>
  );
}

interface ProgressProps {
  kind: 'get' | 'duplicate';
  progress: TransferProgress | null;
  /**
   * Puts 'Downloading' before the sizes of a download, so that they are not taken for those of the
   * copy.
   */
  isOneOfTwo: boolean;
}

function Progress({ isOneOfTwo, kind, progress }: ProgressProps) {
  // No progress yet, or a total of 0, gives 0 instead of a division by zero. 30 of 120 bytes gives
  // 0.25.
  const share = progress?.bytesTotal ? progress.bytesDone / progress.bytesTotal : 0;
  const phrase = progress && `${fileSize(progress.bytesDone)} of ${fileSize(progress.bytesTotal)}`;
  const words =
    kind === 'duplicate'
      ? phrase
        ? `Copying ${phrase}`
        : 'Starting the copy'
      : phrase
        ? `${isOneOfTwo ? 'Downloading ' : ''}${phrase}`
        : 'Starting the download';
  return (
    <div role="status" data-cloud-progress={kind} className="figures mx-0.5 mt-1 grid gap-1 text-micro text-ink-3">
      {words}
      <ProgressBar label={words} fraction={share} />
    </div>
  );
}

const Failure = ({ of, words }: { of: 'get' | 'duplicate'; words: string }) => (
  <p role="alert" data-cloud-failed={of} className="mx-0.5 mt-1 flex gap-1.5 text-failed">
    <Icon name="warn" size={14} className="mt-px flex-none" /> {words}
  </p>
);

interface CopyDialogProps {
  title: string;
  name: string;
  version: string | undefined;
  onClose: () => void;
  onCopy: (name: string) => void;
}

function CopyDialog({ name: suggested, onClose, onCopy, title, version }: CopyDialogProps) {
  // The suggestion is read only when the dialog mounts. The card mounts it anew at each opening,
  // so a later suggestion is picked up then and never overwrites what is being typed.
  const [name, setName] = useState(suggested);
  // Enter in the field submits the form without the button, so the check for a blank name is
  // needed here besides the button's disabled state. '  Intro ' is copied as 'Intro'.
  const copy = () => name.trim() && onCopy(name.trim());
  return (
    <Dialog
      open
      onOpenChange={(isOpen) => isOpen || onClose()}
      title={`Make a copy of “${title}”`}
      description={`The copy is a project of its own on this ${systemWords.computer}. It doesn't sync.`}
      actions={
        <>
          <Button size="home" onClick={onClose}>
            Cancel
          </Button>
          <Button size="home" kind="go" disabled={!name.trim()} onClick={copy}>
            Make a copy
          </Button>
        </>
      }
    >
      <form
        className="mt-4 grid gap-4"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault();
          copy();
        }}
      >
        <Field label="Name" size="home" value={name} onChange={({ target }) => setName(target.value)} />
        {version && (
          <div className="text-tool">
            <h3 className="mb-1 text-ink-2">Copies the latest version</h3>
            <p data-cloud-duplicate-version className="rounded-control px-3 py-2 inset-ring inset-ring-line-strong">
              {version}
            </p>
          </div>
        )}
      </form>
    </Dialog>
  );
}
