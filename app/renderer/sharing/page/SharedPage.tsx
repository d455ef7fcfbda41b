/*
 * Puts the share panel together for a project that has a page. The version mode, the sync view and
 * whether somebody is being invited decide which part gets the leading button. The people list
 * reports its grants and its inviting state up to here, where the access sentence and the files
 * line use them. After a takedown the link row for turning on, the access menus and the people
 * list are left out.
 */
import type { ReviewGrant, ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useState } from 'react';
import { generalAccessText } from '../accessWords.ts';
import { Note } from '../Note.tsx';
import { useShare, useSharing, useUpdater } from '../SharingContext.ts';
import { SyncLine } from '../SyncLine.tsx';
import { People } from '../people/People.tsx';
import { FromOthers } from './FromOthers.tsx';
import { GeneralAccess } from './GeneralAccess.tsx';
import { LinkIsOff, LinkRow } from './LinkRow.tsx';
import { OlderLink } from './OlderLink.tsx';
import { PageNotices } from './PageNotices.tsx';
import { PageVersion } from './PageVersion.tsx';
import { FilesLine } from './FilesLine.tsx';
import { ViewerRow } from './ViewerRow.tsx';
import { versionMode } from './versionMode.ts';

/** A project with a share page: the link, who may open it, and what is on it. One button leads, in green. */
export function SharedPage({ status }: { status: ReviewStatus }) {
  const { sync } = useSharing();
  const updater = useUpdater();
  const failure = useShare((state) => state.failure);
  // Null means that the list has not been reported yet, which the access sentence can tell apart
  // from an empty one. It is kept here because the people list is remounted when the access
  // changes; the former grants stand until new ones arrive.
  const [invited, setInvited] = useState<readonly ReviewGrant[] | null>(null);
  const [isInviting, setInviting] = useState(false);
  const mode = versionMode({ status, updater, sync });
  const getsFirst = sync?.view.at === 'update';
  // The link leads when nothing more pressing does. With a sent version waiting, `getsFirst` is
  // true and the link's button becomes a plain one; so does it while inviting.
  const linkLeads = !mode.leads && !isInviting && !getsFirst;
  // Without a link there is nobody to describe, so the sentence is dropped.
  const access = status.url ? generalAccessText(status, invited?.length ?? null) : null;

  return (
    <>
      <PageNotices status={status} />
      <PageVersion mode={mode} leads={!isInviting} />
      {status.url && <LinkRow url={status.url} status={status} leads={linkLeads} />}
      {!status.url && !status.takedown && <LinkIsOff leads={linkLeads} />}
      {failure && (
        <div className="mb-2">
          <Note tone="failed">{failure}</Note>
        </div>
      )}
      {!status.takedown && (
        <>
          <GeneralAccess key={status.access} status={status} />
          {access && <p className="text-tool text-ink-3">{access}</p>}
          <People
            key={`${status.projectId} ${status.access}`}
            status={status}
            onLoaded={setInvited}
            onInviting={setInviting}
          />
        </>
      )}
      <FromOthers leads={getsFirst && !isInviting} />
      <SyncLine />
      {hasEditors(status, invited) && <FilesLine status={status} />}
      <OlderLink />
      <ViewerRow status={status} />
    </>
  );
}

/** Somebody else may work on the project itself. */
const hasEditors = ({ access, role }: ReviewStatus, invited: readonly ReviewGrant[] | null): boolean =>
  (access === 'team' && role === 'editor') || invited?.some((grant) => grant.role === 'editor') === true;
