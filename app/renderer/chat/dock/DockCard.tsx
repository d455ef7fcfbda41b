import type { ComponentPropsWithRef } from 'react';

/** Something that waits for the person, between the conversation and the box in which they write. */
export function DockCard({ className = '', ...rest }: ComponentPropsWithRef<'section'>) {
  return (
    <section
      tabIndex={-1}
      {...rest}
      className={`mb-2 flex flex-none flex-col gap-2 rounded-[12px] bg-field p-3 text-read inset-ring inset-ring-line-strong -outline-offset-2 ${className}`}
    />
  );
}
