/*
 * Draws the sections as a listbox with one group for each, or a sentence when there are none. It
 * keeps no state of its own: the marked item comes in from above, and hovering or choosing a row
 * is handed back up. The focus can stay in the search field because the list's id and the rows'
 * ids are the ones that the field's aria attributes point to.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { KeyCaps } from '@vantora/kit/marks/KeyCaps.tsx';
import { useEffect, useRef } from 'react';
import { useKeyLabel } from '../personKeys.ts';
import { ProjectPicture } from '../project/ProjectPicture.tsx';
import { folderLabel, type PaletteItem, type PaletteSection } from './paletteSections.ts';

interface PaletteListProps {
  sections: PaletteSection[];
  /**
   * Compared by id, so it may be another object than the one in the sections.
   */
  current: PaletteItem | undefined;
  query: string;
  /**
   * Called when the mouse moves over a row, not when it enters: a list that the arrow keys scroll
   * under a resting mouse doesn't take the mark away from them.
   */
  onHover: (item: PaletteItem) => void;
  onChoose: (item: PaletteItem) => void;
}

export function PaletteList({ sections, current, query, onHover, onChoose }: PaletteListProps) {
  // Sections without items have been dropped before they come here, so an empty array means that
  // nothing matched.
  if (sections.length === 0) {
    return <p className="p-4 text-read text-ink-2">No project or command matches “{query.trim()}”</p>;
  }
  return (
    <div role="listbox" id="command-palette-list" aria-label="Matches" className="overflow-y-auto p-2">
      {sections.map(({ title, hint, items, more = 0 }) => (
        <div key={title} role="group" aria-label={title} className="not-first:mt-2">
          <div className="flex h-7 items-center justify-between px-2 text-tool text-ink-3">
            {title}
            {hint && <KeyCaps combo={hint} />}
          </div>
          {items.map((item) => (
            <Option
              key={item.id}
              item={item}
              active={item.id === current?.id}
              onHover={() => onHover(item)}
              onChoose={() => onChoose(item)}
            />
          ))}
          {more > 0 && <p className="px-2 py-1 text-tool text-ink-3">{more} more, keep typing to narrow</p>}
        </div>
      ))}
    </div>
  );
}

interface OptionProps {
  item: PaletteItem;
  active: boolean;
  onHover: () => void;
  onChoose: () => void;
}

function Option({ item, active, onHover, onChoose }: OptionProps) {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Brings a row that the keys have reached into view. With "nearest", a row that is wholly
    // visible doesn't move the list, so hovering such a row causes no jump.
    if (active) row.current?.scrollIntoView({ block: 'nearest' });
  }, [active]);
  const keyLabel = useKeyLabel();
  return (
    <div
      ref={row}
      id={item.id}
      role="option"
      aria-selected={active}
      onMouseMove={onHover}
      onClick={onChoose}
      className={classNames('flex h-row items-center gap-2.5 rounded-control px-2 text-read', active && 'bg-chosen')}
    >
      {item.kind === 'project' ? (
        <>
          <ProjectPicture project={item.project} />
          <span className="min-w-0 truncate">{item.project.name}</span>
          {/* Cut from the left, so that the end of the path stays; the marks keep its own order. */}
          <span dir="rtl" title={item.project.path} className="ml-auto max-w-[45%] truncate text-tool text-ink-3">
            {`\u200e${folderLabel(item.project.path)}\u200e`}
          </span>
        </>
      ) : (
        <>
          <span className="grid w-10 place-items-center text-ink-2">{item.command.icon}</span>
          {item.command.label}
          {item.command.keys && <span className="ml-auto text-tool text-ink-3">{keyLabel(item.command.keys)}</span>}
        </>
      )}
    </div>
  );
}
