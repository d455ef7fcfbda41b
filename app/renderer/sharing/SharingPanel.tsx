/*
 * Draws the share panel: picture, title, a line of detail, a menu of further actions, and a body
 * that fits how far sharing has come. The share store and the updater decide between the first
 * share, the shared page and the screen for an unknown status. Menu actions that need an answer
 * put a question above the body, and that question is tied to the review project it was asked
 * about.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { SharePanel, SharePicture } from '@vantora/kit/share/SharePanel.tsx';
import { useEffect, useState, type RefObject } from 'react';
import { readWorkspaces, useWorkspaces } from '../account/workspaces.ts';
import { pictureAddress } from '../exports/exportFiles.ts';
import { readFinished } from '../exports/projectExports.ts';
import { navigateTo } from '../frame/navigation/navigateTo.ts';
import { relativeTime } from '../frame/relativeTime.ts';
import { FirstShare } from './first/FirstShare.tsx';
import { isFirstShare } from './first/isFirstShare.ts';
import { MoveLink } from './MoveLink.tsx';
import { NotShared } from './NotShared.tsx';
import { RemoveLink, TurnOffLink } from './RemoveLink.tsx';
import { SharedPage } from './page/SharedPage.tsx';
import { removeLink } from './shareOperations.ts';
import { useShare, useSharing, useUpdater } from './SharingContext.ts';

/**
 * Turning off and moving always ask inside the panel. Removing does so unless
 * desktop.review.asksBeforeRemoving is set; then removeLink is called directly and no question is
 * put here.
 */
type Question = 'remove' | 'off' | 'move';

/** Everything about sharing one project: who sees it, and the next step to it. */
export function SharingPanel({ anchor, isOpen }: { anchor: RefObject<HTMLElement | null>; isOpen: boolean }) {
  const { close, project, share } = useSharing();
  const status = useShare((state) => state.status);
  const detail = useDetail();
  /** Of the review project that it was asked for. */
  const [question, setQuestion] = useState<{ about: Question; of: string } | null>(null);
  useEffect(() => {
    // Reads the finished exports again on each opening, and when the project path changes while
    // the panel is open.
    if (isOpen) void readFinished(project.path);
  }, [isOpen, project.path]);

  // A question shows just while its project id equals that of the current status, so it disappears
  // by itself when the status becomes null or tells of another review project.
  return (
    <SharePanel
      open={isOpen}
      onOpenChange={(open, { event }) => {
        // The button that it belongs to closes it by itself.
        const isOwnButton = event.target instanceof Node && anchor.current?.contains(event.target);
        // Without the exception for its own button, a press there would close the panel here, and
        // the button's click would then find it closed and open it again.
        if (!open && !isOwnButton) close();
      }}
      anchor={anchor}
      initialFocus={() => document.querySelector<HTMLElement>('[data-share-first]') ?? true}
      finalFocus={anchor}
      picture={<SharePicture src={status?.version?.thumbnail?.url ?? pictureAddress(project, 224)} />}
      title={project.name ? `Share “${project.name}”` : 'Share this video'}
      detail={detail}
      tools={
        status && (
          <PanelMenu
            hasLink={Boolean(status.url)}
            onAsk={(about) =>
              about === 'remove' && desktop.review.asksBeforeRemoving
                ? void removeLink(share, status.projectId)
                : setQuestion({ about, of: status.projectId })
            }
          />
        )
      }
    >
      <div className="-mx-3.5 max-h-[calc(var(--available-height)-76px)] overflow-y-auto px-3.5">
        {status && question?.of === status.projectId && question.about === 'remove' && (
          <RemoveLink reviewProject={question.of} onClose={() => setQuestion(null)} />
        )}
        {status && question?.of === status.projectId && question.about === 'off' && (
          <TurnOffLink onClose={() => setQuestion(null)} />
        )}
        {status && question?.of === status.projectId && question.about === 'move' && (
          <MoveLink status={status} onClose={() => setQuestion(null)} />
        )}
        <PanelBody />
      </div>
    </SharePanel>
  );
}

/**
 * Chooses the body in order: a status past its first share gets the shared page, a known
 * destination or a first share gets FirstShare, and with neither there is NotShared.
 */
function PanelBody() {
  const status = useShare((state) => state.status);
  const destination = useShare((state) => state.destination);
  const isFirst = isFirstShare(status, useUpdater());
  // The key drops the page's local state when the status moves to another review project.
  if (status && !isFirst) return <SharedPage key={status.projectId} status={status} />;
  return destination || isFirst ? <FirstShare /> : <NotShared />;
}

/**
 * Works out the line under the title, trying the first share before anything else. A first share
 * with a running step or an exporting version reads as getting online, otherwise as not shared
 * yet.
 */
function useDetail(): string {
  const status = useShare((state) => state.status);
  const destination = useShare((state) => state.destination);
  const updater = useUpdater();
  if (isFirstShare(status, updater))
    return updater.step || status?.version?.exporting ? 'Getting it online' : 'Not shared yet';
  // Without a destination nothing is known yet, so the line stays empty and claims nothing.
  if (!status) return destination ? 'Not shared yet' : '';
  // A finished version comes before the link: its export time shows even when the link is turned
  // off and url is empty.
  const last = status.version?.last;
  if (last) return `On your review page · ${relativeTime(last.exportedAt)}`;
  return status.url ? 'Shared' : 'Not shared yet';
}

/**
 * Moving and turning off need a link, while removing is offered whenever a status exists, so a
 * page whose link is off can still be removed.
 */
function PanelMenu({ hasLink, onAsk }: { hasLink: boolean; onAsk: (about: Question) => void }) {
  // With a single workspace there is nowhere to move to. MoveLink filters further, so it may offer
  // fewer targets than this count suggests.
  const hasOthers = useWorkspaces(({ spaces }) => spaces.length > 1);
  // The void matters: an effect may return nothing but a cleanup function, and this call's result
  // is not one.
  useEffect(() => void readWorkspaces(), []);
  return (
    <DropdownMenu
      align="end"
      aria-label="More sharing options"
      trigger={
        <IconButton label="More sharing options" hint={false} size="tool">
          <Icon name="more" />
        </IconButton>
      }
    >
      <MenuItem
        icon={<Icon name="list" size={15} />}
        onClick={() => void navigateTo({ kind: 'settings', section: 'cloud' })}
      >
        Manage share links…
      </MenuItem>
      {hasLink && hasOthers && (
        <MenuItem icon={<Icon name="building" size={15} />} onClick={() => onAsk('move')}>
          Move to another workspace…
        </MenuItem>
      )}
      <MenuSeparator />
      {hasLink && (
        <MenuItem icon={<Icon name="unlink" size={15} />} onClick={() => onAsk('off')}>
          Turn off link…
        </MenuItem>
      )}
      <MenuItem icon={<Icon name="trash" size={15} />} tone="danger" onClick={() => onAsk('remove')}>
        Remove share link…
      </MenuItem>
    </DropdownMenu>
  );
}
