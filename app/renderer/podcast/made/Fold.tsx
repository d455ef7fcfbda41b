import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import type { ComponentProps } from 'react';

/** A line of the episode's column, shut unless it says otherwise. */
export const Fold = (props: ComponentProps<typeof FoldingSection>) => (
  <div className="[&>section>div:first-child]:-ml-[3px] [&>section>div:first-child]:h-control">
    <FoldingSection defaultCollapsed {...props} />
  </div>
);
