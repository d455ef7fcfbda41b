/*
 * Draws the share button of one project with its freshness dot and its panel. A link store made
 * here feeds all three, while the open and copied states are kept in the button, because its face
 * shows what the panel reports. During an upload the face becomes a ring with a percentage, even
 * with the panel closed.
 */
import { ShareToggle } from '@vantora/kit/share/ShareToggle.tsx';
import type { ShareFace } from '@vantora/kit/share/shareFace.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Publishing } from '@vantora/studio-contracts/bridge/areas/share.ts';
import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { PublicLinkPanel } from './PublicLinkPanel.tsx';
import { createPublicLink } from './createPublicLink.ts';

/**
 * An upload goes before the copied label. With 30 of 120 sent the fraction is 0.25 and the label
 * ends in 25%; a total of 0 gives 0 instead of dividing by it.
 */
function faceOf(publishing: Publishing | null | undefined, hasLink: boolean, isCopied: boolean): ShareFace {
  const face = { name: 'Share', tone: 'plain' } as const;
  if (!publishing) return { ...face, label: isCopied ? 'Link copied' : 'Share', mark: { at: 'link' } };
  const fraction = publishing.total > 0 ? publishing.sent / publishing.total : 0;
  const label = `${hasLink ? 'Updating' : 'Publishing'} ${Math.round(fraction * 100)}%`;
  return { ...face, label, mark: { at: 'ring', fraction } };
}

/** For accounts without share pages: anyone with the link gets a copy of the project. */
export function PublicLinkButton({ project }: { project: RecentProject }) {
  const [link] = useState(() => createPublicLink(project.path));
  const { status } = useStore(link.store);
  useEffect(() => link.follow(), [link]);
  const [isOpen, setOpen] = useState(false);
  const [isCopied, setCopied] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  // The toggle and the panel both close through here, so the copied label and the last failure go
  // each time.
  const close = () => {
    setOpen(false);
    setCopied(false);
    link.clearFailure();
  };
  // Has to stay below the hooks, which must run in the same order on each render.
  if (!status) return null;
  const shared = status.link;
  return (
    <span className="no-drag relative flex">
      <ShareToggle
        ref={button}
        face={faceOf(status.publishing, Boolean(shared), isCopied)}
        open={isOpen}
        named={false}
        aria-describedby={isOpen ? 'share-receipt' : undefined}
        onClick={() => (isOpen ? close() : setOpen(true))}
      />
      {shared && !status.publishing && <FreshnessDot isStale={shared.changedFiles > 0} />}
      <PublicLinkPanel
        anchor={button}
        project={project}
        link={link}
        isOpen={isOpen}
        onClose={close}
        onCopied={setCopied}
      />
    </span>
  );
}

/**
 * Filled means the link is current, a ring that files changed since. The style asks only whether
 * the attribute is there, so `false` is turned into `undefined` to leave it off.
 */
function FreshnessDot({ isStale }: { isStale: boolean }) {
  return (
    <span
      aria-hidden
      data-stale={isStale || undefined}
      className="pointer-events-none absolute top-0.5 right-1 size-[7px] rounded-full bg-accent data-stale:bg-transparent data-stale:inset-ring-[1.5px] data-stale:inset-ring-accent"
    />
  );
}
