import type { ReactNode } from 'react';

/** An address among words; opens in the person's browser. */
export function TextLink({ href, children }: { href: string; children: ReactNode }) {
  return (
    <a
      href={href}
      target="_blank"
      rel="noopener noreferrer"
      className="rounded-clip text-ink underline decoration-line-control underline-offset-[2.5px] transition-colors hover:decoration-current"
    >
      {children}
    </a>
  );
}
