/*
 * Lays out one export as a list item: a small picture of the project, a title over a line of
 * words, and the controls at the end. It holds no state; the caller gives the state, the progress
 * and the contents. Waiting and failed rows are dimmed, so running and finished ones stand out.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { pictureAddress } from './exportFiles.ts';

/**
 * The list item's own `title` is a plain string attribute, so it is left out to make room for one
 * that can be any node.
 */
interface ExportRowProps extends Omit<ComponentPropsWithRef<'li'>, 'title'> {
  project: RecentProject;
  state: 'running' | 'waiting' | 'failed' | 'done';
  /** 0 to 1: the rest of the picture lies in the dark. */
  fraction?: number;
  /**
   * Puts a small cloud badge on the corner of the picture.
   */
  cloud?: boolean;
  title: ReactNode;
  words: ReactNode;
  controls: ReactNode;
}

/**
 * `rest` is spread first, so a caller can add handlers or a ref but cannot replace `data-state`.
 * `children` come after the controls, still inside the item.
 */
export function ExportRow({
  project,
  state,
  fraction,
  cloud,
  title,
  words,
  controls,
  className,
  children,
  ...rest
}: ExportRowProps) {
  const isQuiet = state === 'waiting' || state === 'failed';
  // The dark sheet slides right by the fraction: at 0.25 the left quarter is clear and its border
  // marks the edge. At 0 it covers the whole picture, while undefined draws no sheet. A picture
  // that fails to load is hidden, which leaves the sunken box and keeps the row's width.
  return (
    <li
      {...rest}
      data-state={state}
      className={classNames('-mr-1 flex min-h-10 items-center gap-2.5 rounded-control', className)}
    >
      <span className="relative h-8 w-14 flex-none overflow-hidden rounded-[5px] bg-sunk">
        <img
          src={pictureAddress(project, 224)}
          alt=""
          draggable={false}
          onError={({ currentTarget }) => (currentTarget.hidden = true)}
          className={classNames('size-full object-cover', isQuiet && 'opacity-55 grayscale')}
        />
        {fraction !== undefined && (
          <i
            className="absolute inset-0 border-l-[1.5px] border-accent bg-scrim-film transition-transform duration-(--time-move)"
            style={{ transform: `translateX(${fraction * 100}%)` }}
          />
        )}
        {cloud && (
          <span
            role="img"
            aria-label="In the cloud"
            data-chrome="night"
            className="absolute right-0.5 bottom-0.5 rounded-[3px] bg-scrim-film p-0.5 text-ink"
          >
            <Icon name="cloud" size={11} />
          </span>
        )}
      </span>
      <span className="min-w-0 flex-1">
        {typeof title === 'string' ? <b className="block truncate font-strong">{title}</b> : title}
        <span className={classNames('figures flex items-center gap-1 truncate', isQuiet ? 'text-ink-3' : 'text-ink-2')}>
          {words}
        </span>
      </span>
      <span className="flex flex-none items-center">{controls}</span>
      {children}
    </li>
  );
}
