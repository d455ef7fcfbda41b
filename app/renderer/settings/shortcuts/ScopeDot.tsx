import { classNames } from '@vantora/kit/classNames.ts';
import type { ShortcutScope } from '@vantora/kit/keys/keyActions.data.ts';
import type { shortcutRows } from '@vantora/kit/keys/shortcutRows.ts';
import type { Accent } from '@vantora/studio-contracts/appearance.ts';
import type { placeKey } from './keyboard.ts';

export type ShortcutRow = ReturnType<typeof shortcutRows<ReturnType<typeof placeKey>>>[number];

/** The player has none: the accent that is in force could look like any of them. */
const shades: Record<ShortcutScope, Accent | undefined> = {
  project: 'lagoon',
  film: undefined,
  stage: 'heather',
  timeline: 'sunset',
  grid: 'straw',
};

/** Says by its colour where a shortcut works; the words stand beside it. */
export function ScopeDot({ scope, className }: { scope: ShortcutScope; className?: string }) {
  return (
    <i
      data-accent={shades[scope]}
      className={classNames(
        'size-1.5 flex-none rounded-full inset-ring inset-ring-line',
        shades[scope] ? 'bg-(--accent)' : 'bg-ink-3',
        className,
      )}
    />
  );
}
