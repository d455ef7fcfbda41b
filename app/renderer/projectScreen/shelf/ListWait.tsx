import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import type { ReactNode } from 'react';
import { shelfGrid } from './shelfGrid.ts';

interface ListWaitProps {
  at: 'loading' | 'failed';
  /** What did not come. */
  title: string;
  /** Why, and what to do. */
  children: ReactNode;
  /** The proportion of the tiles that are awaited. */
  tile: 'aspect-video' | 'aspect-16/10';
  onRetry: () => void;
}

/** Stands where things to choose from will be, until they have come. */
export function ListWait({ at, children, onRetry, tile, title }: ListWaitProps) {
  if (at === 'failed') {
    return (
      <div role="alert">
        <EmptyPlace
          title={title}
          className="mt-1"
          actions={
            <Button kind="line" size="tool" onClick={onRetry}>
              Try again
            </Button>
          }
        >
          {children}
        </EmptyPlace>
      </div>
    );
  }
  return (
    <>
      <p className="mt-1 mb-2 flex animate-late items-center gap-1.5 text-tool text-ink-2">
        <Icon name="download" size={14} />
        Reading the catalog…
      </p>
      <div className={shelfGrid}>
        {Array.from({ length: 8 }, (_, place) => (
          <Shimmer key={place} className={`${tile} rounded-[8px]`} />
        ))}
      </div>
    </>
  );
}
