/*
 * Chooses between the sign-in invitation and the cloud overview by the account state. The overview
 * lists the synced projects at once and reads the management spaces on its own, to find the
 * signed-in one whose share links it may show. A failed read puts a retry in the place of the
 * links, and each retry runs the same effect again.
 */
import type { ReviewSpace } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useEffect, useState } from 'react';
import { useAccount } from '../../account/accountStore.ts';
import { CloudSection } from '../../sharing/links/cloudPieces.tsx';
import { ShareLinks } from '../../sharing/links/ShareLinks.tsx';
import { SyncedProjectsSection } from '../../sharing/links/SyncedProjectsSection.tsx';
import { Unread } from '../../sharing/links/Unread.tsx';
import { CloudSignIn } from './CloudSignIn.tsx';

/** What the signed-in workspace has in the cloud: synced projects, and share pages with their links. */
export function CloudPane() {
  // An account without a space still needs a defined value here, or a signed-in person would be
  // shown the sign-in pane.
  const who = useAccount(({ account }) =>
    account?.state === 'signed-in' ? (account.space?.space_id ?? 'signed-in') : undefined,
  );
  if (who === undefined) return <CloudSignIn />;
  // The key remounts the overview when the workspace changes, so the space found for the previous
  // one is not kept.
  return <CloudOverview key={who} />;
}

type Space = Pick<ReviewSpace, 'id' | 'entitlements' | 'signedIn'>;

function CloudOverview() {
  // Undefined is not read yet, 'none' is read without a signed-in space. Neither shows anything
  // about share links.
  const [space, setSpace] = useState<Space | 'none' | 'failed'>();
  const [readings, setReadings] = useState(0);
  const [isReading, setReading] = useState(true);
  useEffect(() => {
    let isShown = true;
    void desktop.review
      .managementSpaces()
      .then(
        (spaces) => spaces.find(({ signedIn }) => signedIn) ?? ('none' as const),
        () => 'failed' as const,
      )
      .then((found) => {
        if (!isShown) return;
        setSpace(found);
        setReading(false);
      });
    return () => {
      isShown = false;
    };
  }, [readings]);
  return (
    <div data-cloud-overview>
      <SyncedProjectsSection />
      {space === 'failed' && (
        <CloudSection title="Share links">
          <Unread
            sentence="Couldn't load your share links."
            isReading={isReading}
            onRetry={() => {
              setReading(true);
              // Raising the count is what reruns the effect. `space` stays 'failed' meanwhile, so
              // the message remains in place and isReading tells that a retry is running.
              setReadings(readings + 1);
            }}
          />
        </CloudSection>
      )}
      {typeof space === 'object' && space.entitlements && <ShareLinks workspaceId={space.id} />}
    </div>
  );
}
