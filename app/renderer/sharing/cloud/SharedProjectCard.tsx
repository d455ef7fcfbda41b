/*
 * Shows one project of somebody else with the single action open to the person: open the folder
 * here, download it, view its share page, or nothing when the link is off. Opening goes through
 * the cloud store, which allows one at a time for all cards, while a failure is kept by the card
 * it concerns.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { SharedCard } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useState } from 'react';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { systemWords } from '../../frame/platform.ts';
import { CloudCard } from './CloudCard.tsx';
import { openShared, useCloud } from './cloudStore.ts';

/**
 * The link is checked first, because with it off neither downloading nor viewing is offered,
 * whatever the role. A missing owner name becomes 'its owner'.
 */
function sharedHint({ canOpenInStudio, linkOn, ownerName, role }: SharedCard): string {
  const owner = ownerName ?? 'its owner';
  if (!linkOn) return 'Its link is off. Ask its owner to share it again.';
  if (canOpenInStudio) return `Download it to this ${systemWords.computer}. Your edits sync back to ${owner}.`;
  return role === 'editor'
    ? "Opens its share page. None of its versions has the project's files yet, so it can't open in Studio."
    : `Opens its share page. Ask ${owner} for the Editor role to edit it in Studio.`;
}

/** A project of somebody else. */
export function SharedProjectCard({ card, layout }: { card: SharedCard; layout: 'grid' | 'list' }) {
  const { canOpenInStudio, linkOn, ownerName, posterUrl, projectId, projectPath, title } = card;
  // One value for all cards: while project A opens, A's button is busy and those of the others are
  // disabled.
  const opening = useCloud((cloud) => cloud.opening);
  // Each attempt answers null or a sentence, so a later success clears the earlier failure.
  const [failure, setFailure] = useState<string | null>(null);
  const isOpening = opening === projectId;
  const verb = canOpenInStudio ? 'Download' : 'View';
  return (
    <CloudCard
      title={title}
      picture={posterUrl}
      layout={layout}
      note={ownerName && `From ${ownerName}`}
      actions={
        projectPath ? (
          <Button size="tool" kind="line" onClick={() => void navigateTo({ kind: 'project', path: projectPath })}>
            Open
          </Button>
        ) : linkOn ? (
          <Button
            size="tool"
            kind="line"
            data-shared-opening={isOpening || undefined}
            busy={isOpening}
            disabled={opening !== null && !isOpening}
            icon={<Icon name={canOpenInStudio ? 'download' : 'globe'} size={13} />}
            aria-label={`${verb} ${title}`}
            title={isOpening ? `Opening ${title}` : sharedHint(card)}
            onClick={() => void openShared(card).then(setFailure)}
          >
            {verb}
          </Button>
        ) : (
          <span data-shared-link-off title={sharedHint(card)} className="text-ink-3">
            Link is off
          </span>
        )
      }
    >
      {failure && (
        <p role="alert" className="mx-0.5 mt-1 text-failed">
          {failure}
        </p>
      )}
    </CloudCard>
  );
}
