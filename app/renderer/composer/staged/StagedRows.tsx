import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useRef, useState } from 'react';
import { OpenRow } from '../../comments/OpenRow.tsx';
import { removeRow } from '../../comments/stageComment.ts';
import { StagedLine } from './StagedLine.tsx';

/** More lines than these leave no room for the conversation: then the newest stand for all. */
const MOST = 4;
const NEWEST = 2;

/** What goes with the next message. It stands as one line of the `ComposerBox`, edge to edge. */
export function StagedRows({ project, rows }: { project: Folder; rows: readonly EditRow[] }) {
  const [all, setAll] = useState(false);
  const list = useRef<HTMLUListElement>(null);
  const folds = rows.length > MOST;
  const shown = folds && !all ? rows.slice(-NEWEST) : rows;

  function remove(row: EditRow, place: number) {
    removeRow(project, row);
    // The keyboard goes on with what takes its place.
    requestAnimationFrame(() => {
      const buttons = list.current?.querySelectorAll<HTMLElement>('[data-remove-row]') ?? [];
      buttons[Math.min(place, buttons.length - 1)]?.focus();
    });
  }

  const line = 'flex min-h-[30px] items-center gap-2 py-1 pr-2 pl-3';
  return (
    <div className="-my-1 -mr-2 -ml-3 min-w-0 flex-1">
      {folds && (
        <div className={`${line} border-b border-line text-tool text-ink-2`}>
          <span className="figures flex-1">{rows.length} edits</span>
          <TextButton onClick={() => setAll(!all)}>{all ? 'Show fewer' : 'Show all'}</TextButton>
        </div>
      )}
      <ul
        ref={list}
        aria-label="Sent with your next message"
        data-staged-comments
        className="max-h-[36vh] divide-y divide-line overflow-y-auto [scrollbar-width:thin]"
      >
        {shown.map((row, place) => (
          <li key={row.id} className={line}>
            <OpenRow row={row}>
              <StagedLine row={row} />
            </OpenRow>
            <IconButton
              size="tool"
              label={`Remove ${row.label}`}
              hint={false}
              data-remove-row
              onClick={() => remove(row, place)}
            >
              <Icon name="close" size={13} />
            </IconButton>
          </li>
        ))}
      </ul>
    </div>
  );
}
