/*
 * Offers a version that somebody else sent and shows how far its download has come. The sync view
 * drives it: an update gives the row with the Get button, and work with the verb 'Getting' gives
 * the progress bar. The version that was pressed is remembered here, because the view may move on
 * before the press has ended.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import type { SyncView } from '@vantora/studio-contracts/sync/projectSync.ts';
import { useState } from 'react';
import { PersonFace } from '../../account/Face.tsx';
import { relativeTime } from '../../frame/relativeTime.ts';
import { Note } from '../Note.tsx';
import { atStart, senderName } from '../shareSteps.ts';
import { useSharing, useUpdateBusy } from '../SharingContext.ts';
import { usePress } from './usePress.ts';

type Sent = Extract<SyncView, { at: 'update' }>;

/** A version of the project that somebody sent, to be brought here. */
export function FromOthers({ leads }: { leads: boolean }) {
  const { sync } = useSharing();
  const isBusy = useUpdateBusy();
  const [wanted, setWanted] = useState<Sent | null>(null);
  // `sync!` holds because the press comes from a button that is drawn for a sent version, and such
  // a version was first read from `sync`.
  const { failure, isWorking, press } = usePress(() => sync!.get());
  const view = sync?.view;
  // Other work, such as a sending sync, does not match the verb and falls through to the row
  // below.
  if (view?.at === 'working' && view.progress?.verb === 'Getting') {
    const { percent } = view.progress;
    return (
      <section aria-label="From others" className="mt-2 grid gap-2">
        <span className="figures flex" role="status">
          <span className="flex-1">Getting the new version</span> {percent}%
        </span>
        <ProgressBar label="Getting the new version" fraction={percent / 100} />
      </section>
    );
  }
  // What was pressed stays in view, also where the press has shown that the cloud cannot be reached.
  const isOut = view?.at === 'offline' || view?.at === 'failed';
  // A version in the view wins over the remembered one. Say Get is pressed and the view turns to
  // 'offline' with a failure: `wanted` keeps the row and its error on screen. Offline without a
  // failed press gives null, and the section disappears.
  const sent = view?.at === 'update' ? view : isWorking || (isOut && failure) ? wanted : null;
  if (!sent) return null;
  const { sender, sentAt } = sent;

  return (
    <section aria-label="From others" className="mt-2 grid gap-2">
      <span className="flex items-center gap-2.5">
        {sender.at === 'named' ? <PersonFace name={sender.name} size="row" /> : <Icon name="laptop" />}
        <span className="min-w-0 flex-1">
          <b className="block truncate font-strong">{atStart(senderName(sender))} sent a version</b>
          <span className="block text-tool text-ink-3">{relativeTime(Date.parse(sentAt))}</span>
        </span>
        <Button
          kind={leads ? 'go' : 'line'}
          icon={<Icon name="cloudDown" size={15} />}
          disabled={isWorking || isBusy}
          onClick={() => {
            // Stored before the press starts, since the view can leave 'update' as soon as the
            // work begins.
            setWanted(sent);
            press();
          }}
        >
          Get
        </Button>
      </span>
      {failure && <Note tone="failed">{failure}</Note>}
    </section>
  );
}
