/*
 * Shows why a list could not be read, with a Retry that leaves the new attempt to the caller.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';

interface UnreadProps {
  sentence: string;
  /**
   * Turns Retry off, so that a reading under way is not started twice.
   */
  isReading: boolean;
  onRetry: () => void;
}

/** In the place of a list that could not be read. */
export function Unread({ isReading, onRetry, sentence }: UnreadProps) {
  return (
    <div className="mb-3 flex items-center gap-3 text-read">
      <Icon name="warn" className="text-waiting" />
      <span role="alert" className="flex-1">
        {sentence}
      </span>
      <Button kind="line" disabled={isReading} onClick={onRetry}>
        Retry
      </Button>
    </div>
  );
}
