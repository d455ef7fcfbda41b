/*
 * Draws the menu for "@": chips for the scope, further chips for ideas, avatars or media, then the
 * rows and a foot. `shown` holds the person's choice; together with the typed query it goes
 * through the hooks for sources, ideas and people into mentionModel, which answers groups for
 * drawing and flat items for the cursor. Keys and pointer both address a row by its index in
 * items, and pick either changes `shown` or hands the row to pickMention. Long lists are drawn in
 * batches, and more people are read as the end comes near.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import { KeyCap } from '@vantora/kit/marks/KeyCaps.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { HoverCard } from '@vantora/kit/popups/HoverCard.tsx';
import { TypingOption } from '@vantora/kit/popups/TypingOption.tsx';
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { useDeferredValue, useEffect, useEffectEvent, useState } from 'react';
import { systemWords } from '../../frame/platform.ts';
import { neighbour } from '../neighbours.ts';
import type { MessageTools } from '../menus/AbilityMenu.tsx';
import { CaretMenu, menuHeadingLook, menuListLook, useCursor, type CaretMenuParts } from '../menus/CaretMenu.tsx';
import { mentionKeys } from '../menus/menuKeys.ts';
import { MediaPeek } from '../strip/MediaPeek.tsx';
import { IdeaChips, useIdeas } from './IdeaChips.tsx';
import { mentionModel, scopeWords, type MentionModel, type Scope } from './mentionModel.ts';
import { MentionLine, MentionTile } from './MentionOption.tsx';
import { mentionPeek, type MentionRow, rowLook } from './mentionRows.ts';
import { pickMention } from './pickMention.ts';
import { ScopeChip } from './ScopeChip.tsx';
import type { IdeaView } from './searchIdeas.ts';
import { askSources, useMentionSources } from './useMentionSources.ts';
import { type PeopleShown, usePeople } from './usePeople.ts';

/**
 * The whole choice is one object, replaced at each change: a setter that names only the scope
 * thereby drops the kind, the idea view and the group.
 */
interface Shown extends PeopleShown {
  kind?: MediaKind | undefined;
  idea?: IdeaView;
}
/**
 * One shared object, because useIdeas has the view among its memo's dependencies; a literal in the
 * component would search again on every render.
 */
const allIdeas: IdeaView = { kind: 'all' };

interface MentionMenuProps {
  parts: CaretMenuParts;
  words: string;
  tools: MessageTools;
  firstScope: Scope;
}

/**
 * Has to agree with grid-cols-3 in lookOf, since the arrow keys move by this number while the
 * class decides what is seen.
 */
const COLUMNS = 3;
/** Rows are drawn so many at a time, as the person gets near them. */
const BATCH = 24;
/**
 * The limit for the first render: a group whose first row has index 7 or more waits for the
 * deferred render, where the limit is Infinity. A group that starts earlier is not cut at 7.
 */
const FIRST = 7;
const mac: MentionRow = {
  kind: 'action',
  action: 'mac',
  name: `Add files from your ${systemWords.computer}`,
  trailing: '',
};
/**
 * undefined stands for no filter, so its chip is on when no kind has been chosen and is never
 * switched off.
 */
const kinds: [MediaKind | undefined, string][] = [
  [undefined, 'All'],
  ['image', 'Pictures'],
  ['video', 'Video'],
  ['audio', 'Sound'],
];

