/*
 * Shows the "#" menu: the tools that match the typed words, and under them a line about the
 * highlighted one. `matchTools` narrows the list, `useCursor` holds the highlight, and `CaretMenu`
 * takes keys from the prompt and hands a pick back. Keys and clicks meet in one `pick`, which
 * either passes the tool on or points at the reason why it can't be used.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { MatchedText } from '@vantora/kit/marks/MatchedText.tsx';
import { TypingOption } from '@vantora/kit/popups/TypingOption.tsx';
import { useEffect, useRef } from 'react';
import { neighbour } from '../neighbours.ts';
import { matchTools, type Tool } from '../tools/composerTools.ts';
import type { PickSource } from '../tools/pickTool.ts';
import { CaretMenu, menuAboutLook, menuListLook, useCursor, type CaretMenuParts } from './CaretMenu.tsx';
import { listKeys } from './menuKeys.ts';
import { ToolSketch } from './ToolSketch.tsx';

/** The tools of a message, as its menus and nudges see them. */
export interface MessageTools {
  all: Tool[];
  /**
   * Ids of the tools already in the message, compared with `tool.id` below.
   */
  added: string[];
  /** What was typed to ask for it goes away in the same step. */
  pick: (tool: Tool, source: PickSource, typed?: { from: number; to: number }) => void;
}

/** "#": the tools that the message can carry. */
export function AbilityMenu({ parts, tools }: { parts: CaretMenuParts; tools: MessageTools }) {
  const { typed } = parts;
  const items = matchTools(tools.all, typed.query);
  // Both the position and the words name the list, so typing a letter, or a "#" elsewhere with the
  // same words, puts the highlight back on the first row.
  const cursor = useCursor(`${typed.from}:${typed.query}`, items.length);
  const about = useRef<HTMLDivElement>(null);
  useEffect(() => neighbour('brandKits')?.read(), []);
  const shown = items[cursor.index];
  // With no match no `CaretMenu` is mounted, and so no key is caught for it. The return stands
  // after the hooks because their order may not change between renders.
  if (!shown) return null;

  // `byKey` is true from `CaretMenu` and false from a click on a row.
  function pick(index: number, byKey: boolean) {
    // A tool with a `why` only makes the box below flash, unless it is already in the message, in
    // which case the pick still goes through.
    const tool = items[index]!;
    // The reason stands under the list already.
    if (tool.why && !tools.added.includes(tool.id)) return void about.current!.animate({ opacity: [0.2, 1] }, 400);
    // Counts as typed only when a key confirmed the full name, in any case: "#length" for a tool
    // named "Length". "#len" with Enter, or a click, counts as the menu. `typed` goes along so
    // that those words can be removed.
    tools.pick(tool, byKey && tool.name.toLowerCase() === typed.query.toLowerCase() ? 'typed' : 'menu', typed);
  }

  return (
    <CaretMenu
      data-ability-menu
      parts={parts}
      cursor={cursor}
      read={(event) => listKeys(event, cursor)}
      onPick={(index) => pick(index, true)}
    >
      <div id={cursor.listId} role="listbox" aria-label="Tools for this message" className={menuListLook}>
        {items.map((tool, index) => (
          <TypingOption
            key={tool.id}
            id={cursor.rowId(index)}
            aria-label={`${tool.name}. ${tool.why ?? tool.line}`}
            highlighted={index === cursor.index}
            disabled={tool.why !== undefined}
            onHighlight={() => cursor.moveTo(index)}
            onPick={() => pick(index, false)}
          >
            <Icon name={tool.icon} className={tool.why ? 'flex-none' : 'flex-none text-ink-2'} />
            <span className="flex-1 truncate">
              <MatchedText text={tool.name} query={typed.query} />
            </span>
            {tools.added.includes(tool.id) && (
              <span data-ability-held className="flex items-center gap-1 text-ink-2">
                <Icon name="check" size={13} />
                Added
              </span>
            )}
          </TypingOption>
        ))}
      </div>
      <div ref={about} data-ability-peek className={`${menuAboutLook} flex h-[84px] flex-col justify-between`}>
        <div className="flex items-center gap-2.5">
          <ToolSketch key={shown.id} tool={shown} />
          <p className={shown.why ? 'text-waiting' : 'text-ink'}>{shown.why ?? shown.line}</p>
        </div>
        {!shown.why && !shown.app && (
          <p className="flex items-center gap-1.5 text-ink-3">
            <Badge>Ready</Badge>
            {tools.added.includes(shown.id)
              ? 'In your message. Pick it again to take it out'
              : 'Enter adds it to your message'}
          </p>
        )}
      </div>
    </CaretMenu>
  );
}
