import { classNames } from '@vantora/kit/classNames.ts';
import { Count } from '@vantora/kit/marks/Count.tsx';
import { useRoving } from '@vantora/kit/surfaces/useRoving.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useCallback, useEffect, useMemo, useRef, useState, type ReactNode } from 'react';
import { VirtualList } from '../../frame/VirtualList.tsx';
import type { ProjectSection } from '../grid/projectSections.ts';
import { togglePick } from '../picks/picks.ts';
import { cardKeyboard, type CardAct } from './cardKeys.ts';
import { letCardsPass } from './letCardsPass.ts';
import { ProjectCard, type CardLayout } from './ProjectCard.tsx';

interface CardListProps {
  sections: readonly ProjectSection[];
  layout: CardLayout;
  /** Of the cards, in the layout `grid`. */
  columns: string;
  /** The keys lead there from the first row. */
  toSearch?: () => void;
  /** Somebody waits for one of them: a press answers, and nothing is done to the projects. */
  onPick?: ((project: RecentProject) => void) | null;
  /** Hears of the element that scrolls them. */
  visit?: (list: HTMLElement | null) => void;
  /** Scrolls with the cards, above them. */
  children?: ReactNode;
  /** The same below them. */
  below?: ReactNode;
}

/** Projects as cards, in sections that scroll together. */
export function CardList(props: CardListProps) {
  const { below, children, columns, layout, onPick = null, sections, toSearch, visit } = props;
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const projects = useMemo(() => sections.flatMap(({ list }) => list), [sections]);
  const keyboard = cardKeyboard({ projects, scroller, toSearch, onlyMoves: onPick !== null });
  // Cards that stay as they are need not be drawn anew: these look up what holds at the press.
  const latest = useRef({ keyboard, projects });
  useEffect(() => void (latest.current = { keyboard, projects }));
  const actByKey = useCallback<CardAct>((act, project) => latest.current.keyboard.act(act, project), []);
  const tick = useCallback((path: Folder, extend: boolean) => {
    const order = latest.current.projects.map((project) => project.path);
    togglePick(path, order, extend);
  }, []);
  useEffect(() => {
    visit?.(scroller);
    return () => visit?.(null);
  }, [scroller, visit]);
  const { ref, ...roving } = useRoving<HTMLDivElement>('grid');
  const isGrid = layout === 'grid';
  return (
    <div
      {...roving}
      ref={(element) => {
        ref.current = element;
        setScroller(element);
      }}
      onKeyDown={(event) => {
        keyboard.onKey(event);
        roving.onKeyDown(event);
      }}
      onScroll={(event) => letCardsPass(event.currentTarget)}
      data-few={projects.length <= 4 || undefined}
      className="-mx-1 min-h-0 flex-1 overflow-y-auto data-scrolls:*:pointer-events-none px-1 pt-1 pb-7 [scrollbar-width:none]"
    >
      {children}
      {sections.map(({ key, label, list }) => (
        <section key={key} aria-label={label ?? 'Projects'} className="mb-5">
          {label && (
            <h2 className="mb-1.5 flex h-7 items-center gap-2 text-tool text-ink-2">
              {label} <Count>{list.length}</Count>
            </h2>
          )}
          <VirtualList
            items={list}
            keyOf={({ id }) => id}
            scroller={scroller}
            rowHeight={isGrid ? 150 : 48}
            className={classNames('grid', isGrid && `auto-rows-max gap-x-3 gap-y-4 ${columns}`)}
          >
            {(project) => (
              <ProjectCard project={project} layout={layout} actByKey={actByKey} onTick={tick} onPick={onPick} />
            )}
          </VirtualList>
        </section>
      ))}
      {below}
    </div>
  );
}
