import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { SyncView } from '@vantora/studio-contracts/sync/projectSync.ts';
import { useSharing } from './SharingContext.ts';

function words(view: SyncView | undefined): string | undefined {
  if (view?.at === 'failed') return 'Sync didn’t finish, so the cloud may not have your last changes.';
  return view?.at === 'other' && view.syncsTo ? `This project syncs to ${view.syncsTo}.` : undefined;
}

/** Why the project's changes do not reach the cloud, and the way to what can be done about it. */
export function SyncLine() {
  const { close, sync } = useSharing();
  const why = words(sync?.view);
  if (!why) return null;
  return (
    <p className="mt-1.5 mb-2.5 text-tool text-ink-3">
      {why}{' '}
      <TextButton
        onClick={() => {
          close();
          sync!.details();
        }}
      >
        Sync details…
      </TextButton>
    </p>
  );
}
