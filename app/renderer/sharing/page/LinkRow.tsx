/*
 * Holds the two faces of the link: a field to copy it from, or a row that turns it on again.
 * Copying goes through the share object, which also keeps the copied mark and the warning, so they
 * come back here through useShare.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { LinkField } from '../LinkField.tsx';
import { Note } from '../Note.tsx';
import { turnOn } from '../shareOperations.ts';
import { useBusy, useShare, useSharing } from '../SharingContext.ts';
import { whyNotWatchable } from './watchable.ts';

interface LinkRowProps {
  url: string;
  status: ReviewStatus;
  leads: boolean;
}

export function LinkRow({ leads, status, url }: LinkRowProps) {
  const { share } = useSharing();
  // Holds the address that was copied and not just a yes or no. When the link is replaced, the
  // comparison with `url` fails and the copied mark goes away.
  const copied = useShare((state) => state.copied);
  const warning = useShare((state) => state.copyWarning);

  async function copy() {
    // A failed copy is told by the falsy answer, so it has to be awaited before the notice is
    // chosen.
    if (!(await share.copy(url))) noticeChannel('share').showNotice("Couldn't copy the link", 'error');
  }

  return (
    <>
      <div className="mb-2.5">
        <LinkField url={url} leads={leads} isCopied={copied === url} blocked={whyNotWatchable(status)} onCopy={copy} />
      </div>
      {warning && (
        <div className="mb-2.5">
          <Note tone="waiting">{warning}</Note>
        </div>
      )}
    </>
  );
}

export function LinkIsOff({ leads }: { leads: boolean }) {
  const { share } = useSharing();
  const isBusy = useBusy();
  return (
    <div className="mb-2.5 flex items-center gap-3">
      <span className="min-w-0 flex-1">
        <b className="block font-strong">The link is off</b>
        <span className="block text-tool text-ink-3">Turning it on makes a new link</span>
      </span>
      <Button kind={leads ? 'go' : 'line'} disabled={isBusy} onClick={() => void turnOn(share)}>
        Turn on
      </Button>
    </div>
  );
}
