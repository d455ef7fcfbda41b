import { Button } from '@vantora/kit/controls/Button.tsx';
import { useSharing } from './SharingContext.ts';

/** Both sides have changed: leads to where the person chooses what to keep. */
export function SyncDoor({ leads }: { leads: boolean }) {
  const { close, sync } = useSharing();
  if (!sync) return null;
  const { compare, details } = sync;
  return (
    <Button
      kind={leads ? 'go' : 'line'}
      size="home"
      data-share-first
      className="w-full"
      onClick={() => {
        close();
        if (compare) compare();
        else details();
      }}
    >
      {compare ? 'Compare side by side' : 'Sync details…'}
    </Button>
  );
}
