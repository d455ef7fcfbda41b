import { classNames } from '../classNames.ts';
import { IconButton } from '../controls/IconButton.tsx';
import { Icon } from '../icons/Icon.tsx';

/** A failure stays until its button is pressed; the others go at any click. */
const tones = { error: 'text-failed', info: 'text-ink', success: 'text-ink' };

interface NoticeToastProps {
  message: string;
  tone: keyof typeof tones;
  onDismiss: () => void;
}

/** A short notice inside a panel, as wide as its words. */
export function NoticeToast({ message, tone, onDismiss }: NoticeToastProps) {
  const error = tone === 'error';
  return (
    <div
      role={error ? 'alert' : 'status'}
      tabIndex={error ? -1 : 0}
      onClick={error ? undefined : onDismiss}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return;
        event.stopPropagation();
        onDismiss();
      }}
      className={classNames(
        'inline-flex w-fit max-w-[min(680px,100%)] items-start gap-2 rounded-panel bg-raised px-3 py-2 text-read wrap-anywhere shadow-pop',
        tones[tone],
        !error && 'cursor-pointer',
      )}
    >
      <span className="min-w-0">{message}</span>
      {error && (
        <IconButton label="Dismiss" hint={false} size="mini" onClick={onDismiss}>
          <Icon name="close" size={13} />
        </IconButton>
      )}
    </div>
  );
}
