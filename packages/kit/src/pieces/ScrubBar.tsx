import type { ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';

/**
 * The film's length with the playhead on it. Where the playhead is stands in the property `--at` ("34%") of the element:
 * set it there with each frame, past React. Pins and stretches are its children.
 */
export function ScrubBar({ className, children, ...rest }: ComponentPropsWithRef<'div'>) {
  return (
    <div {...rest} className={classNames('relative h-[18px] touch-none', className)}>
      <i className="absolute inset-x-0 top-[7.5px] h-[3px] rounded-[2px] bg-line-strong" />
      <i className="absolute top-[7.5px] left-0 h-[3px] w-(--at) rounded-[2px] bg-ink" />
      {children}
      <i className="absolute top-[3px] left-(--at) z-2 -ml-1.5 size-3 rounded-full bg-ink" />
    </div>
  );
}
