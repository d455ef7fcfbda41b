/*
 * Shows a share link in a read-only field beside a copy button. The field hides a leading https
 * scheme and selects its text on focus, while the button leaves copying to the parent.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';

interface LinkFieldProps {
  url: string;
  /** Copying is the next step. */
  leads: boolean;
  /**
   * Held by the parent; nothing here turns it back to false.
   */
  isCopied: boolean;
  /** Why it cannot be copied yet. */
  blocked?: string | null | undefined;
  /**
   * The promise is not awaited, so the handler has to deal with its own failures.
   */
  onCopy: () => Promise<unknown>;
}

/** A link to hand on. */
export function LinkField({ blocked, isCopied, leads, onCopy, url }: LinkFieldProps) {
  return (
    <div className="flex items-center gap-2">
      <input
        readOnly
        aria-label="Share link"
        value={url.replace(/^https:\/\//, '')}
        onFocus={({ currentTarget }) => currentTarget.select()}
        className="h-control min-w-0 flex-1 truncate rounded-control bg-sunk px-2.5 font-mono text-tool text-ink outline-offset-0"
      />
      <Button
        kind={leads ? 'go' : 'line'}
        data-share-first={leads || undefined}
        icon={isCopied && <Icon name="check" size={15} />}
        blocked={blocked}
        onClick={() => void onCopy()}
      >
        {isCopied ? 'Link copied!' : 'Copy link'}
      </Button>
    </div>
  );
}