/** "@": all that a prompt can name. The scope that the person chooses holds for this one "@". */
export function MentionMenu({ firstScope, parts, tools, words }: MentionMenuProps) {
  const { place, typed } = parts;
  const { query } = typed;
  // Keeps the words from the moment the menu was mounted, so later typing does not change what
  // useMentionSources is given.
  const [wordsAtFirst] = useState(words);
  const [shown, setShown] = useState<Shown>({ scope: firstScope });
  const { group, idea = allIdeas, kind, scope } = shown;
  const [frame, setFrame] = useState<HTMLElement | null>(null);
  const [scrolledTo, setScrolledTo] = useState(0);
  const sources = useMentionSources(place, wordsAtFirst, tools.all);
  const ideas = useIdeas(idea, query);
  const people = usePeople(shown, query);
  // The default foot applies only when usePeople answers undefined; a null from it means no foot.
  // Among the tools there is none by default.
  const { avatars, foot = scope === 'tools' ? null : mac, readOn, voices } = people;
  // Ideas, voices and avatars are added only when they exist, so a missing one leaves its key out
  // and does not overwrite what sources holds with undefined.
  const model = mentionModel(
    { ...sources, ...(ideas && { ideas }), ...(voices && { voices }), ...(avatars && { avatars }) },
    { scope, query, kind, foot, home: place.project === null },
  );
  const { groups, isLive, items, scopes } = model;
  // The string names the present list. The idea view goes in as JSON, so two equal views give the
  // same text even when they are different objects.
  const cursor = useCursor(`${scope}:${kind}:${group?.id}:${JSON.stringify(idea)}:${query}`, items.length);
  // What lies below the first rows comes with the next picture.
  const reach = useDeferredValue(Infinity, FIRST);
  // The person has written on: it was no name.
  if (query.includes(' ') && groups.length === 0) return null;

  const isGrid = scope === 'media' || scope === 'ideas' || scope === 'catalog' || scope === 'avatars';
  // The foot is the last of the items, which lets the cursor reach it like any row although it is
  // drawn outside the scrolling list.
  const isOnFoot = foot !== null && cursor.index === items.length - 1;
  // How many rows each group may draw. The cursor's row must be among them: at index 30 without
  // scrolling, 54 are drawn. The foot is left out of this, or stepping onto it, the last index,
  // would draw the entire list.
  const drawn = Math.max(scrolledTo, isOnFoot ? 0 : cursor.index) + BATCH;
  // More of them are read before the person gets to the end.
  const isNearEnd = readOn !== undefined && drawn >= items.length;
  const goOn = useEffectEvent(() => readOn?.());
  // items.length is a dependency so that reading goes on when a new batch has come and the end is
  // still near; isNearEnd alone would stay true and not run this again.
  useEffect(() => {
    if (isNearEnd) goOn();
  }, [isNearEnd, items.length]);
  // Nothing is peeked at until the person has moved the cursor, so opening the menu does not bring
  // up a card by itself.
  const peek = cursor.moved && mentionPeek(items[cursor.index], place);
  // The scroll mark goes back to 0 with the scope, or the new list would at once draw as many rows
  // as the old one had reached.
  function show(next: Scope) {
    setShown({ scope: next });
    setScrolledTo(0);
  }
  function pick(index: number) {
    const row = items[index]!;
    const hasGrid = place.project === null && neighbour('pickProject');
    // Two kinds of row lead further into the menu and do not pick anything. The projects row opens
    // that scope, except on Home when a pickProject neighbour exists; an avatar with more than one
    // look opens its looks. Everything else, and the excepted projects row, goes to pickMention.
    if (row.kind === 'action' && row.action === 'projects' && !hasGrid) show('projects');
    else if ('looks' in row && (row.looks ?? 1) > 1 && row.reference.t === 'avatar')
      setShown({ ...shown, group: row.reference });
    else void pickMention(row, parts, tools);
  }
  // What a row and the foot have in common. The index counts through all items, not within a
  // group.
  const option = (index: number) => ({
    id: cursor.rowId(index),
    highlighted: index === cursor.index,
    onHighlight: () => cursor.moveTo(index),
    onPick: () => pick(index),
  });

  // Home has the room to show what was picked lately by its pictures.
  const strip = place.project === null && groups[0]?.own === 'all' ? groups[0].list.length : 0;
  // Grid scopes have three columns. Elsewhere only the group 'all' becomes a grid, of four, and
  // only when Home shows its strip; the other groups stay plain lines.
  const lookOf = (own: Scope) => (isGrid ? 'grid grid-cols-3' : own === 'all' && strip > 0 ? 'grid grid-cols-4' : '');
  return (
    <CaretMenu
      ref={setFrame}
      data-mention-menu={scope}
      parts={parts}
      cursor={cursor}
      read={(event) => {
        // Back from somebody's looks to everybody.
        if (group && event.key === 'Escape') return { scope };
        // The keys need the layout as it is drawn: three columns in a grid, else one, and the
        // length of the strip above the lines.
        return mentionKeys(event, { ...cursor, columns: isGrid ? COLUMNS : 1, strip, scope, scopes, isLive });
      }}
      // An Enter that comes before the rows is not meant for the only one that is there already.
      onPick={(index) => !(model.pending && groups.length === 0 && !cursor.moved) && pick(index)}
      onScope={show}
    >
      {/* At the edge that stays put while the list changes its height. */}
      <div
        className={`@container flex-none ${parts.at.side === 'top' ? 'order-last mt-1 border-t border-line pt-1' : 'pb-1'}`}
      >
        <div className="flex flex-wrap items-center gap-0.5">
          <div role="group" aria-label="Reference type" className="contents">
            {scopes.map((one) => (
              <ScopeChip key={one} on={one === scope} off={!isLive(one)} onPress={() => show(one)}>
                {scopeWords[one].tab}
                <span className="@max-[330px]:hidden">
                  <Count>{model.countOf(one) || null}</Count>
                </span>
              </ScopeChip>
            ))}
          </div>
          <span className="ml-auto flex items-center gap-1.5">
            <TabHint />
            <IconButton size="tool" label="Close" tabIndex={-1} onClick={parts.onClose}>
              <Icon name="close" size={13} />
            </IconButton>
          </span>
        </div>
      </div>
      {scope === 'ideas' && (
        <IdeaChips
          view={idea}
          onView={(next) => {
            // Built from the scope alone, so nothing from an earlier choice is carried into the
            // new view.
            setShown({ scope, idea: next });
            setScrolledTo(0);
          }}
        />
      )}
      {scope === 'avatars' && (
        <WhoseChips
          labels={people.labels}
          shown={shown}
          onShow={(next) => {
            // `next` brings only `whose`; leaving out the group is what leads from one avatar's
            // looks back to the list.
            setShown({ scope, ...next });
            setScrolledTo(0);
          }}
        />
      )}
      {scope === 'media' && (
        <div role="group" aria-label="Kind of file" className="flex flex-none gap-0.5 pb-1">
          {kinds.map(([one, name]) => (
            <ScopeChip
              key={name}
              on={one === kind}
              off={one !== undefined && !model.hasMedia(one)}
              onPress={() => setShown({ scope, kind: one })}
            >
              {name}
            </ScopeChip>
          ))}
        </div>
      )}
      <div
        id={cursor.listId}
        role="listbox"
        aria-label="Moments, media, files and projects to reference"
        className="flex min-h-0 flex-col"
      >
        <div
          key={scope}
          data-mention-scroll
          className={menuListLook}
          onScroll={({ currentTarget: { clientHeight, scrollHeight, scrollTop } }) => {
            // True when less than one height of the list is left below what is seen: with 400
            // visible, 1000 in all and 250 scrolled, 750 is under 800. Setting the mark to `drawn`
            // then lets one more batch in, from 24 to 48.
            if (scrollHeight - scrollTop < clientHeight * 2 && drawn < items.length) setScrolledTo(drawn);
          }}
        >
          {groups
            .filter(({ first }) => first < reach)
            .map(({ first, label, list, note, own }) => (
              <div key={own} role="group" aria-label={label} className={lookOf(own)}>
                {scope === 'all' && (
                  <p aria-hidden className={`${menuHeadingLook} col-span-full`}>
                    {label}
                  </p>
                )}
                {list.slice(0, drawn).map((row, index) => {
                  // With a strip of 0 the second test never holds, so outside the grid scopes rows
                  // are lines unless Home shows its strip.
                  const Option = isGrid || first < strip ? MentionTile : MentionLine;
                  // Turns the place in the group into the index in items: the third row of a group
                  // that starts at 12 is item 14.
                  return <Option key={index} row={row} query={query.trim()} place={place} {...option(first + index)} />;
                })}
                {note && <p className="col-span-full px-2 pb-1 text-ink-3">{note}</p>}
              </div>
            ))}
          {groups.length === 0 && (
            <Nothing model={model} scope={scope} query={query} onRetry={() => askSources(place.project)} />
          )}
        </div>
        {foot && (
          <div className="mt-1 flex-none border-t border-line pt-1">
            <TypingOption data-mention-foot {...option(items.length - 1)}>
              <span className="grid w-10 flex-none place-items-center text-ink-2">
                <Icon name={rowLook(foot, place).icon} />
              </span>
              <span className="flex-1">{foot.name}</span>
              {isOnFoot && (
                <span aria-hidden className="text-ink-3">
                  ↵
                </span>
              )}
            </TypingOption>
          </div>
        )}
      </div>
      {peek && frame && (
        <HoverCard anchor={frame} side="right" data-mention-peek>
          <MediaPeek key={cursor.index} peek={peek} />
        </HoverCard>
      )}
    </CaretMenu>
  );
}

