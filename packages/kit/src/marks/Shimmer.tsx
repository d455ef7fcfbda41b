import { classNames } from '../classNames.ts';

/** The still shape of what comes, with a light that passes over it. `className` gives size and corners. */
export function Shimmer({ className = 'h-3 rounded-control' }: { className?: string | undefined }) {
  return (
    <span aria-hidden className={classNames('relative block animate-late overflow-hidden bg-hover', className)}>
      <span className="vna-caption-shimmer absolute inset-0 -translate-x-full animate-sweep bg-[linear-gradient(90deg,transparent,color-mix(in_srgb,var(--ink)_7%,transparent),transparent)] motion-reduce:hidden" />
    </span>
  );
}
