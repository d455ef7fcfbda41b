/*
 * Draws a parsed JSON value as a tree, by an `Item` that renders itself for each member. Each
 * branch keeps its own open state. Depth is handed down for the indent and the level told to
 * assistive tools, `isLast` for the comma.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';

interface JsonTreeProps {
  value: unknown;
  /** How every branch begins. */
  open: boolean;
}

/** A JSON text as branches that open and close. */
export function JsonTree({ open, value }: JsonTreeProps) {
  return (
    <ul role="tree" aria-label="JSON" className="font-mono text-tool leading-[21px]">
      <Item value={value} open={open} depth={0} isLast />
    </ul>
  );
}

interface ItemProps extends JsonTreeProps {
  name?: string;
  depth: number;
  isLast: boolean;
}

function Item({ depth, isLast, name, open, value }: ItemProps) {
  // `open` counts only when an item mounts; a later change does not move it. Closing a branch
  // unmounts its members, so on reopening they begin with `open` again.
  const [isOpen, setOpen] = useState(open);
  const label = name !== undefined && <span className="text-ink-2">{name}: </span>;
  const comma = isLast ? '' : ',';
  const indent = { paddingLeft: depth * 18 };
  // `typeof null` is "object", so null needs its own test to be drawn as a plain value.
  if (typeof value !== 'object' || value === null) {
    return (
      <li role="treeitem" aria-level={depth + 1} className="wrap-anywhere" style={indent}>
        <span className="ml-5">
          {label}
          <span className={typeof value === 'string' ? undefined : 'text-clip-sound-ink'}>{JSON.stringify(value)}</span>
          {comma}
        </span>
      </li>
    );
  }
  const isList = Array.isArray(value);
  // Serves lists too, where the keys are the indexes; those are used as React keys but not shown
  // as names.
  const members = Object.entries(value);
  // Takes the two brackets out of the string. A closed list of three reads `[…]` and 3, with its
  // comma at once; an open one has the comma after its closing bracket.
  const [begin, end] = isList ? '[]' : '{}';
  return (
    <li role="treeitem" aria-level={depth + 1} aria-expanded={isOpen}>
      <button
        type="button"
        onClick={() => setOpen(!isOpen)}
        className="flex w-full items-center gap-1 rounded-clip text-left hover:bg-hover"
        style={indent}
      >
        <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={14} className="flex-none text-ink-3" />
        <span className="wrap-anywhere">
          {label}
          {isOpen ? begin : `${begin}…${end}${comma}`}
          {!isOpen && <span className="text-ink-3"> {members.length}</span>}
        </span>
      </button>
      {isOpen && (
        <>
          <ul role="group">
            {members.map(([key, member], at) => (
              <Item
                key={key}
                {...(!isList && { name: JSON.stringify(key) })}
                value={member}
                open={open}
                depth={depth + 1}
                isLast={at === members.length - 1}
              />
            ))}
          </ul>
          <span aria-hidden className="ml-5 inline-block" style={indent}>
            {end}
            {comma}
          </span>
        </>
      )}
    </li>
  );
}
