/*
 * Draws the share pages of one workspace as a list in which a link can be copied, a page opened or
 * removed. The shared state sits in the store of one list from createLinkList; the section and its
 * rows subscribe to it, and a click goes back as a call on `links`. The effect that calls follow
 * starts the first reading and aborts it at unmount. While the store holds a project to confirm,
 * its row gives way to a question, and the failure shows there instead of at the top.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { LinkState, ManagedProject } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { relativeTime } from '../../frame/relativeTime.ts';
import { accessTitles } from '../accessWords.ts';
import { Note } from '../Note.tsx';
import { CloudSection, ProjectThumb } from './cloudPieces.tsx';
import { createLinkList, type Links } from './createLinkList.ts';

/**
 * Rows shown before the person asks for the whole list: with 7 items 6 show and the button reads
 * “Show all 7”; with 6 there is no button.
 */
const few = 6;

/**
 * The switch has no default, so under strict type checks a state added to LinkState needs its own
 * words here before this compiles.
 */
function subtitle({ created_at }: ManagedProject, link: LinkState | undefined): string {
  const shared = `Shared ${relativeTime(Date.parse(created_at))}`;
  switch (link?.state) {
    // Its state is not read yet, or reading it failed; the row then says only when it was shared.
    case undefined:
      return shared;
    case 'on':
      return `${accessTitles()[link.access]} · ${shared}`;
    case 'off':
      return `${shared} · nobody can open it; comments kept`;
    case 'taken-down':
      return `${shared} · taken down for a policy violation`;
    case 'paused':
      return `${shared} · paused while Vantora looks into a report`;
  }
}

/** The share pages of a workspace: who can open each, and the way to take one away. */
export function ShareLinks({ workspaceId }: { workspaceId: string }) {
  const [links] = useState(() => createLinkList(workspaceId));
  useEffect(() => links.follow(), [links]);
  const { confirm, failure, isBusy, items, next } = useStore(links.store);
  const [isWhole, setWhole] = useState(false);
  // Nothing shows before the first answer. A failed first reading gets through, as the note and
  // Retry need it.
  if (!items && !failure) return null;
  const shown = isWhole ? items : items?.slice(0, few);
  const hasMore = !isWhole && (items?.length ?? 0) > few;
  return (
    <CloudSection title="Share links" count={items && `${items.length}${next ? '+' : ''}`}>
      {failure && !confirm && (
        <div className="mb-2">
          <Note tone="failed">{failure}</Note>
        </div>
      )}
      {!items && (
        <Button kind="line" disabled={isBusy} onClick={() => void links.load()}>
          Retry
        </Button>
      )}
      {items?.length === 0 && <p className="text-read text-ink-2">Films that you share show here with their links.</p>}
      <ul>
        {shown?.map((item) =>
          item.project_id === confirm?.project_id ? (
            <RemoveQuestion key={item.project_id} item={item} links={links} />
          ) : (
            <LinkItem key={item.project_id} item={item} links={links} />
          ),
        )}
      </ul>
      {hasMore && (
        <Button className="-ml-3 text-ink-2" onClick={() => setWhole(true)}>
          Show all {items!.length}
        </Button>
      )}
      {isWhole && next && (
        <Button className="-ml-3 text-ink-2" busy={isBusy} onClick={() => void links.load(next)}>
          Show more
        </Button>
      )}
    </CloudSection>
  );
}

function LinkItem({ item, links }: { item: ManagedProject; links: Links }) {
  const { isBusy, local, states } = useStore(links.store);
  // Takes what copy resolves to, so a later copy that fails turns the label back to “Copy link”.
  const [isCopied, setCopied] = useState(false);
  const { poster_url: poster, project_id: id } = item;
  const title = item.title || 'Untitled';
  const link = states[id];
  // Undefined when no folder on this computer is known for the project. There is no copy button
  // then, as links.copy asks for the address by folder.
  const folder = local[id];
  return (
    <li className="group flex min-h-[52px] items-center gap-3">
      <ProjectThumb src={poster} path={folder} title={title} className="w-14 rounded-clip" />
      <span className="min-w-0 flex-1">
        <b className="block truncate font-strong">{title}</b>
        <span className="block truncate text-tool text-ink-3">{subtitle(item, link)}</span>
      </span>
      {folder && link?.state === 'on' && (
        <Button kind="line" onClick={() => void links.copy(folder).then(setCopied)}>
          {isCopied ? 'Copied' : 'Copy link'}
        </Button>
      )}
      <DropdownMenu
        align="end"
        aria-label={`More about ${title}`}
        trigger={
          <IconButton label={`More about ${title}`} hint={false}>
            <Icon name="more" />
          </IconButton>
        }
      >
        <MenuItem icon={<Icon name="externalLink" size={15} />} onClick={() => void links.open(id)}>
          Open review page
        </MenuItem>
        <MenuItem
          icon={<Icon name="trash" size={15} />}
          tone="danger"
          disabled={isBusy}
          onClick={() => links.ask(item)}
        >
          Remove…
        </MenuItem>
      </DropdownMenu>
    </li>
  );
}

function RemoveQuestion({ item, links }: { item: ManagedProject; links: Links }) {
  // Both buttons are off while the removal runs, so it can't be sent twice or cancelled halfway.
  // When it succeeds the store clears `confirm` and drops the item, which takes this question
  // away.
  const { failure, isBusy } = useStore(links.store);
  return (
    <li className="my-1 grid gap-2 rounded-control bg-sunk p-3 text-read">
      <p>Remove “{item.title || 'Untitled'}”? Its link stops working and its comments go.</p>
      {failure && (
        <p role="alert" className="text-failed">
          {failure}
        </p>
      )}
      <span className="flex gap-2">
        <Button kind="line" autoFocus disabled={isBusy} onClick={links.keep}>
          Cancel
        </Button>
        <Button kind="danger" disabled={isBusy} onClick={() => void links.remove(item)}>
          Remove
        </Button>
      </span>
    </li>
  );
}
