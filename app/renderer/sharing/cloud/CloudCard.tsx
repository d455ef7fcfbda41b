import { classNames } from '@vantora/kit/classNames.ts';
import type { ReactNode } from 'react';
import { PictureOrInitial } from './PictureOrInitial.tsx';

interface CloudCardProps {
  title: string;
  picture: string | null | undefined;
  layout: 'grid' | 'list';
  /** Beside the title. */
  note?: ReactNode;
  /** What can be done with it, always in view: the project is not here to be opened by a press. */
  actions: ReactNode;
  /** Below everything: progress, and what went wrong. */
  children?: ReactNode;
}

/** A project that does not lie on this computer. */
export function CloudCard({ actions, children, layout, note, picture, title }: CloudCardProps) {
  const isRow = layout === 'list';
  const look = isRow ? 'h-9 w-16 rounded-clip' : 'aspect-video w-full rounded-panel';
  return (
    <li className="text-tool">
      <div className={classNames(isRow && 'flex h-12 items-center gap-3 rounded-[7px] px-1.5 hover:bg-hover')}>
        <span className={classNames('relative block flex-none overflow-hidden bg-sunk text-title', look)}>
          <PictureOrInitial picture={picture} title={title} />
        </span>
        <span className={classNames('flex min-w-0 items-center gap-2', isRow ? 'flex-1' : 'mx-0.5 mt-1.5')}>
          <span className="min-w-0 flex-1">
            <span className="block truncate text-ink-2">{title}</span>
            {note && <span className="block truncate text-micro text-ink-3">{note}</span>}
          </span>
          <span className="flex flex-none items-center gap-0.5">{actions}</span>
        </span>
      </div>
      {children}
    </li>
  );
}