/** The Tab key goes through the scopes. */
function TabHint() {
  return (
    <span aria-hidden className="flex items-center gap-1 text-micro text-ink-3 @max-[400px]:hidden">
      <KeyCap>Tab</KeyCap>
      next section
    </span>
  );
}

interface WhoseChipsProps {
  labels: readonly string[];
  shown: PeopleShown;
  onShow: (next: Pick<PeopleShown, 'whose'>) => void;
}

/** Whose avatars; in the looks of one of them, the way back. */
function WhoseChips({ labels, onShow, shown: { group, whose = labels[0] } }: WhoseChipsProps) {
  // A single label is no choice, so the chips stay away, unless a group is open and they are
  // needed as the way back. No chip is on then, so pressing any of them leaves the group.
  if (!group && labels.length < 2) return null;
  return (
    <div role="group" aria-label="Whose avatars" className="flex flex-none items-center gap-0.5 pb-1">
      {labels.map((label) => (
        <ScopeChip key={label} on={!group && label === whose} onPress={() => onShow({ whose: label })}>
          {label}
        </ScopeChip>
      ))}
      {group && <span className="min-w-0 truncate px-2 font-strong">{group.name}</span>}
    </div>
  );
}

interface NothingProps {
  model: MentionModel;
  scope: Scope;
  query: string;
  onRetry: () => void;
}

