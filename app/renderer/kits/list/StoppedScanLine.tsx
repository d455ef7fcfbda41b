/*
 * Tells under a kit card that its scan failed or stopped, and offers to scan again or to delete
 * the kit. Scanning again needs a known site, and it opens the kit first and starts the scan only
 * after that.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { useState } from 'react';
import { openKit, removeKits, scanKit } from '../kitStore.ts';

/** Under a kit whose site was not read to its end. */
export function StoppedScanLine({ failed, id, site }: { id: string; site: string | undefined; failed: boolean }) {
  const [isLeaving, setLeaving] = useState(false);
  const [failure, setFailure] = useState<string>();

  async function remove() {
    setLeaving(true);
    setFailure(undefined);
    const { kept } = await removeKits([id], false);
    // On success the buttons stay disabled, so a second press cannot delete again; only a kit that
    // was kept frees them and shows why.
    if (!kept[0]) return;
    setFailure(kept[0].why);
    setLeaving(false);
  }

  return (
    <div data-stopped-scan>
      <p className="truncate text-failed">{failed ? 'Scan failed' : 'Scan stopped'}</p>
      {site && <p className="truncate text-ink-3">{site}</p>}
      <p className="mt-1 flex gap-3">
        {site && (
          <TextButton disabled={isLeaving} onClick={() => void openKit(id).then(() => scanKit(id, site))}>
            Try again
          </TextButton>
        )}
        <TextButton disabled={isLeaving} onClick={() => void remove()}>
          Delete
        </TextButton>
      </p>
      {failure && (
        <p role="alert" className="mt-1 text-failed">
          {failure}
        </p>
      )}
    </div>
  );
}
