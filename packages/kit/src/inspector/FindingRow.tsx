/*
 * Renders one finding as a row: an icon, the message and, where they are given, the file and a
 * hint for mending it. An undefined or empty file or hint leaves no paragraph behind, so the row
 * shrinks to the message.
 */
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';

interface FindingRowProps {
  finding: { message: string; file?: string | undefined; fixHint?: string | undefined };
  tone: 'error' | 'warning';
}

/** One thing that the checks of a composition found. */
export function FindingRow({ finding: { message, file, fixHint }, tone }: FindingRowProps) {
  // Anything but 'error' is drawn as a warning, so a third tone would need its own branch.
  const error = tone === 'error';
  return (
    <div className="flex gap-2 border-b border-line py-2 text-tool last:border-b-0">
      <Icon
        name={error ? 'failed' : 'warn'}
        size={14}
        className={error ? 'mt-px flex-none text-failed' : 'mt-px flex-none text-waiting'}
      />
      <div className="min-w-0 flex-1 wrap-anywhere">
        <p className={classNames(error ? 'text-ink' : 'text-ink-2')}>{message}</p>
        {file && <p className="font-mono text-micro text-ink-3">{file}</p>}
        {fixHint && (
          <p className="mt-0.5 flex gap-1 text-ink-2">
            <Icon name="hint" size={13} className="mt-0.5 flex-none text-accent-ink" />
            {fixHint}
          </p>
        )}
      </div>
    </div>
  );
}