/**
 * The order matters: while something is pending neither a failure nor an empty result is claimed,
 * and a failure goes before "nothing found", which would be untrue of a list that was not read.
 */
function Nothing({ model, onRetry, query, scope }: NothingProps) {
  if (model.pending) {
    return (
      <div data-mention-skeleton className="grid grid-cols-3 gap-2 p-1">
        {Array.from({ length: COLUMNS * 2 }, (_, place) => (
          <Shimmer key={place} className="aspect-video rounded-[8px]" />
        ))}
      </div>
    );
  }
  // Only the catalog and the files offer another try; in other scopes the message stands alone.
  if (model.failed)
    return (
      <div role="alert" className="flex items-center gap-2 p-2 text-ink-2">
        <p className="min-w-0 flex-1">{model.failed}</p>
        {(scope === 'catalog' || scope === 'files') && (
          <Button size="tool" kind="line" onClick={onRetry}>
            Try again
          </Button>
        )}
      </div>
    );
  // Only a search names the place; with no query the scope's own words for being empty are shown.
  const where = scope === 'all' ? 'your media, files and projects' : scopeWords[scope].tab.toLowerCase();
  return (
    <div data-mention-empty role="status" className="p-2 text-ink-2">
      {query ? (
        <>
          <p className="font-strong text-ink">
            Nothing called “{query}” in {where}
          </p>
          <p>
            {scope === 'voices' || scope === 'avatars'
              ? 'Try another word.'
              : `Try another word, or add a file from your ${systemWords.computer}.`}
          </p>
        </>
      ) : (
        scopeWords[scope].empty
      )}
    </div>
  );
}
