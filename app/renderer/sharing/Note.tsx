/*
 * Shows a short message in a tinted box whose tone sets the colours, icon and ARIA role. A failed
 * note is an alert, which screen readers announce at once; the other tones are a polite status.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ReactNode } from 'react';

const looks = {
  plain: 'bg-sunk text-ink-2',
  waiting: 'bg-waiting-soft text-waiting',
  failed: 'bg-failed-soft text-failed',
};

/** A few words in a panel that the person must not miss. */
export function Note({ tone = 'plain', children }: { tone?: keyof typeof looks; children: ReactNode }) {
  return (
    <div
      role={tone === 'failed' ? 'alert' : 'status'}
      className={`flex gap-2 rounded-control px-2.5 py-2 text-tool wrap-anywhere ${looks[tone]}`}
    >
      <Icon name={tone === 'plain' ? 'info' : 'warn'} size={15} className="mt-px flex-none" />
      <div className="min-w-0 flex-1">{children}</div>
    </div>
  );
}
